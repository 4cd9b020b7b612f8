import * as v from 'valibot';
import { admitMerchant, findApplication, refuseMerchant, shownApplication } from './application';
import { answerAdmin } from './login';
import { regionTree } from '../mall/people/address';
import { readJson, Refusal } from '../base/answer';
import { row } from '../base/database';
import { mallPageOfRows } from '../base/paging';
import { id, sizedPaging, text, whole } from '../base/shapes';
import { countyAt, regionText } from '@/resources/base/region';
import {
  answerMerchant,
  LEAST_RATE,
  merchantList,
  merchantReview,
  MOST_RATE,
  RATE_RANGE_MESSAGE,
} from '@/resources/office/application';

const applicantOf = (account: number) =>
  row<{ nickname: string; avatar: string }>(
    `SELECT name AS nickname, coalesce(headerimg, '') AS avatar FROM accounts WHERE id = ?`,
    account,
  )!;

function applicationById(id: number) {
  const found = findApplication(id);
  if (!found) throw new Refusal('申请不存在，可能已重新提交', 404);
  return found;
}

/** The merchants' applications for a shop in the mall. Those that the mall's office still has to answer come first. */
answerAdmin(merchantList, v.object(sizedPaging), ({ asked }) => {
  const { list, pagination } = mallPageOfRows<{ id: number }>(
    asked,
    'SELECT id FROM mall_merchants ORDER BY status <> 0, id DESC',
  );
  return {
    list: list.map(({ id }) => {
      const application = applicationById(id);
      const { name, realname, scope, review_status, applied_at } = shownApplication(application);
      return {
        id,
        name,
        realname,
        scope,
        review_status,
        applied_at,
        user: applicantOf(application.account),
      };
    }),
    pagination,
  };
});

answerAdmin(merchantReview, v.object({ id: id() }), ({ asked }) => {
  const application = applicationById(asked.id);
  const shown = shownApplication(application);
  return {
    detail: {
      ...shown,
      user: applicantOf(application.account),
      transfer_rate: application.transfer_rate,
      districts: regionText(countyAt(regionTree(), shown.district_id)),
    },
  };
});

/** Values of `status`: the office's answer to an application. */
const ACCEPT = 1;
const REFUSE = 2;

/**
 * The app sends the whole application back, sometimes as JSON text. Only the fields that the office fills in are read:
 * the mall's share of the shop's sales in thousandths (if it is empty, the usual one applies), and why the office
 * refuses.
 */
const filledInForm = v.pipe(
  v.unknown(),
  v.transform((sent) => (typeof sent === 'string' ? readJson(sent) : sent)),
  v.object({
    transfer_rate: v.nullish(
      v.union([
        v.pipe(
          v.literal(''),
          v.transform(() => null),
        ),
        whole(RATE_RANGE_MESSAGE, LEAST_RATE, MOST_RATE),
      ]),
    ),
    review_remark: text(200),
  }),
);

answerAdmin(
  answerMerchant,
  v.object({
    type: whole(), // always 1
    status: whole('请选择通过或拒绝', ACCEPT, REFUSE),
    form: filledInForm,
    user_id: id(),
  }),
  // `user_id` is the id of the application, not of a user.
  ({ asked: { status, form, user_id: applicationId } }) => {
    applicationById(applicationId);
    if (status === ACCEPT) return admitMerchant(applicationId, form.transfer_rate ?? undefined);
    if (!form.review_remark) throw new Refusal('请填写拒绝理由');
    refuseMerchant(applicationId, form.review_remark);
  },
);
