import * as v from 'valibot';
import { answerAdmin } from './login';
import { approveCash, payCash, refuseCash, shownCash, type CashRow } from '../mall/earning/cashOut';
import { Refusal } from '../base/answer';
import { rows } from '../base/database';
import { limitAndOffset } from '../base/paging';
import { id, maybe, oneOf, paging, text, whole } from '../base/shapes';
import { centsText } from '@/resources/base/format';
import { earners, type EarnerKind } from '@/resources/mall/earning/earning';
import { cashReviews, reviewWays, switchCash } from '@/resources/office/cashReview';

/** The steps that the office can take with an application: the values of `status` in `switchCash`. */
const APPROVE = 1;
const PAY = 2;
const REFUSE = 3;

const kinds = Object.keys(earners) as EarnerKind[];

/**
 * Applications for payouts by one kind of earners (`type`), the oldest first: those to be approved (`status` 0), or to
 * be paid (1). `keyword` is part of the name of a user or shop, or the number of one of the shop's orders. `tabs`
 * counts the applications with this `status` for each kind of earners.
 */
answerAdmin(
  cashReviews,
  v.object({ type: oneOf(kinds), status: whole('没有这类申请', 0, 1), keyword: text(50), ...paging }),
  ({ asked: { type, status, keyword, page, size } }) => {
    const counts = rows<{ kind: EarnerKind; count: number }>(
      'SELECT kind, count(*) AS count FROM mall_cash WHERE status = ? GROUP BY kind',
      status,
    );
    // `earned_as` of a shop's payout is "mch" and the shop's id: "mch 3".
    const found = rows<CashRow & { nickname: string; avatar: string }>(
      `SELECT mall_cash.*, coalesce(mall_shops.name, accounts.name) AS nickname, coalesce(headerimg, '') AS avatar
       FROM mall_cash JOIN accounts ON accounts.id = account
       LEFT JOIN mall_shops ON kind = 'mch' AND mall_shops.id = CAST(substr(earned_as, 5) AS INTEGER)
       WHERE status = ? AND kind = ? AND (
         instr(accounts.name, ?) OR instr(mall_shops.name, ?)
         OR mall_shops.id IN (SELECT mch FROM mall_orders WHERE no = ?)
       ) ORDER BY asked_at, mall_cash.id LIMIT ? OFFSET ?`,
      status,
      type,
      keyword,
      keyword,
      keyword,
      ...limitAndOffset({ page, size }),
    );
    return {
      list: found.map(({ nickname, avatar, ...cash }) => ({
        ...shownCash(cash),
        pay_type: reviewWays[cash.way], // how to pay the money out, as a text
        user: { nickname, avatar },
        money: centsText(cash.cents),
      })),
      tabs: kinds.map((key) => {
        const [name, plugin] = earners[key];
        return { key, name, plugin, count: counts.find(({ kind }) => kind === key)?.count ?? 0 };
      }),
    };
  },
);

answerAdmin(
  switchCash,
  v.object({ id: id(), status: whole('没有这一步', APPROVE, REFUSE), remark: maybe(text(200)) }),
  ({ asked: { id, status, remark } }) => {
    if (status === REFUSE && !remark) throw new Refusal('请填写拒绝理由');
    const steps = {
      [APPROVE]: { take: () => approveCash(id), message: '已通过' },
      [PAY]: { take: () => payCash(id), message: '已打款' },
      [REFUSE]: { take: () => refuseCash(id, remark), message: '已拒绝' },
    };
    const { take, message } = steps[status as keyof typeof steps];
    // A step fails if another person was faster.
    if (!take()) throw new Refusal('该申请已处理，请刷新后查看');
    return message;
  },
);
