import * as v from 'valibot';
import {
  amountText,
  currentActivity,
  addParticipant,
  findActivity,
  findPrize,
  findWon,
  giftOf,
  goodsWon,
  isLate,
  needsOrder,
  isOver,
  isAvailable,
  reservePiece,
  OVER_MESSAGE,
  participantIn,
  prizesOf,
  shownReward,
  addReward,
  wonBy,
  type Activity,
  type PrizeRow,
  type WonReward,
} from './fissionRewards';
import { sell } from '../orders/checkout';
import { maskedName } from '../member';
import { simulatedStep } from '../simulatedOffice';
import { join } from '../plugins';
import { sharedPoster, sharerOf } from '../posters/poster';
import { prizeSale } from './prizeSale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { row, rows, run, transaction } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, maybe, paging, whole } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { agoText, minuteText } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';
import { withoutCents } from '@/resources/mall/goods/price';
import {
  claimReward,
  contactReport,
  inviteActivity,
  invitePoster,
  inviteSetting,
  maxCashReward,
  recentRewards,
  rewardLog,
  rewardName,
  type Friend,
  type RewardLog,
} from '@/resources/mall/plugins/fission';

/**
 * Invitations (邀请有礼): taking part in an activity brings a first reward, and inviting friends by a link brings more.
 * fissionRewards.ts has the activities and what was won.
 */
const sign = 'fission';

/**
 * The friends who have taken part by a user's link, with their first reward: that for inviting 0 `people`. After a
 * merge of two accounts a user can be their own inviter; that doesn't count.
 */
const friendsOf = (activity: number, account: number) =>
  rows<AccountRow & WonReward & PrizeRow>(
    `SELECT name, headerimg, kind, amount FROM fission_people AS person
       JOIN accounts ON accounts.id = person.account
       JOIN fission_prizes AS prize ON prize.activity = person.activity AND people = 0
       JOIN fission_won AS won ON won.prize = prize.id AND won.account = person.account
     WHERE person.activity = ? AND inviter = ? AND person.account <> inviter ORDER BY person.id`,
    activity,
    account,
  );

/**
 * The inviter as the invited friend sees them. The id comes from a link, in which anybody can write any number. So
 * users who don't take part in the activity are shown with a masked name and no picture.
 */
function inviterOf(activity: number, inviter: number) {
  const found = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', inviter);
  if (!found || participantIn(activity, inviter)) return found && sharerOf(found);
  return sharerOf({ ...found, name: maskedName(found.name), headerimg: null });
}

/** Lets a user take part in an activity, once; `inviterId` is the user whose link they have opened. */
function takePart(activity: Activity, user: AccountRow, inviterId: number) {
  if (participantIn(activity.id, user.id)) return;
  if (isOver(activity)) throw new Refusal(OVER_MESSAGE);
  const inviter = row<{ id: number }>('SELECT id FROM accounts WHERE id = ? AND id <> ?', inviterId, user.id);
  addParticipant(activity.id, user.id, inviter?.id);
}

const rules = numbered(
  '打开活动就能领取首个奖励，每人一次。',
  '把活动分享给邻居。邻居从您的链接进来并领取首个奖励，就算您邀请到一位好友；老邻居也算。',
  '每位好友在一次活动里只算一次，归最先邀请的人。自己打开自己的链接不算。',
  '达到人数就能领取对应的奖励。优惠券、卡券、积分和余额立即到账；商品免费下单，不收运费；现金请添加客服兑换。',
  '活动结束后不能再领取新的奖励；已经领到的现金和商品，请在领取记录里写明的期限前兑换。',
);

/** The reward for taking part, as the page shows it: users needn't invite anybody to get it. */
function shownFirstReward(first: PrizeRow, account?: number) {
  const isReached = true;
  return shownReward(first, isReached, account);
}

/** An activity as a user sees it; `inviterId` is that of the link by which they have come. */
function shownActivity(activity: Activity, inviterId: number, user?: AccountRow) {
  const [first, ...others] = prizesOf(activity.id) as [PrizeRow, ...PrizeRow[]];
  const friends = user ? friendsOf(activity.id, user.id) : [];
  const first_rewards = shownFirstReward(first, user?.id);
  const participant = user && participantIn(activity.id, user.id);
  const inviter = participant ? participant.inviter : inviterId;
  return {
    activity: {
      id: activity.id,
      // 1: friends and rewards alternate in the grid.
      style: 1,
      // The number of cells in this grid.
      number: activity.number,
      app_share_title: first.kind === 'cash' ? '' : '邻居送你一份见面礼，点开就能领',
      app_share_pic: '/images/mall/fission/share.png',
      rule_title: '活动规则',
      rule_content: rules,
    },
    // 0: the user hasn't taken part yet.
    activity_log_id: participant?.id ?? 0,
    first_rewards,
    rewards: others.map((prize) => shownReward(prize, friends.length >= prize.people, user?.id)),
    child_user: friends.map((friend): Friend => ({
      ...sharerOf(friend),
      real_reward: amountText(friend.kind, friend.amount),
    })),
    invite_user: inviter && inviter !== user?.id ? inviterOf(activity.id, inviter) : undefined,
    msg: isOver(activity) ? OVER_MESSAGE : '',
  };
}

/** The activity with this id, or the running one for the id 0. */
function activityOrCurrent(id: number) {
  const activity = id ? findActivity(id) : currentActivity();
  if (!activity) throw new Refusal('活动不存在', 404);
  return activity;
}

/** The parameters of a shared link; both are 0 if the page was opened without one. */
const link = { activity_id: id(), invite_user_id: id() };
answerAll(
  inviteActivity,
  // `is_open` 1: the user takes part now.
  v.object({ ...link, is_open: maybe(whole('填写的内容有误', 0, 1)) }),
  ({ asked: { activity_id, invite_user_id, is_open }, user }) =>
    transaction(() => {
      const activity = activityOrCurrent(activity_id);
      if (is_open) {
        if (!user) throw new Refusal('请先登录', 401);
        takePart(activity, user, invite_user_id);
      }
      return shownActivity(activity, invite_user_id, user);
    }),
);
// The page with the rules reads the activity by GET, which never takes part in it.
answerAll(
  { ...inviteActivity, method: 'GET' },
  v.object(link),
  ({ asked: { activity_id, invite_user_id }, user }) =>
    shownActivity(activityOrCurrent(activity_id), invite_user_id, user),
);

answer(claimReward, v.object({ activity_log_id: id(), reward_id: id() }), ({ asked, user }) =>
  transaction(() => {
    const participant = row<{ activity: number }>(
      'SELECT activity FROM fission_people WHERE id = ? AND account = ?',
      asked.activity_log_id,
      user.id,
    );
    if (!participant) throw new Refusal('您还没有参加活动', 404);
    const prize = prizesOf(participant.activity).find(({ id }) => id === asked.reward_id);
    if (!prize) throw new Refusal('奖励不存在', 404);
    if (wonBy(user.id, prize.id)) throw new Refusal('该奖励已领取');
    if (isOver(findActivity(participant.activity)!)) throw new Refusal(OVER_MESSAGE);
    const missing = prize.people - friendsOf(participant.activity, user.id).length;
    if (missing > 0) throw new Refusal(`再邀请${missing}位好友就能领取`);
    const won = addReward(user.id, prize);
    const isReached = true;
    return { id: won.id, reward: { ...shownReward(prize, isReached, user.id), goods: goodsWon(prize) } };
  }),
);

const contacts = [{ name: `${appName}客服`, qrcode: '/images/mall/service.png' }];

// `style` is one of four shapes of the page's tiles. Empty colours stand for the mall's.
answerAll(inviteSetting, () => ({
  style: '1',
  contact_list: contacts,
  activity_bg_style: 'gradient',
  activity_bg_color: '',
  activity_bg_gradient_color: '',
}));

/** The state of a won reward. 0: to be claimed. 1: claimed. 2: the deadline for claiming it has passed. */
const stateOf = (won: WonReward): RewardLog['type'] => (won.done || won.order_id ? 1 : isLate(won) ? 2 : 0);

const LOG_PAGE_SIZE = 20;
answer(rewardLog, v.object({ page: paging.page }), ({ asked: { page }, user }) => {
  const { list, pagination } = mallPageOfRows<WonReward>(
    { page, size: LOG_PAGE_SIZE },
    'SELECT * FROM fission_won WHERE account = ? ORDER BY at DESC, id DESC',
    user.id,
  );
  return {
    list: list.map((won) => {
      const prize = findPrize(won.prize);
      return {
        ...giftOf(prize, won.amount),
        activity_name: findActivity(prize.activity)!.name,
        type: stateOf(won),
        time: minuteText(won.at),
        end_at: minuteText(won.until),
        reward_log_id: won.id,
        // 'online': the user orders the goods. 'offline': the customer service hands the reward over.
        exchange_type: needsOrder(prize) ? ('online' as const) : ('offline' as const),
        ...goodsWon(prize),
      };
    }),
    pagination,
    contact: contacts[0]!,
  };
});

/** The simulated customer service hands over a reward that isn't ordered: cash, or goods that are the first reward. */
const handOver = simulatedStep(
  'fission reward',
  // The winner, by the id of the reward.
  (id) => findWon(id)?.account ?? 0,
  (id) => {
    const won = findWon(id);
    if (!won || won.done || isLate(won)) return;
    if (findPrize(won.prize).kind === 'goods') {
      // Sold out: the winner can contact the customer service again later.
      if (!isAvailable(won)) return;
      reservePiece(won);
    }
    // `aside` 0: the piece isn't reserved any more, as the winner has it now.
    run('UPDATE fission_won SET done = 1, aside = 0 WHERE id = ?', id);
  },
);
// The app reports that the user contacts the customer service to get their rewards.
answer(contactReport, ({ user }) => {
  for (const won of rows<WonReward>('SELECT * FROM fission_won WHERE account = ? AND done = 0', user.id))
    if (!needsOrder(findPrize(won.prize)) && !isLate(won)) handOver(won.id);
});

answer(invitePoster, v.object({ activity_id: id() }), ({ asked, user, root }) => {
  const activity = findActivity(asked.activity_id);
  if (!activity) throw new Refusal('活动不存在', 404);
  const first = shownFirstReward(prizesOf(activity.id)[0]!);
  // The field `status` has the kind of the reward.
  const isCash = first.status === 'cash';
  const shared = {
    says: '送你一个红包',
    goods_name: activity.name,
    pics: ['/images/mall/fission/share.png'],
    price: isCash ? `¥${withoutCents(maxCashReward(first))}` : rewardName(first),
    note: first.max_number ? '最高可得' : '打开就能领',
  };
  // The activity's page reads `invite_user_id`. `user_id` names the sharer in all links of the mall.
  const data = { activity_id: activity.id, invite_user_id: user.id, user_id: user.id };
  return sharedPoster(root, user, shared, { path: 'plugins/fission/index/index', data });
});

const MAX_RECENT_REWARDS = 8;
answerAll(recentRewards, () =>
  rows<AccountRow & WonReward & PrizeRow>(
    `SELECT name, headerimg, at, amount, prize.* FROM fission_won AS won JOIN accounts ON accounts.id = account
       JOIN fission_prizes AS prize ON prize.id = prize ORDER BY at DESC, won.id DESC LIMIT ?`,
    MAX_RECENT_REWARDS,
  ).map((won) => ({
    avatar: sharerOf(won).avatar,
    time_str: agoText(won.at),
    // Kept short: "5元现金红包" becomes "5元红包".
    content: `${maskedName(won.name)}领了${rewardName(giftOf(won, won.amount)).replace(/现金|余额|优惠/, '')}`,
  })),
);

/** The won goods that an order form names by `reward_log_id`. */
function wonGoods({ reward_log_id }: Record<string, unknown>) {
  const won = findWon(Number(reward_log_id) || 0);
  const prize = won && findPrize(won.prize);
  // For goods, `what` is the id of their kind.
  return prize && needsOrder(prize) ? { ...won!, attr: prize.what } : undefined;
}

/**
 * The rules by which winners order goods, each once and free of charge. `prizeSale` notes the order in the table
 * fission_won; the last function answers a reason against ordering.
 */
const prizes = prizeSale(sign, 'fission_won', wonGoods, (won) => {
  if (isLate(won)) return '该奖品已超出兑换期限，无法领取';
  if (!isAvailable(won)) return `该奖品暂时缺货，请在${minuteText(won.until)}前再来领取`;
});

join({
  deals: { name: '邀请有礼', picture: sign, page: '/plugins/fission/index/index', place: 140 },
  sale: {
    ...prizes,
    reserve(sold, order) {
      // If the goods were sold out when the reward was won, no piece is reserved yet.
      reservePiece(wonGoods(sold.entry)!);
      prizes.reserve!(sold, order);
      // From now on the piece belongs to the order, and isn't reserved (`aside`) for the reward any more.
      run('UPDATE fission_won SET aside = 0 WHERE order_id = ?', order);
    },
    release(order) {
      const won = row<WonReward>('SELECT * FROM fission_won WHERE order_id = ?', order);
      run('UPDATE fission_won SET order_id = NULL WHERE order_id = ?', order);
      // The piece is back in the stock: reserves one again, so that the winner can order it until the deadline.
      if (won && !isLate(won)) reservePiece(won);
    },
  },
});
sell(sign);
