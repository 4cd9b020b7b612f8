import * as v from 'valibot';
import { applicationOf, submitApplication, captainOf, captainsNear, shownCaptain } from './groupCaptains';
import { bonusOf, settingOf } from '../earning/agent';
import { addEarningRule } from '../earning/commission';
import { withRegion } from '../people/address';
import { join } from '../plugins';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { rows, run } from '../../base/database';
import { id, phoneNumber, text } from '../../base/shapes';
import { readPosition } from '../../town/places';
import { numbered } from '../../base/markup';
import { NO_CAPTAIN } from '@/resources/mall/community/activity';
import {
  applyAsCaptain,
  captainList,
  chooseCaptain,
  communityIndex,
  communitySetting,
  type CaptainApplication,
} from '@/resources/mall/community/center';

// The center for captains of the neighbours' group buy: users apply here to become a captain, and buyers choose the
// captain in whose group they order. In calls, `middleman` is a captain.

join({
  menu: (user) => {
    const forAllUsers = [
      {
        name: '社区团购',
        picture: 'community',
        page: '/plugins/community/list/list',
        group: 'sales',
        place: 122,
      },
    ] as const;
    if (!user || !captainOf(user.id)) return [...forAllUsers];
    const forCaptains = { name: '团长中心', picture: 'captain', page: '/plugins/community/index/index' };
    return [...forAllUsers, { ...forCaptains, group: 'earning', place: 20 }];
  },
});

// An activity is a group buy that runs for some days. Captains earn commission on each line of their group's orders, at
// the rate that the activity sets for the goods.
addEarningRule('community', ({ id: order }) =>
  rows(
    `SELECT captain AS account, rate, line.id AS line FROM mall_activity_orders AS ordered
     JOIN mall_order_lines AS line ON line.order_id = ordered.order_id
     JOIN mall_activity_goods AS offered ON offered.activity = ordered.activity AND offered.goods = line.goods
     WHERE ordered.order_id = ?`,
    order,
  ),
);

const rules = numbered(
  '团长为邻居集中收货，并在活动结束后的约定时间内交货。',
  '邻居在您的团里下单，您按商品比例得到利润，按实付金额计算。',
  '订单过了售后期，利润可以提现；退款的部分不计利润。',
  '邻居的电话和订单只用于提货，请勿外传。',
);
const recruitingText = `<h3>商城开团，您来张罗</h3><p>把活动分享到小区群里，邻居下单，商城统一送到您家门口。</p>
<h3>您能得到</h3><ul><li>每件商品实付金额8%到15%的利润</li><li>订单过了售后期可以提现，也可以存入商城余额</li></ul>
<h3>您要做的</h3><ol><li>提供一个邻居方便取货的地方</li><li>到货后通知大家来取</li><li>核对手机号或核销码，把东西交给邻居</li></ol>`;

const settingFor = (user?: AccountRow) => ({
  ...settingOf('community', user, '团长合作协议', rules),
  // The mall's word for a captain.
  middleman: '团长',
  recruit_title: '招募团长',
  recruit_content: recruitingText,
});
answerAll(communitySetting, ({ user }) => settingFor(user));

/** The user's application to become a captain, as their page shows it. */
function applicationFor(account: number): CaptainApplication | null {
  const stored = applicationOf(account);
  if (!stored) return null;
  // The page needs neither the account nor `known`, which marks the captains of the demo data.
  const {
    account: _account,
    known: _known,
    applied_at: apply_at,
    answered_at: answer_at,
    ...application
  } = stored;
  return { ...application, apply_at, answer_at };
}

answerAll(communityIndex, ({ user }) => {
  const account = user?.id ?? 0;
  const captain = captainOf(account);
  return {
    setting: settingFor(user),
    middleman: {
      ...(captain ? shownCaptain(captain) : NO_CAPTAIN),
      // The captain's earnings.
      ...bonusOf('community', account),
      store_id: captain?.store ?? 0,
    },
    application: applicationFor(account),
  };
});

answerAll(captainList, v.object({ longitude: text(40), latitude: text(40), page: id() }), ({ asked }) => {
  const from = readPosition(asked);
  // The first page has all captains.
  return { list: asked.page > 1 ? [] : captainsNear(from).map((captain) => shownCaptain(captain, from)) };
});

// `is_private`: whether the choice is stored for the user.
answer(chooseCaptain, v.object({ middleman_id: id() }), ({ asked: { middleman_id }, user }) => {
  if (!captainOf(middleman_id))
    throw new Refusal('这位邻居已不是团长，请重新选择', 404, { is_private: false });
  run('INSERT OR REPLACE INTO mall_captain_choices VALUES (?, ?)', user.id, middleman_id);
  return { is_private: true };
});

const captainForm = v.object({
  name: text(30, '请输入姓名'),
  mobile: phoneNumber('请输入正确的联系电话'),
  district_id: id(),
  location: text(200),
  detail: text(100, '请输入门牌号'),
  longitude: text(40),
  latitude: text(40),
});
answer(applyAsCaptain, captainForm, ({ asked, user }) => {
  const position = readPosition(asked);
  if (!position || !asked.location) throw new Refusal('请在地图上选择定位地址');
  // Only called for its refusal of an unknown county.
  withRegion(asked.district_id, asked.detail);
  submitApplication(user.id, { ...asked, ...position });
  return '申请已提交，请等待审核';
});
