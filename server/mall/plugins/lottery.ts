import * as v from 'valibot';
import {
  closeDraw,
  endDrawIn,
  entryIn,
  findDraw,
  findEntry,
  enterWithPoints,
  createDraw,
  states,
  type DrawRow,
  type EntryRow,
} from './lotteryDraws';
import { goodsOf, optionsOf, shownGoods } from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { sell } from '../orders/checkout';
import { join } from '../plugins';
import { drawPosters, sharerOf } from '../posters/poster';
import { prizeSale } from './prizeSale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, local, Refusal } from '../../base/answer';
import { row, rows } from '../../base/database';
import { mallPageOfRows, pageOfRows } from '../../base/paging';
import { id, maybe, pagesOf, paging, text, whole } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { centsText, timeChange } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';
import {
  drawEntry,
  drawIndex,
  drawOfGoods,
  drawSetting,
  joinDraw,
  luckyCodes,
  participants,
  myEntries,
  type DrawEntry,
  type DrawSetting,
  type DrawTold,
  type EntryStatus,
  type LuckyCode,
} from '@/resources/mall/plugins/lotteryDraw';

/**
 * The calls of the lottery (抽奖): users enter a draw with points and get codes, and random codes win goods.
 * lotteryDraws.ts has the draws themselves.
 */
const sign = 'lottery';

const linkToDraw = (draw: number) => `/plugins/lottery/goods/goods?lottery_id=${draw}`;

/** The entry that an order form names by `lottery_log_id`, if it has won: `won` is the code that was drawn. */
function prizeIn({ lottery_log_id }: Record<string, unknown>) {
  const entry = findEntry(Number(lottery_log_id) || 0);
  return entry?.won ? entry : undefined;
}
/** The rules by which winners order their prizes, each once and free of charge. */
const prizes = prizeSale(sign, 'lottery_entries', prizeIn);

join({
  deals: { name: '抽奖', picture: sign, page: '/plugins/lottery/index/index', place: 160 },
  config: {
    lottery: {
      app_image: {
        // The box in which the user finds a lucky code, and the light behind the box.
        lottery_box: '/images/mall/lottery/box.png',
        lottery_boxbg: '/images/mall/lottery/shine.png',
      },
    },
  },
  sale: {
    ...prizes,
    // `buyer.entry` has the fields of an order form. With them the user orders the prize, which only winners can.
    // Without them a page only shows the goods: one piece, free of charge.
    offer: (wanted, buyer) =>
      buyer.entry ? prizes.offer!(wanted, buyer) : wanted.map(() => ({ cents: 0, left: 1 })),
    // The running draw of the goods, or else the latest one.
    pageOf: (goods) =>
      linkToDraw(
        row<{ id: number }>(
          'SELECT id FROM lotteries WHERE goods = ? ORDER BY state = ? DESC, starts DESC',
          goods,
          states.runs,
        )?.id ?? 0,
      ),
  },
});
sell(sign);
drawPosters(sign);

const setting: DrawSetting = {
  title: '我的抽奖',
  // 1: the picture opens the contact to the customer service.
  cs_status: 1,
  cs_prompt_pic: '/images/mall/lottery/service.png',
  contact: { name: `${appName}客服`, qrcode: '/images/mall/service.png' },
  rule: numbered(
    '用积分参与抽奖，每位邻居在一次抽奖里参与一次，得到一个幸运码。',
    '把抽奖分享给邻居。邻居从您的链接进来并参与，您就多一个幸运码；每位邻居在一次抽奖里只算一次，自己打开自己的链接不算。',
    '到了结束时间，系统从全部幸运码里随机抽取，抽完奖品为止。每位邻居最多中奖一次，幸运码越多，机会越大。',
    '中奖后在“我的抽奖”里领取奖品，免费下单，不收运费。',
    '没有中奖时，积分不退回。抽奖提前关闭时，积分自动退回。',
  ),
};
answerAll(drawSetting, () => ({ setting }));

/** How the lottery works, in four steps. */
const steps = [
  { key: '参与抽奖', value: '用积分换码' },
  { key: '邀请好友', value: '多得幸运码' },
  { key: '准时开奖', value: '系统抽取' },
  { key: '免费领取', value: '包邮到家' },
];

/** A participant as other users see them. */
const shownPerson = (person: AccountRow) => {
  // `sharerOf` answers the name and picture of any user, not only of one who shares something.
  const { nickname, avatar } = sharerOf(person);
  return { nickname, userInfo: { avatar } };
};

const countParticipants = (draw: number) =>
  row<{ count: number }>('SELECT count(*) AS count FROM lottery_entries WHERE lottery = ?', draw)!.count;

const priceOf = ({ attr }: Pick<DrawRow, 'attr'>) =>
  centsText(row<{ price: number }>('SELECT price FROM mall_attrs WHERE id = ?', attr)!.price);

/** Seconds until `time`, at least 1: if a draw begins or ends a moment late, its page asks again after a second. */
const secondsTo = (time: number) => Math.max(1, Math.ceil((time - Date.now()) / 1000));

/**
 * Conditions and order in SQL for the tabs of the page with all draws: running, coming and ended. The states from
 * `drawn` on are those of ended draws: `drawn` and `closed`.
 */
const drawTabs: Record<number, string> = {
  1: `state = ${states.runs} ORDER BY ends, id`,
  2: `state = ${states.coming} ORDER BY starts, id`,
  3: `state >= ${states.drawn} ORDER BY ends DESC, id DESC`,
};
/** A page of a tab; `type` is its number. */
const tabQuery = v.object({ type: whole('没有这类抽奖', 1, 3), ...paging });

answerAll(drawIndex, tabQuery, ({ asked: { type, page, size }, user }) => {
  const sql = `SELECT * FROM lotteries WHERE ${drawTabs[type]}`;
  const { list, pagination } = mallPageOfRows<DrawRow>({ page, size }, sql);
  const goodsIds = [...new Set(list.map(({ goods }) => goods))];
  const goods = shownGoods(goodsIds.map(goodsOf), user, sign);
  const byId = new Map(goods.map((one) => [one.id, one]));
  return {
    list: list.map((draw) => ({
      id: draw.id,
      num: countParticipants(draw.id),
      begin_at: timeChange(draw.starts),
      end_at: timeChange(draw.ends),
      goods: {
        ...byId.get(draw.goods)!,
        page_url: linkToDraw(draw.id),
        original_price: priceOf(draw),
        // Running draws show the seconds until their end.
        ...(type === 1 && { end_prepayment_time: secondsTo(draw.ends) }),
      },
    })),
    pagination,
  };
});

/** 0: the draw runs (1 isn't used). 2: lost, or closed early. 3: won, and not ordered yet. 4: won and ordered. */
function statusOf({ won, order_id }: EntryRow, { state }: DrawRow): EntryStatus {
  if (won) return order_id ? 4 : 3;
  return state === states.runs ? 0 : 2;
}

const RECENT_ENTRIES = 20;
answerAll(drawOfGoods, v.object({ lottery_id: id() }), ({ asked: { lottery_id }, user }): DrawTold => {
  const draw = findDraw(lottery_id);
  const { state, starts, ends } = draw;
  const entry = entryIn(draw.id, user?.id);
  const isComing = state === states.coming;
  const page = goodsPageOf(draw.goods, user, { sign });
  return {
    lottery: {
      id: draw.id,
      stock: draw.stock,
      deplete_integral_num: draw.points,
      // 1: the winners are drawn.
      type: state === states.drawn ? 1 : 0,
      // 0: the draw was closed early.
      status: state === states.closed ? 0 : 1,
    },
    // 1: the draw has begun. 2: it hasn't.
    new_status: isComing ? 2 : 1,
    surplus_date_time: secondsTo(isComing ? starts : ends),
    user_log: entry ? { id: entry.id, status: statusOf(entry, draw) } : null,
    goods: {
      ...page,
      goods_marketing: { ...page.goods_marketing, shipping: '奖品包邮' },
      page_url: linkToDraw(draw.id),
      original_price: priceOf(draw),
      num: countParticipants(draw.id),
      attr_list: optionsOf(draw.attr),
    },
    setting,
    rule_list: steps,
    lucky_list: rows<AccountRow & { codes: number }>(
      `SELECT accounts.*, (SELECT count(*) FROM lottery_codes WHERE lottery = ? AND owner = accounts.id) AS codes
       FROM lottery_entries AS entry JOIN accounts ON accounts.id = account
       WHERE lottery = ? ORDER BY entry.id DESC LIMIT ?`,
      draw.id,
      draw.id,
      RECENT_ENTRIES,
    ).map(({ codes: lucky_num, ...person }) => ({ user: shownPerson(person), lucky_num })),
  };
});

answer(joinDraw, v.object({ lottery_id: id() }), ({ asked: { lottery_id }, user, sharer }) => ({
  code: enterWithPoints(lottery_id, user.id, sharer),
}));

function shownEntry(entry: EntryRow): DrawEntry {
  const draw = findDraw(entry.lottery);
  const { id, name, cover } = goodsOf(draw.goods);
  return {
    id: entry.id,
    lottery_id: draw.id,
    status: statusOf(entry, draw),
    end_at: timeChange(draw.ends),
    surplus_date_time: secondsTo(draw.ends),
    goods: {
      id,
      name,
      cover_pic: cover,
      attr_id: draw.attr,
      app_share_title: `用积分抽${name}，快来参加`,
      app_share_pic: cover,
    },
    attr: { attr_list: optionsOf(draw.attr) },
    is_closed: draw.state === states.closed ? 1 : 0,
    deplete_integral_num: entry.paid,
    lucky_code: entry.won ?? '',
    order_id: entry.order_id ?? 0,
  };
}

/** A user's own entry, with a page of all participants of its draw. */
function shownWithParticipants(
  user: AccountRow,
  entry: ReturnType<typeof entryIn>,
  pages: { page: number; size: number },
) {
  if (entry?.account !== user.id) throw new Refusal('您没有参与该抽奖', 404);
  const { list, total, lastPage } = pageOfRows<AccountRow>(
    pages,
    `SELECT accounts.* FROM lottery_entries AS entry JOIN accounts ON accounts.id = account
     WHERE lottery = ? ORDER BY entry.id`,
    entry.lottery,
  );
  return {
    // In spite of its name, `list` is the single entry.
    list: shownEntry(entry),
    num: total,
    user_list: list.map(shownPerson),
    pagination: { page_count: lastPage },
  };
}
const PARTICIPANTS_PER_PAGE = 6;
/** Names an entry by its own `id`, or else by its draw. */
const entryQuery = v.object({
  id: id(),
  lottery_id: id(),
  ...pagesOf(PARTICIPANTS_PER_PAGE),
  page: maybe(paging.page),
});
answer(drawEntry, entryQuery, ({ asked, user }) =>
  shownWithParticipants(user, asked.id ? findEntry(asked.id) : entryIn(asked.lottery_id, user.id), asked),
);
answer(
  participants,
  v.object({ lottery_id: id(), page: paging.page }),
  ({ asked: { lottery_id, page }, user }) =>
    shownWithParticipants(user, entryIn(lottery_id, user.id), { page, size: PARTICIPANTS_PER_PAGE }),
);

/** A lucky code, with the account of the user whom it shows. */
type CodeRow = AccountRow & { code_id: number; code: string };
const shownCode = ({ code_id, code, ...person }: CodeRow): LuckyCode => ({
  id: code_id,
  code,
  user: shownPerson(person),
});

answerAll(
  luckyCodes,
  v.object({ lottery_id: id(), ...paging, page: maybe(paging.page) }),
  ({ asked, user }) => {
    const draw = findDraw(asked.lottery_id).id;
    const account = user?.id ?? 0;
    // The user's codes. Each shows the `friend` whose entry has brought it; for the user's own entry that is the user.
    const ownCodesSql = `SELECT accounts.*, lottery_codes.id AS code_id, code
    FROM lottery_codes JOIN accounts ON accounts.id = friend WHERE lottery = ? AND owner = ?`;
    const { list, total, lastPage } = pageOfRows<CodeRow>(
      asked,
      `${ownCodesSql} AND friend <> owner ORDER BY lottery_codes.id DESC`,
      draw,
      account,
    );
    return {
      // The codes that have won, each with the id of its entry: an entry wins only once.
      award: rows<CodeRow>(
        `SELECT accounts.*, entry.id AS code_id, won AS code FROM lottery_entries AS entry
         JOIN accounts ON accounts.id = account WHERE lottery = ? AND won IS NOT NULL ORDER BY entry.id`,
        draw,
      ).map(shownCode),
      // The code for the user's own entry.
      own: rows<CodeRow>(`${ownCodesSql} AND friend = owner`, draw, account).map(shownCode),
      // The codes for invited friends, and their number.
      num: total,
      parent: list.map(shownCode),
      pagination: { page_count: lastPage },
    };
  },
);

/** SQL conditions for the tabs of a user's entries: running, won and lost; the last also has draws closed early. */
const entryTabs: Record<number, string> = {
  1: `state = ${states.runs}`,
  2: 'won IS NOT NULL',
  3: `state >= ${states.drawn} AND won IS NULL`,
};
answer(myEntries, tabQuery, ({ asked: { type, page, size }, user }) => {
  const { list, pagination } = mallPageOfRows<EntryRow>(
    { page, size },
    `SELECT entry.*, attr FROM lottery_entries AS entry JOIN lotteries ON lotteries.id = lottery
     WHERE account = ? AND ${entryTabs[type]} ORDER BY ends DESC, entry.id DESC`,
    user.id,
  );
  return { list: list.map(shownEntry), pagination };
});

/**
 * Lets a developer act as the mall's operator. `curl -d seconds=60 -d goods=彩虹风筝 …/local/lottery` opens a draw for 60
 * seconds and answers its id; with `-d in=30` it begins in 30 seconds. `-d id=12 -d seconds=60` lets draw 12 end in 60
 * seconds, `-d id=12` alone closes it.
 */
const operatorRequest = v.object({
  id: id(),
  goods: text(),
  seconds: whole('秒数', 0, 1e7),
  in: whole('秒数', 0, 1e7),
  stock: whole('数量', 0, 100),
  points: whole('积分', 0, 10_000),
});
local('/local/lottery', operatorRequest, ({ id, goods, seconds, in: delay, stock, points }) => {
  if (id) return void (seconds ? endDrawIn(id, seconds * 1000) : closeDraw(id));
  const attr = row<{ id: number }>(
    `SELECT mall_attrs.id FROM mall_attrs JOIN mall_goods ON mall_goods.id = goods
     WHERE instr(name, ?) = 1 AND mall_goods.gone = 0 AND mall_attrs.gone IS NULL AND stock > 0
     ORDER BY mall_attrs.id`,
    goods || '彩虹风筝',
  );
  if (!attr) throw new Refusal('没有这件商品');
  const starts = Date.now() + delay * 1000;
  const ends = starts + (seconds || 60) * 1000;
  // The draws of the demo data belong to series that always go on; this one stands alone.
  const inNoSeries = { days: 0, place: 0 };
  return { id: createDraw({ starts, ends, ...inNoSeries, attr: attr.id, stock: stock || 1, points }) };
});
