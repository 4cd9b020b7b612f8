import * as v from 'valibot';
import {
  addGiftCard,
  canBeSold,
  claim,
  rewardInOrder,
  codeOfOrder,
  expireCode,
  findCode,
  giftCardOf,
  refundDeletedCards,
  rewardsOfCard,
  redeem,
  refuseInvalidCode,
  rewardsOf,
  shownReward,
  rewardState,
  statusOf,
  type CodeRow,
} from './exchangeCodes';
import { goodsOf, shownGoods } from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { goodsFilter, searchGoods } from '../pages/search';
import { sell } from '../orders/checkout';
import { linesOf } from '../orderRecords';
import { join } from '../plugins';
import { drawPosters, sharedPoster } from '../posters/poster';
import { prizeSale } from './prizeSale';
import { NO_DISCOUNTS } from '../sale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { mallPageOfRows } from '../../base/paging';
import { id, maybe, sizedPaging, text } from '../../base/shapes';
import { numbered } from '../../base/markup';
import type { PageAsked } from '@/resources/base/call';
import { minuteText } from '@/resources/base/format';
import {
  claimFromCode,
  CODE_DAYS,
  codeContents,
  exchangeSetting,
  giftCard,
  giftCardGoods,
  giftCardPoster,
  giftCards,
  ownGiftCards,
  ownReward,
  redeemCode,
  redeemedCodes,
  formatCode,
  type CodeContents,
} from '@/resources/mall/plugins/exchangeCodes';

/**
 * Gift cards (礼品卡): buying one brings a code, and the user who redeems it gets the rewards of the card.
 * exchangeCodes.ts has the codes; rewards that are goods are ordered by the sale `exchange_claim`.
 */
const sign = 'exchange';
const LIST_PAGE = '/plugins/exchange/list/list';

join({
  // Gift cards are goods, so that they can be ordered. Offices don't show them among their goods.
  orderOnlyTable: 'mall_gift_cards',
  deals: { name: '礼品卡', picture: 'gift-card', page: LIST_PAGE, place: 170 },
  menu: () => [
    { name: '兑换中心', picture: 'exchange', page: '/plugins/exchange/index/index', group: 'own', place: 25 },
  ],
  list: {
    name: sign,
    // No other list shows gift cards.
    isApart: true,
    where: () => 'id IN (SELECT goods FROM mall_gift_cards WHERE onSale = 1)',
    shown: (found, user) => shownGoods(found, user, sign),
  },
  // The last pieces of deleted goods are kept for the cards that were sold. If there are too few, the buyers of the
  // other cards get their money back.
  deleted: refundDeletedCards,
  // A card is on no shelf. In lists such as the user's history it links to its own page.
  marks: () => (goods) =>
    !goods.onShelf && giftCardOf(goods.id) ? { page_url: pageOf(goods.id), sign } : {},
  sale: {
    sign,
    pageOf,
    // Cards can be bought although they are on no shelf.
    replaces: ['on the shelf'],
    // The only discounts are coupons for gift cards alone. The app knows these coupons as type 5.
    allowedDiscounts: { ...NO_DISCOUNTS, coupon: 'own' },
    coupons: { appoint_type: 5, content: '仅限礼品卡', page_url: LIST_PAGE },
    // Buying a card brings no rewards, as its points and balance can pay for further orders.
    rewards: 'nothing',
    // An order form with a `code` buys no card: it orders the goods of a redeemed code. Then the rules of that sale
    // (below) decide which coupons apply.
    soldAs: ({ code }) => (code ? 'exchange_claim' : undefined),
    // Each order buys one card, which has one code.
    num: () => 1,
    // A card is sold out (`left` 0) when the goods in it are.
    offer: (wanted) =>
      wanted.map(({ goods, usual }) => {
        const card = giftCardOf(goods.id);
        return card?.onSale ? { cents: usual, ...(!canBeSold(card) && { left: 0 }) } : undefined;
      }),
    whyNot: ({ lines }) => (lines.length > 1 ? '每次只能购买一张礼品卡' : undefined),
    // Nothing is delivered, and the checkout shows no forms (`asks`).
    delivery: () => ({ ways: [], freight: 0, asks: false }),
    whyNotPay: ({ id }) =>
      canBeSold(giftCardOf(linesOf(id)[0]!.goods)!) ? undefined : '礼品卡里的商品已售罄',
    // Paying creates the code of the card. If the order is closed (`release`), the code expires.
    paid: ({ id, account }) => void addGiftCard(linesOf(id)[0]!.goods, account, id),
    release: (order) => void expireCode(order),
    // Buyers can't cancel, return or review a card.
    without: ['callOff', 'returns', 'reviews'],
    // The buyer's order shows the code of the card, once it is paid.
    orderFields({ id }) {
      const found = codeOfOrder(id);
      return found ? { exchange_code: { code: formatCode(found.code) } } : {};
    },
  },
});
sell(sign);
drawPosters(sign);

function pageOf(goods: number) {
  return `/plugins/exchange/goods/goods?goods_id=${goods}`;
}

// The sale in which users order the goods of a redeemed code, for nothing. `rewardInOrder` finds the reward that an
// order form names, in the table `mall_code_rewards`.
join({
  sale: {
    ...prizeSale('exchange_claim', 'mall_code_rewards', rewardInOrder),
    // Stores the redeemed code with the order, which shows it.
    orderData: ({ entry }) => ({ exchange_code: { code: formatCode(rewardInOrder(entry)!.code) } }),
  },
});
sell('exchange_claim');

answerAll(exchangeSetting, () => ({
  // 1: pages show the rules, the page for codes links to the gift cards, and the gift cards link to the page for codes.
  is_rules: 1 as const,
  is_to_gift: 1 as const,
  is_to_exchange: 1 as const,
  to_gift_pic: '/images/mall/exchange/to-gift.png',
  to_exchange_pic: '/images/mall/exchange/to-exchange.png',
  rules: numbered(
    '输入兑换码，或者扫描礼品卡海报上的二维码，就能看到里面有什么。查看不会用掉兑换码。',
    '点“立即兑换”后，里面的礼品归当前账号所有，兑换码不能再给别人使用。',
    '优惠券、卡券、积分、余额和会员天数，领取后立即到账；商品需要填写收货地址，免运费。',
    `礼品卡自购买之日起${CODE_DAYS}天内可以兑换，购买后不能退款。`,
    '兑换码和现金一样，请不要告诉陌生人。',
  ),
}));

/** What is in a code, and what this user has claimed of it. */
const shownCode = (code: CodeRow, user?: AccountRow): CodeContents => ({
  code: formatCode(code.code),
  // 1: the code was redeemed.
  exchange: code.account ? 1 : 0,
  // 1: the user chooses one of the rewards. 0: they get all.
  mode: code.pick,
  r_raffled_at: minuteText(code.redeemed_at),
  list: rewardsOf(code).map((reward) => shownReward(reward, user?.id)),
});

const codeForm = { code: text(200, '请输入兑换码') };
const rewardForm = { ...codeForm, reward_id: id() };

answerAll(codeContents, v.object(codeForm), ({ asked, user }) => {
  // Counts the wrong codes of each user, and refuses further tries after too many.
  const found = findCode(asked.code, user);
  // Refuses a code that has expired, or that another user has redeemed.
  refuseInvalidCode(found, user);
  return shownCode(found, user);
});

answer(redeemCode, v.object(rewardForm), ({ asked, user }) => {
  const found = findCode(asked.code, user);
  // Refuses the same codes as `codeContents`.
  redeem(found.id, user, asked.reward_id);
  return shownCode(findCode(asked.code, user), user);
});

answer(claimFromCode, v.object(rewardForm), ({ asked, user }) => ({
  // For goods: a secret that the order form sends back. Empty for other rewards, which the user has got now.
  token: claim(asked.code, asked.reward_id, user),
}));

answer(ownReward, v.object({ reward_id: id() }), ({ asked, user }) => rewardState(asked.reward_id, user));

/** A page of the codes that a user has bought (`buyer`) or redeemed (`account`), the latest first. */
const codesOf = (
  user: AccountRow,
  [userColumn, dateColumn]: ['buyer', 'created_at'] | ['account', 'redeemed_at'],
  asked: PageAsked,
) =>
  mallPageOfRows<CodeRow>(
    asked,
    `SELECT * FROM mall_codes WHERE ${userColumn} = ? ORDER BY ${dateColumn} DESC, id DESC`,
    user.id,
  );

answer(redeemedCodes, v.object(sizedPaging), ({ asked, user }) => {
  const { list: found, pagination } = codesOf(user, ['account', 'redeemed_at'], asked);
  const list = found.map((code) => {
    // The number of rewards that aren't claimed yet. Rewards that the user hasn't chosen are left out by `rewardsOf`.
    const last_num = rewardsOf(code).filter((reward) => !reward.claimed && !reward.order_id).length;
    return {
      code: formatCode(code.code),
      r_raffled_at: minuteText(code.redeemed_at),
      last_num,
      // 2: some rewards aren't claimed yet.
      status: last_num ? (2 as const) : (1 as const),
    };
  });
  return { list, pagination };
});

answer(ownGiftCards, v.object(sizedPaging), ({ asked, user }) => {
  const { list: found, pagination } = codesOf(user, ['buyer', 'created_at'], asked);
  const list = found.map((code) => {
    const { name, cover: cover_pic } = goodsOf(code.goods!);
    const shownFields = { code: formatCode(code.code), created_at: minuteText(code.created_at) };
    return { ...shownFields, name, cover_pic, status: statusOf(code) };
  });
  return { list, pagination };
});

answerAll(giftCards, v.object({ ...sizedPaging, keyword: maybe(text()) }), ({ asked, user }) => {
  // `goodsFilter` adds the filters that this call doesn't have, as empty ones.
  const { list, pagination } = searchGoods({ ...v.parse(goodsFilter, asked), sign });
  return { list: shownGoods(list, user, sign), pagination };
});

/** The fields of a gift card's page. */
function cardPage(goods: number, user?: AccountRow) {
  const card = giftCardOf(goods);
  if (!card) throw new Refusal('礼品卡不存在', 404);
  return {
    ...goodsPageOf(goods, user, { sign }),
    goods_marketing: { limit: '', pickup: '', shipping: '' },
    is_finish_sell: !card.onSale,
    // 1: the user who redeems the card chooses one of its rewards.
    mode: card.pick,
    rewards: rewardsOfCard(card),
  };
}

answerAll(giftCardGoods, v.object({ id: id() }), ({ asked, user }) => ({ goods: cardPage(asked.id, user) }));

/**
 * The sold gift card with this code. Its buyer can always open it, and so can the user who has redeemed it. All others
 * who know the code can open it until it is redeemed or expires.
 */
function findCard(typed: string, user?: AccountRow) {
  const found = findCode(typed, user);
  // There are also codes that belong to no gift card.
  if (!found.goods) throw new Refusal('这个兑换码没有礼品卡。请到兑换中心兑换', 404);
  if (found.buyer !== user?.id) refuseInvalidCode(found, user);
  return { ...found, goods: found.goods };
}

answerAll(giftCard, v.object(codeForm), ({ asked, user }) => {
  const found = findCard(asked.code, user);
  const { id, name, cover_pic, pic_url, detail, app_share_title, app_share_pic } = cardPage(found.goods);
  return {
    goods_attr: { id, name, cover_pic, pic_url, detail, app_share_title, app_share_pic },
    code: formatCode(found.code),
    status: statusOf(found),
    end_time: minuteText(found.until),
    // 1: this user has redeemed the code.
    is_mine: found.account && found.account === user?.id ? (1 as const) : (0 as const),
  };
});

answer(giftCardPoster, v.object(codeForm), ({ asked, user, root }) => {
  const found = findCard(asked.code, user);
  if (statusOf(found) !== 'unused') throw new Refusal('该礼品卡已不能兑换');
  const { name, cover } = goodsOf(found.goods);
  const poster = {
    says: '送你一张礼品卡',
    goods_name: name,
    pics: [cover],
    price: '扫码兑换',
    note: `${found.until.slice(0, 10)} 前有效`,
  };
  const page = { path: 'plugins/exchange/gift/gift', data: { code: formatCode(found.code) } };
  return sharedPoster(root, user, poster, page);
});
