import * as v from 'valibot';
import { bonusOf } from './agent';
import { applyAsDistributor, distributorOf, isClosed, shareSetting } from './distributor';
import { brokerageOf } from './team';
import { fulfilledTask, largest, REQUIRED_GOODS_SQL, requiredCategories, purchasesOf, spent } from './tasks';
import { findGoods, shownGoods } from '../goods/goods';
import { keepUploadedFiles } from '../ownFiles';
import { REFERRED_SQL } from '../people/referral';
import { join } from '../plugins';
import { shareAgreement as agreement } from '../seeds/shareAgreement';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { list, maybe, text, whole } from '../../base/shapes';
import { centsText } from '@/resources/base/format';
import type { AgentAs } from '@/resources/mall/earning/agent';
import {
  applyToShare,
  asksForm,
  FORM_MISSING,
  isMobile,
  shareAgreement,
  shareIndex,
  shareStatus,
  shareStatusNow,
  type ShareStatus,
} from '@/resources/mall/earning/distributor';
import { checkForm, valuesFrom } from '@/resources/mall/pages/formField';
import { distributorRates } from '@/resources/mall/earning/rates';

join({
  menu: () => [
    {
      name: '分销中心',
      picture: 'distribution',
      page: '/pages/share/index/index',
      group: 'earning',
      place: 10,
    },
  ],
});

/**
 * How far a user is from becoming a distributor: their status, their purchases, and the condition that these fulfil
 * (`becomeCondition`, empty if there is none). Visitors have no purchases.
 */
function standingOf(user?: AccountRow) {
  const record = user && distributorOf(user.id);
  const purchases = user ? purchasesOf(user.id) : [];
  const becomeCondition = fulfilledTask(purchases);
  const statusWithoutRecord = becomeCondition ? shareStatus.mayApply : shareStatus.before;
  const status: ShareStatus = isClosed() ? shareStatus.closed : (record?.status ?? statusWithoutRecord);
  return { status, record, purchases, becomeCondition };
}

const canApplyAgain = (status: ShareStatus) =>
  status === shareStatus.refused || status === shareStatus.removed;

answerAll(shareStatusNow, ({ user }) => {
  const { status, record, purchases, becomeCondition } = standingOf(user);
  const { share_goods_status } = shareSetting();
  const { name = '', mobile = '', answered_at = '', reason = '' } = record ?? {};
  const isRemoved = status === shareStatus.removed;
  return {
    status,
    becomeCondition,
    template_message: ['share-review', 'share-commission'],
    share: {
      name,
      mobile,
      reason,
      apply_at: isRemoved ? '' : answered_at,
      deleted_at: isRemoved ? answered_at : '',
    },
    orderPrice: purchases.length ? centsText(largest(purchases)) : null,
    totalOrderPrice: purchases.length ? centsText(spent(purchases)) : null,
    // 2: distributors have to buy some goods, 3: goods of some categories.
    goodsList: share_goods_status === 2 ? shownGoods(findGoods(REQUIRED_GOODS_SQL), user) : [],
    catList:
      share_goods_status === 3
        ? requiredCategories().map(({ id, name: label }) => ({ label, value: id }))
        : [],
    is_can_apply: canApplyAgain(status) && Boolean(becomeCondition),
  };
});

/** Why a user with this status can't apply; empty if they can. */
const whyNot: Record<ShareStatus, string> = {
  [shareStatus.waiting]: '您的申请正在审核中，请耐心等待',
  [shareStatus.distributor]: '您已经是分销商了',
  [shareStatus.mayApply]: '',
  [shareStatus.before]: '',
  [shareStatus.refused]: '',
  [shareStatus.removed]: '',
  [shareStatus.closed]: '当前功能未开放',
};

const form = v.object({ key: text(40), label: text(200), value: maybe(v.unknown()) });
answer(
  applyToShare,
  v.object({
    name: text(30, '请输入真实姓名'),
    mobile: text(20),
    agree: maybe(whole()),
    form: v.optional(list(form)),
  }),
  ({ asked: { name, mobile, agree, form: answers }, user }) => {
    const { status, becomeCondition } = standingOf(user);
    if (whyNot[status]) throw new Refusal(whyNot[status]);
    if (!becomeCondition) throw new Refusal('还没有达到申请条件');
    const setting = shareSetting();
    let entries = '[]';
    if (asksForm(setting)) {
      if (!answers?.length) throw new Refusal(FORM_MISSING);
      const checked = checkForm(
        setting.form,
        keepUploadedFiles(setting.form, valuesFrom(setting.form, answers)),
      );
      if (checked.first !== undefined) throw new Refusal(checked.faults.get(checked.first)!);
      if (!agree) throw new Refusal('请先查看分销协议并同意');
      if (!isMobile(mobile)) throw new Refusal('请输入正确的手机号码');
      entries = JSON.stringify(checked.entries);
    }
    applyAsDistributor({ account: user.id, name, mobile, form: entries });
    return distributorOf(user.id)!.status ? '您已成为分销商' : '申请已提交，请等待审核';
  },
);

answer(shareIndex, ({ user: { id } }) => {
  const { count } = row<{ count: number }>(`SELECT count(*) AS count FROM ${REFERRED_SQL}`, id)!;
  const entryOf = (as: AgentAs) => ({ form: { entry_bonus: '' }, all_bonus: bonusOf(as, id).all_bonus });
  return {
    list: {
      ...brokerageOf(id),
      team_count: count,
      level_name: distributorRates[distributorOf(id)?.level ?? 0]!.name,
    },
    bonus_setting: { list: { ...entryOf('bonus'), is_bonus: 1 } },
    stock_setting: { ...entryOf('stock'), is_stock: 1 },
    region_setting: { ...entryOf('region'), is_region: 1 },
  };
});

answerAll(shareAgreement, () => ({ agreement }));
