import { findOrder, goodsText, type OrderRow } from '../orderRecords';
import { run } from '../../base/database';
import { tell, words } from '../../community/notice';
import { centsText, timeChange } from '@/resources/base/format';

/** What comes back to somebody at once: cents, and the mall's points. */
export interface Returned {
  cents: number;
  points: number;
  /** What is kept for gifts that came along and are spent, in cents. */
  kept?: number;
}
const nothing: Returned = { cents: 0, points: 0 };
export const addReturned = (all: (Returned | undefined)[]) =>
  all.reduce<Returned>(
    (sum, { cents, points, kept = 0 } = nothing) => ({
      cents: sum.cents + cents,
      points: sum.points + points,
      kept: (sum.kept ?? 0) + kept,
    }),
    nothing,
  );

/** "45.00元和300积分"; empty where nothing comes back. */
const sumText = ({ cents, points }: Returned) =>
  [cents && `${centsText(cents)}元`, points && `${points}积分`].filter(Boolean).join('和');

/**
 * Tells somebody what has come back to them and why, where something has, with the way to a page that says more. All that
 * comes back together is told once; belongs into the transaction of its cause.
 */
export function tellReturned(account: number, why: string, returned: Returned, page: string) {
  const [sum, { kept }] = [sumText(returned), returned];
  const facts = [sum && `${sum}已退回`, kept && `${centsText(kept)}元抵扣了已用掉或送出的赠品`].filter(
    Boolean,
  );
  if (facts.length)
    tell(account, 'system', `${words`${why}，${facts.join('，')}。`}<a href="${page}">查看详情</a>`);
}

const pageOf = ({ id, sign }: OrderRow) => `/pages/order/order-detail/order-detail?id=${id}&sign=${sign}`;

/** The same of an order, or of some goods in it: `why` follows their name, as in "未成团". */
export function tellBuyer(id: number, why: string, returned = nothing, goods = goodsText([id])) {
  const order = findOrder(id)!;
  tellReturned(order.account, `您的订单“${goods}”${why}`, returned, pageOf(order));
}

/** Tells an order's buyer how it stands, in words that follow the name of its goods, with the way to a page that says more. */
export function tellHow(id: number, how: string, page = pageOf(findOrder(id)!), goods = goodsText([id])) {
  const said = words`您的订单“${goods}”${how}。`;
  tell(findOrder(id)!.account, 'system', `${said}<a href="${page}">查看详情</a>`);
}

/** Of an order from before the first start its buyer has heard then, too. */
export const toldBefore = (id: number, at: number) =>
  run('UPDATE notices SET at = ? WHERE instr(content, ?)', timeChange(at), pageOf(findOrder(id)!));

/** What the order itself says of it from then on: "未成团，款项已退回". */
export const remarkOn = (why: string, { cents, points }: Returned) =>
  cents || points ? `${why}，${cents ? '款项' : '积分'}已退回` : why;
