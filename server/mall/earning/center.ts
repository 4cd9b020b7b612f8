import * as v from 'valibot';
import { bonusOf } from './agent';
import { applyAsDistributor, distributorOf, isDistributionClosed, shareSetting } from './distributor';
import { brokerageOf } from './team';
import {
  fulfilledTask,
  largestPurchase,
  REQUIRED_GOODS_SQL,
  requiredCategories,
  purchasesOf,
  totalSpent,
} from './tasks';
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
import type { AgentRole } from '@/resources/mall/earning/agent';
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

// The center for distributors, who invite other users and earn commission on what these buy: users apply here to become
// one, and then see their earnings.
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
  // `before`: the user hasn't bought enough yet.
  const statusWithoutRecord = becomeCondition ? shareStatus.mayApply : shareStatus.before;
  const status: ShareStatus = isDistributionClosed()
    ? shareStatus.closed
    : (record?.status ?? statusWithoutRecord);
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
    // Pages show one of two times: of the office's answer, or of the removal.
    share: {
      name,
      mobile,
      reason,
      apply_at: isRemoved ? '' : answered_at,
      deleted_at: isRemoved ? answered_at : '',
    },
    // Null for users who haven't bought anything yet.
    orderPrice: purchases.length ? centsText(largestPurchase(purchases)) : null,
    totalOrderPrice: purchases.length ? centsText(totalSpent(purchases)) : null,
    // What users have to buy to become distributors. 2: certain goods. 3: goods of certain categories.
    goodsList:
      share_goods_status === 2 ? shownGoods(findGoods(`onShelf = 1 AND ${REQUIRED_GOODS_SQL}`), user) : [],
    catList:
      share_goods_status === 3
        ? requiredCategories().map(({ id, name: label }) => ({ label, value: id }))
        : [],
    // Only about applying again: whether users can apply for the first time shows in their `status`.
    is_can_apply: canApplyAgain(status) && Boolean(becomeCondition),
  };
});

/**
 * Why a user with this status can't apply, whatever they have bought; empty if the status allows it. The purchases are
 * checked separately.
 */
const whyNotApply: Record<ShareStatus, string> = {
  [shareStatus.waiting]: '您的申请正在审核中，请耐心等待',
  [shareStatus.distributor]: '您已经是分销商了',
  [shareStatus.mayApply]: '',
  [shareStatus.before]: '',
  [shareStatus.refused]: '',
  [shareStatus.removed]: '',
  [shareStatus.closed]: '当前功能未开放',
};

/** An answer to a field of the mall's own form: the kind of field, its title, and what the user has entered. */
const formAnswer = v.object({ key: text(40), label: text(200), value: maybe(v.unknown()) });
answer(
  applyToShare,
  v.object({
    name: text(30, '请输入真实姓名'),
    mobile: text(20),
    agree: maybe(whole()),
    form: v.optional(list(formAnswer)),
  }),
  ({ asked: { name, mobile, agree, form: answers }, user }) => {
    const { status, becomeCondition } = standingOf(user);
    if (whyNotApply[status]) throw new Refusal(whyNotApply[status]);
    if (!becomeCondition) throw new Refusal('还没有达到申请条件');
    const setting = shareSetting();
    let checkedAnswers = '[]';
    // Without a form users apply by a tap, and the app sends the name and number that the mall already has.
    if (asksForm(setting)) {
      if (!answers?.length) throw new Refusal(FORM_MISSING);
      // `keepUploadedFiles` removes links to files that weren't uploaded here.
      const checked = checkForm(
        setting.form,
        keepUploadedFiles(setting.form, valuesFrom(setting.form, answers)),
      );
      // `first` is the field whose error the user is told.
      if (checked.first !== undefined) throw new Refusal(checked.faults.get(checked.first)!);
      if (!agree) throw new Refusal('请先查看分销协议并同意');
      if (!isMobile(mobile)) throw new Refusal('请输入正确的手机号码');
      checkedAnswers = JSON.stringify(checked.entries);
    }
    applyAsDistributor({ account: user.id, name, mobile, form: checkedAnswers });
    // Depending on the mall's settings, applications are accepted at once or reviewed later.
    const isAnswered = distributorOf(user.id)!.status !== shareStatus.waiting;
    return isAnswered ? '您已成为分销商' : '申请已提交，请等待审核';
  },
);

answer(shareIndex, ({ user: { id } }) => {
  // The team has three levels: friends of the user, their friends, and the friends of these.
  const { teamSize } = row<{ teamSize: number }>(`SELECT count(*) AS teamSize FROM ${REFERRED_SQL}`, id)!;
  // The entrance to another way of earning; without a text in `entry_bonus` the app uses its own name for it.
  const entranceFor = (role: AgentRole) => ({
    form: { entry_bonus: '' },
    all_bonus: bonusOf(role, id).all_bonus,
  });
  return {
    list: {
      ...brokerageOf(id),
      team_count: teamSize,
      level_name: distributorRates[distributorOf(id)?.level ?? 0]!.name,
    },
    // Captains of teams, shareholders, and agents of regions. 1: the mall has this role.
    bonus_setting: { list: { ...entranceFor('bonus'), is_bonus: 1 } },
    stock_setting: { ...entranceFor('stock'), is_stock: 1 },
    region_setting: { ...entranceFor('region'), is_region: 1 },
  };
});

answerAll(shareAgreement, () => ({ agreement }));
