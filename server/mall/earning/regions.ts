import * as v from 'valibot';
import {
  applicantFields,
  applicationOf,
  apply,
  applicationForm,
  bonusOf,
  earningAgents,
  isTaken,
  settingOf,
  standingOf,
} from './agent';
import { commissionsAs, addEarningRule } from './commission';
import { SPENT_SQL } from '../refundRecords';
import { regionTree } from '../people/address';
import { answer, answerAll, Refusal } from '../../base/answer';
import { row, run } from '../../base/database';
import { text } from '../../base/shapes';
import { numbered, paragraphs } from '../../base/markup';
import { centsText } from '@/resources/base/format';
import { cityOf, countyAt, regionAt, regionText } from '@/resources/base/region';
import {
  ACCEPTED,
  clearLevelUp,
  regionApply,
  regionInfo,
  regionLevelUp,
  regionSetting,
  regionStatus,
} from '@/resources/mall/earning/agent';
import { REGION_RATE } from '@/resources/mall/earning/rates';

// The agents of a region earn on the orders that go there. An order counts for its province, city, county and town:
// their official codes are the first 2, 4, 6 and 9 digits of the same number.
addEarningRule('region', ({ region }) => {
  const regionsAround = [2, 4, 6, 9].map((digits) => Number(String(region ?? 0).slice(0, digits)));
  // The agents in the role 'region' whose column `region` has one of these codes.
  return earningAgents('region', 'region', regionsAround).map(({ account }) => ({
    account,
    // From percent to hundredths of a percent.
    rate: REGION_RATE * 100,
  }));
});

const nameOf = (region: number) => regionText(regionAt(regionTree(), region));
/** The city for which the agent of a county can apply; undefined if there is none, or the agent has a city already. */
const largerRegion = (region: number) => cityOf(regionAt(regionTree(), region));

const rules = numbered(
  '每个区域只有一位代理。',
  '商城自营商品送到或自提于您的区域，您按实付金额得到分红，运费不计。礼品卡和到店付款没有分红。',
  '订单过了售后期，分红可以提现；退款的部分不计分红。',
  '不再是分销商时，新订单不再带来分红，已得到的仍可提现。',
);

answerAll(regionSetting, ({ user }) => ({
  ...settingOf('region', user, '区域代理协议', rules),
  // 1: users apply with their name and phone number.
  apply_type: 1,
  profit_content: `自营商品的订单送到您的区域，您得实付金额的${REGION_RATE}%`,
  level_up_content: paragraphs(`区代理可以申请升级为市代理，之后全市自营商品的订单会带来分红。
    升级需要审核，审核期间现有区域的分红不受影响。
    一个城市只有一位市代理。升级后，您原来的区会开放给其他邻居申请。
    城市里的区代理继续得到本区的分红，与市代理互不影响。`),
}));

answerAll(regionStatus, ({ user }) => {
  const account = user?.id ?? 0;
  const application = applicationOf('region', account);
  // 'up': the application of a region's agent for the next larger region.
  const upgrade = applicationOf('up', account);
  const next = application && largerRegion(application.region);
  const nextName = next?.name ?? '';
  // Each region has only one agent: the user can't apply for a city that has another one.
  const hasAgent = next && isTaken({ region: Number(next.code), account });
  return {
    region: {
      // Pages show the name of the agent's region where other roles have a level.
      ...standingOf('region', user, () => nameOf(application!.region)),
      region: application ? nameOf(application.region) : '',
      ...(hasAgent
        ? { next_region: '', taken_region: nextName }
        : { next_region: nextName, taken_region: '' }),
      level_up_log: upgrade
        ? {
            status: upgrade.status,
            region: nameOf(upgrade.region),
            reason: upgrade.reason,
            apply_at: upgrade.applied_at,
            answer_at: upgrade.answered_at,
          }
        : null,
    },
  };
});

answer(
  regionApply,
  v.object({ ...applicantFields, region: text(9) }),
  ({ asked: { region, ...applicant }, user }) => {
    const isCounty = countyAt(regionTree(), region).length > 0;
    if (!isCounty) throw new Refusal('请选择代理区域');
    return apply('region', user.id, applicant, Number(region));
  },
);

answer(regionLevelUp, applicationForm, ({ asked, user }) => {
  const application = applicationOf('region', user.id);
  if (application?.status !== ACCEPTED) throw new Refusal('成为区域代理后才能升级');
  const next = largerRegion(application.region);
  if (!next) throw new Refusal('您的区域已是最大');
  return apply('up', user.id, asked, Number(next.code));
});

// The user has read that they were accepted for the larger region. So that isn't shown again.
answer(clearLevelUp, ({ user }) => {
  run(`DELETE FROM mall_agents WHERE earned_as = 'up' AND account = ? AND status = ${ACCEPTED}`, user.id);
});

answer(regionInfo, ({ user }) => {
  // The freight is left out, as agents earn nothing on it.
  const { count, cents } = row<{ count: number; cents: number }>(
    `SELECT count(*) AS count, coalesce(sum(${SPENT_SQL} - freight), 0) AS cents
     FROM ${commissionsAs('region')} JOIN mall_orders ON mall_orders.id = order_id WHERE cancel_status <> 1`,
    user.id,
  )!;
  return { ...bonusOf('region', user.id), order_num: count, order_price: centsText(cents) };
});
