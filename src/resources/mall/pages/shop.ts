import { mall } from '../../base/call';
import { dateText, dayName, timeChange, timeOf } from '../../base/format';
import { DAY } from '../../base/time';
import { readValue } from '../../base/readValue';
import type { MallGoods } from '../goods/goods';
import { idFrom } from '../../base/id';

/** Whether the mall or a merchant's shop is open. */
export interface ShopStatus {
  /** 0 for the mall itself. */
  mch_id: number;
  name: string;
  /** 1: open, 2: closed. */
  is_open: number;
  /** The time of the next opening, in words. */
  auto_open_text: string;
}

/** The opening hours of a shop. */
export interface Opening {
  /** Up to three periods per day, such as ["08:00:00", "20:30:00"]; if there are none, it is open all day. */
  hours: [from: string, until: string][];
  /** The day on which it reopens after a holiday; empty if there is none. */
  closed_until: string;
}

/** The opening hours as a text: "08:00-12:30，14:00-20:00" */
export const hoursText = (hours: Opening['hours']) =>
  hours.map((range) => range.map((time) => time.replace(/:00$/, '')).join('-')).join('，') || '全天';

/** The name of a coming day: "下周一" if it is in the next week (Monday to Sunday), else its date, "12月25日". */
function comingDay(day: string, now: Date) {
  const [today, date] = [dateText(now), new Date(timeOf(day))];
  const daysAhead = Math.round((date.getTime() - timeOf(today)) / DAY);
  const daysUntilMonday = 8 - (now.getDay() || 7);
  const isNextWeek = daysAhead >= daysUntilMonday && daysAhead < daysUntilMonday + 7;
  return isNextWeek ? `下周${'日一二三四五六'[date.getDay()]}` : dayName(day, today);
}

/** Whether a shop is open at `now`, and when it opens again. */
export function openingAt(
  now: Date,
  { hours, closed_until }: Opening,
): Pick<ShopStatus, 'is_open' | 'auto_open_text'> {
  const [today, clock] = timeChange(now).split(' ') as [string, string];
  if (today < closed_until)
    return { is_open: 2, auto_open_text: `店主休假，${comingDay(closed_until, now)}恢复营业` };
  if (!hours.length || hours.some(([from, until]) => from <= clock && clock < until))
    return { is_open: 1, auto_open_text: '' };
  const openingTimes = hours.map(([from]) => from).sort();
  const nextToday = openingTimes.find((from) => from > clock);
  return {
    is_open: 2,
    auto_open_text: `${nextToday ? '今天' : '明天'}${(nextToday ?? openingTimes[0]!).slice(0, 5)}开始营业`,
  };
}

/** The shops whose state is asked for; without any field it is the mall. */
export interface ShopQuery {
  /** One merchant's shop. */
  mch_id?: number | string;
  /** Several shops: their ids as a JSON text; 0 is the mall. */
  mch_list?: string;
}

/** The ids of the merchants that are asked for; undefined for the mall alone. */
export const askedShopIds = ({ mch_id, mch_list }: ShopQuery): number[] | undefined => {
  if (Number(mch_id) > 0) return [idFrom(mch_id)];
  return readValue<(number | string)[]>(mch_list)?.map(idFrom);
};

/**
 * Sums up the answer of `mallStatus`. For one shop, `status` is the shop's. For several shops it is "closed" as soon as
 * one of them is closed, and `closed` has the names of the closed shops.
 */
export function summarizeStatus(records: ShopStatus[], asked: ShopQuery) {
  const ids = askedShopIds(asked);
  const isMallAsked = !ids || ids.includes(0);
  // The first record is always the mall's, even if only merchants were asked for.
  const shops = isMallAsked ? records : records.slice(1);
  // For a single merchant the answer has that merchant's state. For several shops it starts from the first one's.
  // If a server repeats a merchant, the last record counts.
  const merchant =
    Number(asked.mch_id) > 0 && shops.findLast((shop) => idFrom(shop.mch_id) === idFrom(asked.mch_id));
  const mainShop = merchant || shops[0];
  if (!mainShop) return;
  const status = { ...mainShop };
  const closed = asked.mch_list ? shops.filter((shop) => shop.is_open === 2) : [];
  for (const { auto_open_text } of closed) {
    status.is_open = 2;
    // Keeps the first opening time that is known.
    status.auto_open_text ||= auto_open_text;
  }
  return { status, closed: closed.map((shop) => shop.name).join('、') };
}

/** The state of the mall, followed by those of the merchants in `mch_id_list`. */
export const mallStatus = mall<{ mch_id_list?: number[] }, ShopStatus[]>('index.status', { method: 'GET' });

/** A merchant's shop in a list, with some of its goods. */
export interface ShopRecord
  extends Pick<ShopStatus, 'mch_id' | 'name'>, Partial<Pick<ShopStatus, 'is_open'>> {
  page_url?: string;
  /** Some servers send the goods' names and pictures in `goodsWarehouse`. */
  goods: (MallGoods & { goodsWarehouse?: Pick<MallGoods, 'name' | 'cover_pic' | 'video_url'> })[];
}

/** The goods of a shop in the format of goods cards. Goods without a `page_url` open in the shop. */
export const goodsIn = ({ mch_id, goods }: ShopRecord): MallGoods[] =>
  goods.map(({ goodsWarehouse, ...one }) => ({
    page_url: 'plugins/mch/goods/goods',
    mch_id,
    ...goodsWarehouse,
    ...one,
  }));

/** The merchants' shops that a part of an operator's page lists; `index` is the part's position on the page. */
export const moduleShops = mall<
  {
    /** "mall": the mall's home, whose `page_id` is 0; "diy": any other page of the operator. */
    type: 'mall' | 'diy';
    /** The kind of the part: a list of merchants' shops. */
    key: 'mch';
    page_id: number;
    index: number;
    longitude: number;
    latitude: number;
  },
  ShopRecord[]
>('index.extra', { method: 'GET' });
