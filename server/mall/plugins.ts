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

/** The fields of a goods page in which several plugins can put something. */
type SharedGoodsFields = Required<Pick<GoodsDetail, 'plugin_extra' | 'goods_activity'>>;

/** The content of a sale's part on a page that the mall's operator puts together. */
export interface SaleModuleContent {
  goods: GoodsWithStock[];
  /** When the sale of these goods ends. */
  end: Date;
  /** The sale's own fields of the goods in this part. */
  goodsFields?: (goods: GoodsWithStock) => Partial<MallGoods>;
  /** The times that the part's headline shows. */
  times: Pick<SaleModule, 'activity' | 'next_activity' | 'open_date' | 'open_time' | 'date_time'>;
}

/** A user's reduced price for ordinary goods, and its name. */
interface OwnPrice {
  name: string;
  /** What the user pays for goods at the usual price `cents`. */
  pays(cents: number): number;
}

/**
 * The titles of the groups in the user center's menu, in their order. `own` has no title: its entries come first, right
 * under the title of the whole menu.
 */
const groups = {
  own: undefined,
  sales: '我的活动',
  shops: '店铺与扫码',
  earning: '赚钱',
  work: '工作',
  help: '帮助',
};

/** An entry as a plugin adds it; `MenuEntry` is what the app gets. */
interface MenuItem extends Entry {
  group: keyof typeof groups;
}

/**
 * What a sale, or another feature such as the paid member card, adds to the rest of the mall. Each is a file in
 * `plugins/`, which answers its own calls and registers its additions here by `join`.
 */
export interface Plugin {
  /** The plugin's fields on the page of some goods, such as a coming sale. */
  goodsPage?(goods: GoodsWithStock): Partial<GoodsDetail>;
  /**
   * The plugin's fields on goods in lists. Looks up the user once for a whole list, and answers the function that makes
   * the fields of each of its goods.
   */
  marks?(user?: AccountRow): (goods: GoodsRow) => Partial<MallGoods>;
  /** The plugin's fields in the user's record. */
  userFields?(user: AccountRow): Partial<MallUser>;
  /** The plugin's entries in the user center's menu, for a user or a visitor. */
  menu?(user?: AccountRow): MenuItem[];
  /** The plugin's entry at the top of the page "今日特惠", where each kind of sale has one. */
  deals?: Entry;
  /** The plugin's settings in the mall's configuration. */
  config?: Partial<MallConfig['plugin']>;
  /** The rules of the sale, if the plugin is one. */
  sale?: Sale;
  /**
   * The number of pieces of some goods that a user got without an order of the mall, as from the older points shop.
   * They count towards the most pieces that a user can buy.
   */
  piecesHad?(account: number, goods: number): number;
  /** The user's reduced price for some goods. */
  ownPrice?(user: AccountRow, goods: GoodsRow): OwnPrice | undefined;
  /** The reason why the user pays no freight for some goods of one order: "会员卡免运费"; undefined if freight is due. */
  freeDelivery?(user: AccountRow, goods: GoodsRow[]): string | undefined;
  /**
   * The mall's promotion for large orders: of the `steps` that the price of the goods reaches, the largest discount
   * applies. `appliesTo` tells whether some goods take part.
   */
  reduction?: { steps: Reduction['steps']; appliesTo(goods: GoodsRow): boolean };
  /** The content of the sale's part on a page that the operator puts together, with at most `most` goods. */
  module?(most: number): SaleModuleContent;
  /**
   * A list of the plugin's goods alone: the name by which pages ask for it, the condition in SQL for its goods, and how
   * they are shown if not as usual.
   */
  list?: {
    name: string;
    where(): string;
    shown?(found: GoodsWithStock[], user?: AccountRow): MallGoods[];
    /** These goods aren't on the mall's shelf: no other list shows them. */
    isApart?: true;
  };
  /** Is called when a shop has deleted some goods (`gone` is 1), or only some of their kinds. */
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
 * The fields that plugins add to the page of some goods. On an ordinary page (`sign` is empty) all plugins add theirs,
 * if the goods can be bought. On the page of a sale only plugins that aren't sales do: the prices of other sales don't
 * apply there.
 */
export function goodsPageFields(goods: GoodsWithStock, sign: string): SharedGoodsFields {
  const applying = plugins.filter(({ sale }) => (sign ? !sale : goods.onShelf));
  const fields = applying.map((plugin) => plugin.goodsPage?.(goods));
  return {
    ...mergeAll(fields),
    plugin_extra: mergeAll(fields.map((one) => one?.plugin_extra)),
    // The mall's promotion for large orders.
    goods_activity: saleOf(sign).allowedDiscounts.reduction
      ? mergeAll(fields.map((one) => one?.goods_activity))
      : {},
  };
}

/** Answers a function for the fields that all plugins add to goods in a list, as this user sees them. */
export function marksFor(user?: AccountRow) {
  const fieldsOf = plugins.map((plugin) => plugin.marks?.(user));
  return (goods: GoodsRow) => mergeAll(fieldsOf.map((fields) => fields?.(goods)));
}

export const userInfoFromPlugins = (user: AccountRow) =>
  mergeAll(plugins.map((plugin) => plugin.userFields?.(user)));

const byPlace = (one: Entry, other: Entry) => one.place - other.place;

/** The user center's menu, sorted by groups. */
export function menuFor(user?: AccountRow) {
  const entries = plugins.flatMap((plugin) => plugin.menu?.(user) ?? []).sort(byPlace);
  return Object.entries(groups).flatMap(([key, group]) =>
    entries
      .filter((entry) => entry.group === key)
      .map((entry): MenuEntry => ({ ...linkOf('/images/mall/menu/', entry), group })),
  );
}

/** The entries at the top of "今日特惠". */
export const dealEntries = () =>
  plugins
    .flatMap(({ deals }) => deals ?? [])
    .sort(byPlace)
    .map((entry) => linkOf('/images/mall/home/to-', entry));

export const pluginConfig = () => mergeAll(plugins.map(({ config }) => config));

/** The user's reduced price for some goods, from the first plugin that has one. */
export function ownPriceOf(user: AccountRow, goods: GoodsRow) {
  for (const plugin of plugins) {
    const own = plugin.ownPrice?.(user, goods);
    if (own) return own;
  }
}

/** The number of pieces of some goods that a user got without an order of the mall. */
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
    const takesPart = goods.map((one) => reduction?.appliesTo(one) ?? false);
    if (reduction && takesPart.includes(true))
      return { steps: reduction.steps, appliesTo: (line) => takesPart[line]! };
  }
}

/** The content of a sale's part on an operator's page; undefined if the sale has none. */
export const moduleOf = (sign: string, most: number) =>
  plugins.find(({ sale }) => sale?.sign === sign)?.module?.(most);

const listOf = (name: string) => plugins.find(({ list }) => list?.name === name)?.list;

/** The condition in SQL for the goods of a list; an unknown list has none. */
export const listCondition = (name: string) => listOf(name)?.where() ?? 'FALSE';
/** How a list shows its goods; undefined if it shows them as usual. */
export const listRenderer = (name: string) => listOf(name)?.shown;
/** Whether the goods of a list aren't on the mall's shelf. */
export const isApart = (name: string) => Boolean(listOf(name)?.isApart);
export const runningSalesOf = (goods: number) => plugins.flatMap((plugin) => plugin.runs?.(goods) ?? []);
export const reportDeletedGoods = (goods: GoodsRow) => plugins.forEach((plugin) => plugin.deleted?.(goods));

/**
 * The condition in SQL for goods that an office sees on its shelf: not those that exist only so that something else can
 * be ordered (`orderOnlyTable`).
 */
export const ordinaryGoodsCondition = () =>
  [
    'TRUE',
    ...plugins.flatMap(({ orderOnlyTable }) =>
      orderOnlyTable ? `id NOT IN (SELECT goods FROM ${orderOnlyTable})` : [],
    ),
  ].join(' AND ');
