import * as v from 'valibot';
import { addSmsCredits } from './reminders';
import { categoriesOwnedBy } from '../mall/goods/shelves';
import { regionTree } from '../mall/people/address';
import { simulatedStep } from '../mall/simulatedOffice';
import { keepUploadedFiles } from '../mall/ownFiles';
import { noFace } from '../mall/seeds/shops';
import { merchantQuestions } from './seeds/questions';
import { onAccountsMerged } from '../base/accountRecords';
import { answer, Refusal } from '../base/answer';
import { insert, row, run, table, transaction } from '../base/database';
import { list, maybe, newPassword, phoneNumber, text, whole } from '../base/shapes';
import { readPosition } from '../town/places';
import { hashPassword } from '../base/password';
import { notifyOfDecision } from '../community/notice';
import { timeChange } from '@/resources/base/format';
import { countyAt } from '@/resources/base/region';
import { checkForm, lettersOf, valuesFrom } from '@/resources/mall/pages/formField';
import {
  ACCEPTED,
  applyAsMerchant,
  merchantApplication,
  PENDING,
  REFUSED,
  USUAL_RATE,
  type MerchantForm,
  type ReviewStatus,
} from '@/resources/office/application';
import { isShopNumber, MAX_LENGTHS, newShop } from '@/resources/office/setting';

/** A user's application to sell in the mall. `status`: 0 is pending, 1 accepted, 2 refused. */
interface ApplicationRow {
  id: number;
  account: number;
  status: ReviewStatus;
  /** The name of the shop. */
  name: string;
  /** All other fields of the form, as JSON. */
  form: string;
  /** The hashed password for the office of the shop. */
  password: string;
  /** The mall's share of the shop's sales, in thousandths; null unless the application was accepted. */
  transfer_rate: number | null;
  /** Why the application was refused. */
  reason: string;
  applied_at: string;
}

// AUTOINCREMENT never reuses an id: the office answers exactly the application that it has read, and not a later one.
table(
  `CREATE TABLE mall_merchants (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL UNIQUE REFERENCES accounts,
    status INTEGER NOT NULL DEFAULT 0, name TEXT NOT NULL, form TEXT NOT NULL, password TEXT NOT NULL,
    transfer_rate INTEGER, reason TEXT NOT NULL DEFAULT '', applied_at TEXT NOT NULL
  );
  CREATE INDEX mall_merchants_by ON mall_merchants (status <> 0, id DESC);`,
);

/**
 * An account can have only one application. When the account `from` is merged into the account `into`, the application
 * of `into` is kept. But if that was refused, and the application of `from` wasn't, the refused one is deleted here: then
 * the other is kept.
 */
onAccountsMerged((from, into) =>
  run(
    `DELETE FROM mall_merchants WHERE account = ? AND status = ${REFUSED}
     AND EXISTS (SELECT 1 FROM mall_merchants WHERE account = ? AND status <> ${REFUSED})`,
    into,
    from,
  ),
);

export const applicationOf = (account: number) =>
  row<ApplicationRow>('SELECT * FROM mall_merchants WHERE account = ?', account);
export const findApplication = (id: number) =>
  row<ApplicationRow>('SELECT * FROM mall_merchants WHERE id = ?', id);

export const shownApplication = ({ id, status, name, form, reason, applied_at }: ApplicationRow) => ({
  ...(JSON.parse(form) as Omit<MerchantForm, 'name'>),
  id,
  name,
  review_status: status,
  review_remark: reason,
  applied_at,
});

const hasShop = (account: number) => row('SELECT 1 FROM mall_shops WHERE owner = ?', account);

/** Adds an application, which the office then reviews. */
export const addApplication = (account: number, { name, ...form }: MerchantForm, password: string) =>
  transaction(() => {
    if (hasShop(account)) throw new Refusal('您已经有店铺了，无需再次申请');
    if (applicationOf(account)?.status === PENDING) throw new Refusal('申请正在审核，请耐心等待');
    // The new application replaces an earlier one.
    run('DELETE FROM mall_merchants WHERE account = ?', account);
    const applied_at = timeChange(Date.now());
    const id = insert('mall_merchants', { account, name, password, applied_at, form: JSON.stringify(form) });
    review(id);
    return id;
  });

/** Stores the decision on an application, and notifies the applicant. Refuses if there is a decision already. */
function decide(id: number, status: ReviewStatus, details: { transfer_rate?: number; reason?: string }) {
  const { transfer_rate = null, reason = '' } = details;
  const decided = run(
    `UPDATE mall_merchants SET status = ?, transfer_rate = ?, reason = ? WHERE id = ? AND status = ${PENDING}`,
    status,
    transfer_rate,
    reason,
    id,
  );
  if (!decided.changes) throw new Refusal('申请已经处理过了');
  // An empty `reason` means that the application was accepted.
  notifyOfDecision(findApplication(id)!.account, '入驻商城', reason, '/plugins/mch/apply/apply');
}

export const refuseMerchant = (id: number, reason: string) =>
  transaction(() => decide(id, REFUSED, { reason }));

/** Accepts an application: adds the merchant's shop, and a store at the address in the application. */
export const admitMerchant = (id: number, transfer_rate = USUAL_RATE) =>
  transaction(() => {
    decide(id, ACCEPTED, { transfer_rate });
    const { account, password, form: fields, name } = findApplication(id)!;
    if (hasShop(account)) throw new Refusal('申请人已经有店铺了');
    const { scope, service_mobile, wechat, address, longitude, latitude } = JSON.parse(
      fields,
    ) as MerchantForm;
    const cover_url = '/images/mall/shops/new.png';
    const jsonColumns = {
      opening: { hours: [], closed_until: '' },
      // The ways of delivery, with their freight.
      ways: newShop.ways,
      // How the shop presents itself to buyers.
      face: { ...noFace, cover_url, description: scope, service_mobile, wechat },
    };
    const mch = insert('mall_shops', {
      name,
      owner: account,
      password,
      transfer_rate,
      // Empty: the layout of the category page depends on the shop's categories.
      cat_style: '',
      ...Object.fromEntries(Object.entries(jsonColumns).map(([key, value]) => [key, JSON.stringify(value)])),
    });
    insert('mall_stores', {
      mch,
      name,
      pictures: JSON.stringify([cover_url]),
      score: 5,
      hours: '全天',
      phone: service_mobile,
      address,
      longitude,
      latitude,
      description: '',
    });
    // Text messages that tell the shop about new orders.
    addSmsCredits(mch, newShop.reminders);
  });

/**
 * The simulated office of the mall reviews an application. It refuses those in which the name of the applicant or of
 * the shop has only one character (`lettersOf` splits a name into them), and accepts all others.
 */
const review = simulatedStep(
  'merchant',
  // The applicant: the simulated office leaves the applications of some users to people.
  (id) => findApplication(id)?.account ?? 0,
  (id) => {
    const application = findApplication(id);
    if (application?.status !== PENDING) return;
    const { realname } = shownApplication(application);
    if (lettersOf(realname).length < 2) refuseMerchant(id, '姓名不完整，请填写真实姓名');
    else if (lettersOf(application.name).length < 2) refuseMerchant(id, '店铺名称太短，请至少填写两个字');
    else admitMerchant(id);
  },
);

/** The mall's top categories, from which an applicant chooses what the shop will sell. */
const categories = () => categoriesOwnedBy(0).flatMap(({ parent, name }) => (parent === null ? name : []));

/** What the page for applicants needs: categories and questions, and the user's own application, if there is one. */
answer(merchantApplication, ({ user }) => {
  const application = applicationOf(user.id);
  return {
    cats: categories(),
    form: merchantQuestions,
    detail: application ? shownApplication(application) : null,
  };
});

/** An answer to one of the mall's own questions. */
const formEntry = v.object({ key: text(40), label: text(200), value: maybe(v.unknown()) });

answer(
  applyAsMerchant,
  v.object({
    name: text(MAX_LENGTHS.name, '请输入店铺名称'),
    realname: text(30, '请输入真实姓名'),
    mobile: phoneNumber(),
    wechat: text(MAX_LENGTHS.wechat),
    cat_name: text(40),
    scope: text(MAX_LENGTHS.description, '请输入经营内容'),
    service_mobile: v.pipe(text(MAX_LENGTHS.service_mobile), v.check(isShopNumber, '请输入正确的客服电话')),
    district_id: whole(),
    address: text(100, '请输入详细地址'),
    latitude: text(30),
    longitude: text(30),
    form_data: list(formEntry),
    password: newPassword,
  }),
  async ({ asked: { form_data, password, ...fields }, user }) => {
    const cats = categories();
    if (cats.length && !cats.includes(fields.cat_name)) throw new Refusal('请选择所售类目');
    if (!countyAt(regionTree(), fields.district_id).length) throw new Refusal('请选择所在地区');
    const place = readPosition(fields);
    if (!place) throw new Refusal('请在地图上选择店铺位置');
    // Files that weren't uploaded to this server are left out.
    const values = keepUploadedFiles(merchantQuestions, valuesFrom(merchantQuestions, form_data));
    const { first: firstFault, faults, entries } = checkForm(merchantQuestions, values);
    if (firstFault !== undefined) throw new Refusal(faults.get(firstFault)!);
    addApplication(user.id, { ...fields, ...place, form_data: entries }, await hashPassword(password));
    return '申请已提交，请等待审核';
  },
);
