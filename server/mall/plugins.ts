import type { GoodsWithStock, GoodsRow } from './goods/goods';
import { addSale, saleOf, type Sale } from './sale';
import type { AccountRow } from '../base/accountRecords';
import type { MallUser } from '@/resources/account/mallUser';
import type { MallConfig } from '@/resources/mall/pages/config';
import { linkOf, type Entry } from '@/resources/mall/pages/usualCenter';
import type { MenuEntry } from '@/resources/mall/pages/userCenter';
import type { GoodsDetail, MallGoods } from '@/resources/mall/goods/goods';
import type { Reduction } from '@/resources/mall/orders/pricing';
import type { SaleModule } from '@/resources/mall/pages/template';

type GoodsNotes = Required<Pick<GoodsDetail, 'plugin_extra' | 'goods_activity'>>;

/** The content of a sale's part on a page that the mall's operator puts together. */
export interface SaleModuleContent {
  goods: GoodsWithStock[];
  /** When the sale of these goods ends. */
  end: Date;
  /** Further fields of each of the goods. */
  goodsFields?: (goods: GoodsWithStock) => Partial<MallGoods>;
  /** The times that the part's headline shows. */
  times: Pick<SaleModule, 'activity' | 'next_activity' | 'open_date' | 'open_time' | 'date_time'>;
}

/** A user's reduced price for ordinary goods, and its name. */
interface OwnPrice {
  name: string;
  pays(cents: number): number;
}

/**
 * The groups of the user center's menu, in their order. `own` has no title: its entries stand right under the menu's.
 */
const groups = {
  own: undefined,
  sales: '我的活动',
  shops: '店铺与扫码',
  earning: '赚钱',
  work: '工作',
  help: '帮助',
};

interface MenuItem extends Entry {
  group: keyof typeof groups;
}

/**
 * What a sale, or another feature such as the paid member card, adds to the rest of the mall. Each is a file in
 * `plugins/`, which answers its own calls and registers its additions here by `join`.
 */
export interface Plugin {
  /** Its fields on the page of some goods, such as a coming sale. */
  goodsPage?(goods: GoodsWithStock): Partial<GoodsDetail>;
  /** Answers a function for its fields of each of the goods in a list: so the user is looked up once for all. */
  marks?(user?: AccountRow): (goods: GoodsRow) => Partial<MallGoods>;
  /** Its fields of the user's record. */
  userFields?(user: AccountRow): Partial<MallUser>;
  /** Its entries in the user center's menu, for a user or a visitor. */
  menu?(user?: AccountRow): MenuItem[];
  /** Its entry on top of "今日特惠", where each kind of sale has one. */
  deals?: Entry;
  /** Its settings in the mall's configuration. */
  config?: Partial<MallConfig['plugin']>;
  /** The rules by which it sells. */
  sale?: Sale;
  /**
   * How many pieces of some goods a user got without an order of the mall: in the older points shop, which sells some
   * of them, too. They count towards the number that a user can buy.
   */
  piecesHad?(account: number, goods: number): number;
  /** The user's reduced price for some goods. */
  ownPrice?(user: AccountRow, goods: GoodsRow): OwnPrice | undefined;
  /** The reason why the user pays no freight for some goods of one order: "会员卡免运费"; undefined if freight is due. */
  freeDelivery?(user: AccountRow, goods: GoodsRow[]): string | undefined;
  /** The promotion that reduces the price of some goods by the amount bought, in cents. */
  reduction?: { steps: Reduction['steps']; holds(goods: GoodsRow): boolean };
  /** The content of its part on an operator's page, with at most `most` goods. */
  module?(most: number): SaleModuleContent;
  /**
   * A list of its goods alone: the name by which pages ask for it, the condition in SQL, and how the goods are shown.
   */
  list?: {
    name: string;
    where(): string;
    shown?(found: GoodsWithStock[], user?: AccountRow): MallGoods[];
    /** These goods aren't on the mall's shelf: no other list shows them. */
    isApart?: true;
  };
  /** Is called when a shop has deleted some goods, or kinds of them, for good. */
  deleted?(goods: GoodsRow): void;
  /**
   * The running sale of some goods, if any: its description for the shop's office, and the ids of the kinds that it
   * needs. It ends once all these kinds are deleted.
   */
  runs?(goods: number): { words: string; kinds: number[] } | undefined;
  /**
   * Some things that can be ordered, such as member cards, need goods that no list or office shows. This is the table
   * that has their ids in its column `goods`.
   */
  orderOnlyTable?: string;
}

const plugins: Plugin[] = [];
export function join(plugin: Plugin) {
  plugins.push(plugin);
  if (plugin.sale) addSale(plugin.sale);
}

const mergeAll = <T extends object>(all: (T | undefined)[]) => Object.assign({}, ...all) as T;

/**
 * The fields that sales add to the page of some goods; none if the goods can't be bought. On the page of one sale
 * (`sign`) other sales add nothing, as their prices don't apply there.
 */
export function saleNotesOf(goods: GoodsWithStock, sign: string): GoodsNotes {
  const applying = plugins.filter(({ sale }) => (sign ? !sale : goods.onShelf));
  const notes = applying.map((plugin) => plugin.goodsPage?.(goods));
  return {
    ...mergeAll(notes),
    plugin_extra: mergeAll(notes.map((one) => one?.plugin_extra)),
    goods_activity: saleOf(sign).counts.reduction ? mergeAll(notes.map((one) => one?.goods_activity)) : {},
  };
}

/** The fields of all plugins on goods in a list that this user sees. */
export function marksFor(user?: AccountRow) {
  const fieldsOf = plugins.map((plugin) => plugin.marks?.(user));
  return (goods: GoodsRow) => mergeAll(fieldsOf.map((fields) => fields?.(goods)));
}

export const userInfoFromPlugins = (user: AccountRow) =>
  mergeAll(plugins.map((plugin) => plugin.userFields?.(user)));

const byPlace = (one: Entry, other: Entry) => one.place - other.place;

export function menuFor(user?: AccountRow) {
  const entries = plugins.flatMap((plugin) => plugin.menu?.(user) ?? []).sort(byPlace);
  return Object.entries(groups).flatMap(([key, group]) =>
    entries
      .filter((entry) => entry.group === key)
      .map((entry): MenuEntry => ({ ...linkOf('/images/mall/menu/', entry), group })),
  );
}

export const dealEntries = () =>
  plugins
    .flatMap(({ deals }) => deals ?? [])
    .sort(byPlace)
    .map((entry) => linkOf('/images/mall/home/to-', entry));

export const pluginConfig = () => mergeAll(plugins.map(({ config }) => config));

export function ownPriceOf(user: AccountRow, goods: GoodsRow) {
  for (const plugin of plugins) {
    const own = plugin.ownPrice?.(user, goods);
    if (own) return own;
  }
}

export const piecesHadElsewhere = (account: number, goods: number) =>
  plugins.reduce((sum, { piecesHad: had }) => sum + (had?.(account, goods) ?? 0), 0);

export function freeDeliveryReason(user: AccountRow, goods: GoodsRow[]) {
  for (const plugin of plugins) {
    const why = plugin.freeDelivery?.(user, goods);
    if (why) return why;
  }
}

/** The mall's promotion for the lines of an order; `goods` are those of each line. */
export function reductionOn(goods: GoodsRow[]): Reduction | undefined {
  for (const { reduction } of plugins) {
    const appliesTo = goods.map((one) => reduction?.holds(one) ?? false);
    if (reduction && appliesTo.includes(true))
      return { steps: reduction.steps, holds: (line) => appliesTo[line]! };
  }
}

export const moduleOf = (sign: string, most: number) =>
  plugins.find(({ sale }) => sale?.sign === sign)?.module?.(most);

const listOf = (name: string) => plugins.find(({ list }) => list?.name === name)?.list;

/** The condition in SQL for the goods of a list; an unknown list has none. */
export const listCondition = (name: string) => listOf(name)?.where() ?? 'FALSE';
/** How a list shows its goods; undefined if it shows them as usual. */
export const listRenderer = (name: string) => listOf(name)?.shown;
export const isApart = (name: string) => Boolean(listOf(name)?.isApart);
export const runningSalesOf = (goods: number) => plugins.flatMap((plugin) => plugin.runs?.(goods) ?? []);
export const reportDeletedGoods = (goods: GoodsRow) => plugins.forEach((plugin) => plugin.deleted?.(goods));

/**
 * The condition in SQL for goods that an office sees on its shelf: not those that exist only to be ordered (`beside`).
 */
export const ordinaryGoodsCondition = () =>
  [
    'TRUE',
    ...plugins.flatMap(({ orderOnlyTable: beside }) =>
      beside ? `id NOT IN (SELECT goods FROM ${beside})` : [],
    ),
  ].join(' AND ');
