import type { Counted, GoodsRow } from './goods/goods';
import { addSale, saleOf, type Sale } from './sale';
import type { AccountRow } from '../base/accountRecords';
import type { MallUser } from '@/resources/account/mallUser';
import type { MallConfig } from '@/resources/mall/pages/config';
import { linkOf, type Entry } from '@/resources/mall/pages/usualCenter';
import type { MenuEntry } from '@/resources/mall/pages/userCenter';
import type { GoodsDetail, MallGoods } from '@/resources/mall/goods/goods';
import type { Reduction } from '@/resources/mall/orders/pricing';
import type { SaleModule } from '@/resources/mall/pages/template';

type Said = Required<Pick<GoodsDetail, 'plugin_extra' | 'goods_activity'>>;

/** What a sale shows on the pages that the mall's operator puts together. */
export interface Shown {
  goods: Counted[];
  /** Until when they are in it. */
  end: Date;
  says?: (goods: Counted) => Partial<MallGoods>;
  /** What its strip tells of the time. */
  times: Pick<SaleModule, 'activity' | 'next_activity' | 'open_date' | 'open_time' | 'date_time'>;
}

/** What somebody pays less for ordinary goods, and how that is called. */
interface OwnPrice {
  name: string;
  pays(cents: number): number;
}

/** The groups of the user center's menu, in their order. What one has stands right under the menu's own title. */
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
 * What pages and people hear of a sale, or of what else somebody can have in the mall. Each is a file in `plugins/`, which
 * answers its own calls, and joins in here with what the rest of the mall asks of all of them.
 */
export interface Plugin {
  /** What the page of some goods says of the sale. */
  goodsPage?(goods: Counted): Partial<GoodsDetail>;
  /** What stands on goods wherever this person sees them; the person is looked up once for a whole list. */
  marks?(user?: AccountRow): (goods: GoodsRow) => Partial<MallGoods>;
  /** What the mall knows of a person. */
  person?(user: AccountRow): Partial<MallUser>;
  /** What the menu of the user center has of it for this person, or for visitors. Each entry comes with its page. */
  menu?(user?: AccountRow): MenuItem[];
  /** Its entry on top of "今日特惠", where each kind of sale has one. */
  deals?: Entry;
  /** What the operator has set up of it, by its name. */
  config?: Partial<MallConfig['plugin']>;
  /** How it sells. */
  sale?: Sale;
  /** How many pieces of some goods somebody has had without an order of the mall: they count for the goods' own limit. */
  had?(account: number, goods: number): number;
  /** What this person pays less for some goods. */
  ownPrice?(user: AccountRow, goods: GoodsRow): OwnPrice | undefined;
  /** Why some goods of one order are brought to this person for nothing: "会员卡免运费"; nothing where they aren't. */
  freeDelivery?(user: AccountRow, goods: GoodsRow[]): string | undefined;
  /** What comes off for whoever buys enough of some goods, in cents. */
  reduction?: { steps: Reduction['steps']; holds(goods: GoodsRow): boolean };
  /** Its part of a page, with so many goods at most. */
  module?(most: number): Shown;
  /** The name by which lists ask for its goods alone, the condition that these meet, and how a sale shows them. */
  list?: {
    name: string;
    where(): string;
    shown?(found: Counted[], user?: AccountRow): MallGoods[];
    /** They aren't on the mall's shelf: no other list has them. */
    isApart?: true;
  };
  /** A shop has deleted some goods, or kinds of them; none of that comes back. */
  deleted?(goods: GoodsRow): void;
  /** What runs now, in words, and the kinds of some goods that it needs: it ends once all of these are deleted. */
  runs?(goods: number): { words: string; kinds: number[] } | undefined;
  /** The table that names the `goods` which stand among all others just to be ordered: cards, forms. */
  beside?: string;
}

const plugins: Plugin[] = [];
export function join(plugin: Plugin) {
  plugins.push(plugin);
  if (plugin.sale) addSale(plugin.sale);
}

const merge = <T extends object>(all: (T | undefined)[]) => Object.assign({}, ...all) as T;

/**
 * What is said of some goods on their page: nothing of any sale where nobody can buy them. In a sale they have its price:
 * there no other one promises its own.
 */
export function saidOf(goods: Counted, sign: string): Said {
  const others = plugins.filter(({ sale }) => (sign ? !sale : goods.onShelf));
  const said = others.map((plugin) => plugin.goodsPage?.(goods));
  return {
    ...merge(said),
    plugin_extra: merge(said.map((one) => one?.plugin_extra)),
    goods_activity: saleOf(sign).counts.reduction ? merge(said.map((one) => one?.goods_activity)) : {},
  };
}

export function marksFor(user?: AccountRow) {
  const marks = plugins.map((plugin) => plugin.marks?.(user));
  return (goods: GoodsRow) => merge(marks.map((one) => one?.(goods)));
}

export const knownOf = (user: AccountRow) => merge(plugins.map((plugin) => plugin.person?.(user)));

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

export const pluginConfig = () => merge(plugins.map(({ config }) => config));

export function ownPriceOf(user: AccountRow, goods: GoodsRow) {
  for (const plugin of plugins) {
    const own = plugin.ownPrice?.(user, goods);
    if (own) return own;
  }
}

export const hadElsewhere = (account: number, goods: number) =>
  plugins.reduce((sum, { had }) => sum + (had?.(account, goods) ?? 0), 0);

export function freeFor(user: AccountRow, goods: GoodsRow[]) {
  for (const plugin of plugins) {
    const why = plugin.freeDelivery?.(user, goods);
    if (why) return why;
  }
}

/** The mall's promotion, for these goods in one order. */
export function reductionOn(goods: GoodsRow[]): Reduction | undefined {
  for (const { reduction } of plugins) {
    const held = goods.map((one) => reduction?.holds(one) ?? false);
    if (reduction && held.includes(true)) return { steps: reduction.steps, holds: (line) => held[line]! };
  }
}

export const moduleOf = (sign: string, most: number) =>
  plugins.find(({ sale }) => sale?.sign === sign)?.module?.(most);

const listOf = (name: string) => plugins.find(({ list }) => list?.name === name)?.list;

/** The condition for the goods of a sale; nothing meets that of a sale which isn't there. */
export const goodsIn = (name: string) => listOf(name)?.where() ?? 'FALSE';
/** How its lists show them, where they aren't ordinary ones. */
export const shownIn = (name: string) => listOf(name)?.shown;
export const isApart = (name: string) => Boolean(listOf(name)?.isApart);
export const runningWith = (goods: number) => plugins.flatMap((plugin) => plugin.runs?.(goods) ?? []);
export const tellDeleted = (goods: GoodsRow) => plugins.forEach((plugin) => plugin.deleted?.(goods));

/** The condition for goods that an office puts on its shelf. */
export const forShelves = () =>
  [
    'TRUE',
    ...plugins.flatMap(({ beside }) => (beside ? `id NOT IN (SELECT goods FROM ${beside})` : [])),
  ].join(' AND ');
