import { addApplication } from '../application';
import { insert, table } from '../../base/database';
import { addressAt, COUNTY, positionOf } from '../../town/town';
import { demoPassword } from '../../base/password';
import type { MerchantForm } from '@/resources/office/application';

type ApplicantSeed = Pick<MerchantForm, 'name' | 'wechat' | 'scope' | 'cat_name'> & {
  person: string;
  face: number;
  phone: string;
  at: [number, number];
  from: string;
  pictures: string[];
};

const applicants: ApplicantSeed[] = [
  {
    name: '石磨豆腐坊',
    person: '田玉珍',
    face: 5,
    phone: '13800000031',
    wechat: 'tianjia-doufu',
    scope: '豆腐、豆浆、豆皮，每天凌晨现磨',
    cat_name: '粮油调味',
    at: [-1.3, 1.6],
    from: '自己做的',
    pictures: ['/images/mall/goods/soybeans-milk.png'],
  },
  {
    name: '吴师傅修理铺',
    person: '吴长顺',
    face: 8,
    phone: '13800000032',
    wechat: '',
    scope: '台灯、晾衣架、门锁，买了可以帮忙装好',
    cat_name: '家居布艺',
    at: [1.4, 2.2],
    from: '批发进货',
    pictures: [],
  },
];

/** Adds the applications of two neighbours for a shop in the mall, which wait for a person in the office. */
table('', () => {
  for (const { name, person, face, phone, wechat, scope, cat_name, at, from, pictures } of applicants) {
    const account = insert('accounts', {
      name: person,
      phone,
      password: demoPassword(),
      headerimg: `/images/avatars/${face}.png`,
    });
    insert('mall_served', { account });
    const place = positionOf(at);
    const form = {
      name,
      realname: person,
      mobile: phone,
      wechat,
      scope,
      cat_name,
      service_mobile: phone,
      district_id: COUNTY,
      address: addressAt(place),
      ...place,
      form_data: [
        { key: 'radio', label: '货从哪里来', value: from },
        { key: 'uimage', label: '营业执照或商品照片', value: pictures },
      ],
    };
    addApplication(account, form, demoPassword());
  }
});
