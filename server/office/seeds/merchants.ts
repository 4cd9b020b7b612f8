import { addApplication } from '../application';
import { insert, table } from '../../base/database';
import { addressAt, COUNTY, positionOf } from '../../town/town';
import { demoPasswordHash } from '../../base/password';
import type { MerchantForm } from '@/resources/office/application';

/** A neighbour, and the application for a shop: `name` is the shop's name, `scope` what it will sell. */
type ApplicantSeed = Pick<MerchantForm, 'name' | 'wechat' | 'scope' | 'cat_name'> & {
  applicant: string;
  /** The number of the applicant's picture. */
  avatar: number;
  phone: string;
  /** Where the shop is, in blocks from the centre of the town. */
  place: [east: number, south: number];
  /** The answers to the mall's own questions: where the goods come from, and pictures of a licence or of goods. */
  source: string;
  pictures: string[];
};

const applicants: ApplicantSeed[] = [
  {
    name: '石磨豆腐坊',
    applicant: '田玉珍',
    avatar: 5,
    phone: '13800000031',
    wechat: 'tianjia-doufu',
    scope: '豆腐、豆浆、豆皮，每天凌晨现磨',
    cat_name: '粮油调味',
    place: [-1.3, 1.6],
    source: '自己做的',
    pictures: ['/images/mall/goods/soybeans-milk.png'],
  },
  {
    name: '吴师傅修理铺',
    applicant: '吴长顺',
    avatar: 8,
    phone: '13800000032',
    wechat: '',
    scope: '台灯、晾衣架、门锁，买了可以帮忙装好',
    cat_name: '家居布艺',
    place: [1.4, 2.2],
    source: '批发进货',
    pictures: [],
  },
];

/**
 * Adds the applications of two neighbours for a shop in the mall, which wait for a person in the office. The schema is
 * empty, as they go into existing tables.
 */
table('', () => {
  for (const seed of applicants) {
    const { name, applicant, avatar, phone, wechat, scope, cat_name, place, source, pictures } = seed;
    const account = insert('accounts', {
      name: applicant,
      phone,
      password: demoPasswordHash(),
      headerimg: `/images/avatars/${avatar}.png`,
    });
    // The simulated office leaves the users in this table to people.
    insert('mall_served', { account });
    const position = positionOf(place);
    const form = {
      name,
      realname: applicant,
      mobile: phone,
      wechat,
      scope,
      cat_name,
      service_mobile: phone,
      district_id: COUNTY,
      address: addressAt(position),
      ...position,
      // `key` is the id of a question in `questions.ts`.
      form_data: [
        { key: 'radio', label: '货从哪里来', value: source },
        { key: 'uimage', label: '营业执照或商品照片', value: pictures },
      ],
    };
    // The shop's office has a password of its own.
    addApplication(account, form, demoPasswordHash());
  }
});
