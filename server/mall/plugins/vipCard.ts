import * as v from 'valibot';
import { addOrderOnlyGoods, findGoods, pageOfGoods, shownGoods, type GoodsRow } from '../goods/goods';
import { categoryNamed, inCategoriesSql } from '../goods/shelves';
import { reservedStock } from '../goods/stock';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { linesOf } from '../orderRecords';
import { cardOffer } from '../people/card';
import { rewardCoupon } from '../people/coupon';
import { memberCardOf, memberTerms } from '../people/vipCardHolders';
import { payReward, type Reward } from '../people/rewards';
import { join } from '../plugins';
import { sharedPoster } from '../posters/poster';
import { NO_DISCOUNTS } from '../sale';
import { cardCategories, cardCoupons, memberCards } from '../seeds/vipCard';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, local, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { id, oneOf, paging } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { centsText, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { couponText } from '@/resources/mall/people/coupon';
import { cardPrice } from '@/resources/mall/goods/goods';
import {
  buyCard,
  CARD_DISCOUNT,
  cardRight,
  cardSetting,
  cardRefusals,
  coveredGoods,
  heldCard,
  recommendedWithCard,
  memberCard,
  memberCardPoster,
  type CardGift,
  type CardOption,
  type Covered,
} from '@/resources/mall/plugins/vipCardDetail';

/** The paid member card (超级会员卡): its holders pay less for some goods, and get free delivery, coupons and vouchers. */
const sign = 'vip_card';
const NAME = '超级会员卡';
const PAGE = '/plugins/vip_card/index/index';
const PICTURES = '/images/mall/member-card';

/** A card for sale, such as one for a month. All cards are kinds of one record of goods, which no list shows. */
interface KindRow {
  /** The id of the kind. */
  attr: number;
  title: string;
  /** A sentence that recommends the card. */
  content: string;
  /** In cents. */
  price: number;
  /** How long the card is valid. */
  days: number;
  /** The coupons and vouchers that come with the card, a `Reward` as JSON. */
  gifts: string;
}

table(
  `CREATE TABLE mall_member_card_kinds (
    attr INTEGER PRIMARY KEY REFERENCES mall_attrs, goods INTEGER NOT NULL REFERENCES mall_goods, title TEXT NOT NULL,
    content TEXT NOT NULL, days INTEGER NOT NULL, gifts TEXT NOT NULL
  );`,
  () => {
    /** The ids of the coupons that come with cards, by their names. */
    const coupons = Object.fromEntries(
      cardCoupons.map(([name, discount, minimumSum, validDays]) => [
        name,
        insert('mall_coupons', {
          name,
          off: discount * 100,
          least: minimumSum * 100,
          days: validDays,
          // One of the two coupons is only for fresh food.
          category: name === '会员卡生鲜券' ? categoryNamed('水果生鲜') : null,
        }),
      ]),
    );
    const attr_list = memberCards.map(({ title }, index) => ({
      attr_id: index + 1,
      attr_name: title,
      pic_url: '',
    }));
    const goods = addOrderOnlyGoods({
      name: NAME,
      unit: '张',
      cover: `${PICTURES}/cover.png`,
      groups: JSON.stringify([{ attr_group_id: 1, attr_group_name: '会员卡', attr_list }]),
    });
    memberCards.forEach(({ title, content, price, days, cards, ...seed }, index) => {
      const attr = insert('mall_attrs', {
        goods,
        options: JSON.stringify([index + 1]),
        // Cards don't run out: their orders take nothing from the stock.
        stock: 0,
        price: price * 100,
      });
      const gifts: Reward = {
        // A coupon's id is repeated for each that the buyer gets.
        coupons: Object.entries(seed.coupons).flatMap(([name, num]) =>
          Array<number>(num).fill(coupons[name]!),
        ),
        cards, // the ids of vouchers for services
      };
      insert('mall_member_card_kinds', { attr, goods, title, content, days, gifts: JSON.stringify(gifts) });
    });
    // Marks the goods that cost less with the card.
    for (const name of cardCategories)
      run(
        `UPDATE mall_goods SET vip = ? WHERE mch = 0 AND type = 'goods' AND negotiable = 0
         AND ${inCategoriesSql(categoryNamed(name))}`,
        CARD_DISCOUNT,
      );
  },
);

const kinds = () =>
  rows<KindRow>(
    'SELECT kinds.*, price FROM mall_member_card_kinds AS kinds JOIN mall_attrs ON id = attr ORDER BY attr',
  );
const kindOf = (attr: number) => kinds().find((kind) => kind.attr === attr);

/**
 * The state of the card, which `curl -d state=closed …/local/vip-card` changes as an operator would.
 *
 * - open: the discount applies to some categories.
 * - all: it applies to all of the mall's own goods.
 * - closed, forbidden: all calls about the card are refused, each state with its own message. Holders of the card keep
 *   their discount.
 */
const states = ['open', 'all', 'closed', 'forbidden'] as const;
let state: (typeof states)[number] = 'open';
local(
  '/local/vip-card',
  v.object({ state: oneOf(states, `可选的状态：${states.join('、')}`) }),
  (asked) => (state = asked.state),
  { bare: true },
);
function refuseClosed() {
  if (state === 'closed' || state === 'forbidden') throw new Refusal(cardRefusals[state]);
}

/** 1 if the user holds the card now, as answers send it. */
const hasCard = (user?: AccountRow) => (user && memberCardOf(user.id) ? 1 : 0);

/** The price of some goods for card holders, in tenths of the usual one: "9.5"; empty if they get no discount. */
const rateOf = ({ vip, mch, type, negotiable }: GoodsRow) =>
  vip || (state === 'all' && !mch && type === 'goods' && !negotiable ? CARD_DISCOUNT : '');

join({
  // The goods in this table exist only so that cards can be ordered: no list or office shows them.
  orderOnlyTable: 'mall_member_card_kinds',
  config: {
    vip_card: {
      // 1: the app offers the card. In the state `forbidden` it does so, too, and the calls are refused.
      get permission() {
        return state === 'closed' ? 0 : 1;
      },
      // The design of the banner that offers the card.
      setting: { form: { background: '#ffffff', top_bottom_padding: 20, buy_bg: '', renew_bg: '' } },
    },
  },
  userFields: (user) => ({ is_vip_card_user: hasCard(user) }),
  ownPrice(user, goods) {
    const rate = rateOf(goods);
    return rate && hasCard(user)
      ? { name: '会员卡折扣', pays: (cents) => cardPrice(cents, rate) }
      : undefined;
  },
  // `form-goods` are services at the buyer's home: the journey isn't a delivery.
  freeDelivery: (user, goods) =>
    goods.every(({ mch, type }) => !mch && type !== 'form-goods') && hasCard(user)
      ? '会员卡免运费'
      : undefined,
  marks(user) {
    const is_vip_card_user = hasCard(user);
    const cardGoods = row<{ goods: number }>('SELECT goods FROM mall_member_card_kinds')?.goods;
    return (goods) => ({
      vip_card_appoint: { discount: rateOf(goods), is_vip_card_user },
      // Links to the goods behind the card open the card's page.
      ...(goods.id === cardGoods && { page_url: PAGE }),
    });
  },
  sale: {
    sign,
    pageOf: () => PAGE,
    // Ordinary goods can only be bought while they are on the shelf. The card never is, so that no list shows it.
    replaces: ['on the shelf'],
    allowedDiscounts: NO_DISCOUNTS,
    // The card makes later purchases cheaper: buying it brings commission, and nothing else.
    rewards: 'commission',
    // The card takes effect with the payment: its order can't be cancelled, returned or reviewed.
    without: ['callOff', 'returns', 'reviews'],
    // One card per order.
    offer: (wanted) =>
      wanted.map(({ attr, usual, num }) => (kindOf(attr) ? { cents: usual * num, left: 1 } : undefined)),
    // Nothing is delivered, and the checkout shows no forms.
    delivery: () => ({ ways: [], freight: 0, asks: false }),
    // Cards don't run out: with `reservedStock`, orders take nothing from the stock.
    stock: reservedStock,
    paid({ id, account }) {
      const { days: memberDays, gifts } = kindOf(linesOf(id)[0]!.attr)!;
      payReward(account, causeOf(id), `开通${NAME}`, { memberDays, ...(JSON.parse(gifts) as Reward) });
    },
    resultPage: () => PAGE,
  },
});

/** The cause by which the records of rewards and of card periods name an order. */
const causeOf = (order: number) => `member card ${order}`;

// `id` is the kind of card that the user has chosen.
answer(buyCard, v.object({ id: id() }), ({ asked, user }) => {
  refuseClosed();
  const { goods } =
    row<{ goods: number }>('SELECT goods FROM mall_member_card_kinds WHERE attr = ?', asked.id) ?? {};
  if (!goods) throw new Refusal('该会员卡已停售，请重新选择');
  const goods_list = [{ id: goods, goods_attr_id: asked.id, num: 1 }];
  // The `token` is the number of the payment, by which the app then asks for it.
  return { token: submit(user, orderFormOf({ list: [{ mch_id: 0, goods_list }] }), sign).no };
});

const agreement = `<h3>超级会员卡能做什么</h3>
  <p>持卡期间，您在邻里商城购买带会员卡标记的商品，按标明的折扣付款；购买商城自营的商品免运费。开卡时还会送您优惠券和卡券，数量以所选的会员卡为准。</p>
  <h3>购买和生效</h3>${numbered(
    '付款成功后立即生效，有效期从付款时算起。',
    '到期前续费，新的有效期接在原来的后面。',
    '开卡赠送的优惠券和卡券付款后马上到账，各有自己的有效期。',
  )}
  <h3>使用说明</h3>${numbered(
    '会员卡折扣可以和会员价、优惠券一起使用，没有会员卡标记的活动商品除外。',
    '免运费只限商城自营的商品，不包括其他店铺的商品和上门服务。',
    '会员卡只供本人使用，不能转让。开通后不能退款，请选好再付款。',
    '使用中有疑问，可以联系在线客服。',
  )}`;

/** The benefits of the card, each with an icon. */
const icons = ['会员卡折扣', '免运费', '开卡礼', '在线客服'];

answerAll(cardSetting, () => {
  refuseClosed();
  return {
    is_agreement: 1 as const,
    agreement_title: `${NAME}使用说明`,
    agreement_content: agreement,
    form: {
      // A list of pages: all icons are on the first one.
      vip_icon_list: [
        icons.map((name, index) => ({ name, img: `statics/img/app/vip_card/icon${index + 1}.png` })),
      ],
      // Four icons in one line.
      vip_number: 4,
      vip_line: 1,
    },
  };
});

/** The coupons or vouchers that come with a card: each once, with its number. */
const countGifts = (ids: number[] = [], show: (id: number) => Pick<CardGift, 'name' | 'note'>) =>
  [...new Set(ids)].map((id) => ({ id, ...show(id), send_num: ids.filter((one) => one === id).length }));

function shownCoupon(id: number) {
  const coupon = rewardCoupon(id);
  return { name: coupon.name, note: couponText(coupon) };
}
function shownVoucher(id: number) {
  const { name, number } = cardOffer(id);
  return { name, note: `可用${number}次` };
}

answerAll(memberCard, () => {
  refuseClosed();
  const detail = kinds().map(({ attr, title, content, price, days, ...kind }): CardOption => {
    const { coupons, cards } = JSON.parse(kind.gifts) as Reward;
    return {
      id: attr,
      title,
      content,
      price: centsText(price),
      expire_day: days,
      coupons: countGifts(coupons, shownCoupon),
      cards: countGifts(cards, shownVoucher),
    };
  });
  return { name: NAME, detail };
});

/** Whether the card's discount applies to all goods, or else the categories to which it does. */
const coveredCategories = (): Omit<Covered, 'goods'> => ({
  all: state === 'all',
  cats:
    state === 'all'
      ? []
      : cardCategories.map((name) => ({ name, id: categoryNamed(name) })).filter(({ id }) => id),
});

answerAll(heldCard, ({ user }) => {
  refuseClosed();
  const held = user && memberCardOf(user.id);
  if (!held) return { user: null };
  /** The orders that have paid for the user's present and later periods with the card, as `causeOf` names them. */
  const causes = memberTerms(user.id).map(({ cause }) => cause);
  return {
    user: {
      // The user's purchases of the card: `detail_id` is the kind of card.
      order: rows<{ detail_id: number }>(
        `SELECT attr AS detail_id FROM mall_order_lines WHERE order_id IN (
           SELECT id FROM mall_orders WHERE account = ? AND 'member card ' || id IN (SELECT value FROM json_each(?))
         )`,
        user.id,
        JSON.stringify(causes),
      ),
      start_time: held.begins,
      end_time: held.until,
      // The days left.
      expire: Math.ceil((timeOf(held.until) - Date.now()) / DAY),
      // The page loads the goods by `coveredGoods`.
      image_type_info_detail: { ...coveredCategories(), goods: [] },
      image_is_free_delivery: 1 as const,
    },
  };
});

/** The goods that cost less with the card, best-selling first; in SQL. */
const COVERED_GOODS_SQL = `vip <> '' AND onShelf = 1 ORDER BY sold DESC, id`;

answerAll(cardRight, ({ user }) => {
  refuseClosed();
  // If the card covers all goods, the page shows those of `recommendedWithCard` instead.
  const goods = state === 'all' ? [] : shownGoods(findGoods(COVERED_GOODS_SQL), user);
  return {
    right: { image_type_info_detail: { ...coveredCategories(), goods }, is_free_delivery: 1 as const },
  };
});

answerAll(coveredGoods, v.object(paging), ({ asked, user }) => {
  refuseClosed();
  const { list, pagination } = pageOfGoods(asked, COVERED_GOODS_SQL);
  return { list: shownGoods(list, user), pagination };
});

// Best-selling goods of the mall, for a card that covers all goods.
answerAll(recommendedWithCard, ({ user }) => {
  refuseClosed();
  const bestSellers = findGoods(`mch = 0 AND type = 'goods' AND onShelf = 1 ORDER BY sold DESC, id LIMIT 20`);
  return { list: shownGoods(bestSellers, user) };
});

answer(memberCardPoster, ({ user, root }) => {
  refuseClosed();
  const cheapest = kinds().reduce((best, kind) => (kind.price < best.price ? kind : best));
  const shared = {
    says: '邀请你一起加入会员',
    goods_name: NAME,
    pics: [`${PICTURES}/cover.png`],
    price: `¥${centsText(cheapest.price)}`,
    note: `${cheapest.days}天 · 会员卡折扣，免运费`,
  };
  // The paths in QR codes have no slash at the beginning.
  return sharedPoster(root, user, shared, { path: PAGE.slice(1), data: {} });
});
