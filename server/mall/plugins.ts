import type { Counted, GoodsRow } from './goods/goods';
import type { Line } from './orders/checkoutLines';
import type { AccountRow } from '../base/accounts';
import type { MallUser } from '@/resources/account/mallUser';
import type { MallConfig } from '@/resources/mall/config';
import type { MenuEntry } from '@/resources/mall/userCenter';
import type { GoodsDetail, MallGoods } from '@/resources/mall/goods';
import type { PreviewLine, SendType } from '@/resources/mall/checkout';
import type { Reduction } from '@/resources/mall/pricing';
import type { SaleModule } from '@/resources/mall/template';

type Said = Pick<GoodsDetail, 'plugin_extra' | 'goods_activity'>;

/** What a sale shows on the pages that the mall's operator puts together. */
export interface Shown {
  goods: Counted[];
  /** Until when they are in it. */
  end: Date;
  says?: (goods: Counted) => Partial<MallGoods>;
  /** What its strip tells of the time. */
  times: Pick<SaleModule, 'activity' | 'next_activity' | 'open_date' | 'open_time' | 'date_time'>;
}

/** Some lines of one shop's order that are sold in one sale. */
export interface Sold {
  user: AccountRow;
  lines: Line[];
  /** What the sale has put into the order besides, as it came. */
  entry: Record<string, unknown>;
}

/** What a sale answers when it is ordered in; what it leaves out is as for ordinary goods. */
export interface Ordering {
  /** Why this person can't buy these now, in words. */
  whyNot?(sold: Sold): string | undefined;
  /** What each line costs, all its pieces together: cents, and points of the mall beside them; and what was chosen. */
  costs?(sold: Sold): { cents: number; integral?: number; options?: PreviewLine['attr_list'] }[];
  /** The ways in which they can be had, and the freight in cents. */
  delivery?(sold: Sold): { ways?: SendType[]; freight?: number };
  /** What submitting takes in place of the stock, and what closing the order gives back. */
  take?(sold: Sold, order: number): void;
  giveBack?(order: number): void;
  /** What follows from being paid. With `false` the order takes effect later. */
  paid?(order: number): boolean | void;
  /** What the order keeps of the sale. */
  keeps?(sold: Sold): Record<string, unknown>;
  /** Takes the place of the order list after paying. */
  page?: string;
  /** The same, but only for who has paid, by the payment. */
  resultPage?(payment: number): string;
}

interface OwnPrice {
  name: string;
  cents: number;
}

/** An entry of the user center's menu: a picture of `/images/mall/menu`, and the page that it opens. */
interface Entry {
  name: string;
  picture: string;
  page: string;
  /** Smaller ones stand first. */
  place: number;
}

/**
 * What only a sale knows. Each sale is a file in `plugins/`, which answers its own calls, and joins in here with what
 * the rest of the mall asks of all of them.
 */
export interface Plugin {
  /** What the page of some goods says of the sale. */
  goodsPage?(goods: GoodsRow): Partial<Said>;
  /** What stands on goods wherever this person sees them; the person is looked up once for a whole list. */
  marks?(user?: AccountRow): (goods: GoodsRow) => Partial<MallGoods>;
  /** What the mall knows of a person. */
  person?(user: AccountRow): Partial<MallUser>;
  /** What the menu of the user center has of it for this person, or for visitors. Each entry comes with its page. */
  menu?(user?: AccountRow): Entry[];
  /** What the operator has set up of it, by its name. */
  config?: Partial<MallConfig['plugin']>;
  /** The name that a sale has on goods, cart lines and orders. */
  sign?: string;
  /** What a piece of some goods costs in it now that otherwise costs so many cents; nothing where they aren't in it. */
  price?(goods: GoodsRow, cents: number): number | undefined;
  /** What this person pays for a piece of ordinary goods that otherwise costs so many cents, and the name of that. */
  ownPrice?(user: AccountRow, goods: GoodsRow, cents: number): OwnPrice | undefined;
  ordering?: Ordering;
  /** What comes off for whoever buys enough of some goods, in cents. */
  reduction?: { steps: Reduction['steps']; holds(goods: GoodsRow): boolean };
  /** Its part of a page, with so many goods at most. */
  module?(most: number): Shown;
  /** The name by which lists ask for its goods alone, and the condition that these meet. */
  list?: { name: string; where(): string };
}

const plugins: Plugin[] = [];
export const join = (plugin: Plugin) => void plugins.push(plugin);

const merge = <T extends object>(all: (T | undefined)[]) => Object.assign({}, ...all) as T;

/** All that the sales say of some goods. */
export function saidOf(goods: GoodsRow): Said {
  const said = plugins.map((plugin) => plugin.goodsPage?.(goods));
  return {
    plugin_extra: merge(said.map((one) => one?.plugin_extra)),
    goods_activity: merge(said.map((one) => one?.goods_activity)),
  };
}

export function marksFor(user?: AccountRow) {
  const marks = plugins.map((plugin) => plugin.marks?.(user));
  return (goods: GoodsRow) => merge(marks.map((one) => one?.(goods)));
}

export const knownOf = (user: AccountRow) => merge(plugins.map((plugin) => plugin.person?.(user)));

export const menuFor = (user?: AccountRow) =>
  plugins
    .flatMap((plugin) => plugin.menu?.(user) ?? [])
    .sort((one, other) => one.place - other.place)
    .map(({ name, picture, page }): MenuEntry => ({
      ...{ name, icon_url: `/images/mall/menu/${picture}.png`, link_url: page, open_type: 'navigate' },
    }));

export const pluginConfig = () => merge(plugins.map(({ config }) => config));

const saleOf = (sign: string) => plugins.find((plugin) => plugin.sign === sign);

export const priceIn = (sign: string, goods: GoodsRow, cents: number) => saleOf(sign)?.price?.(goods, cents);

export function ownPriceOf(user: AccountRow, goods: GoodsRow, cents: number) {
  for (const plugin of plugins) {
    const own = plugin.ownPrice?.(user, goods, cents);
    if (own) return own;
  }
}

/** What a sale answers when it is ordered in; ordinary goods have none. */
export const orderingOf = (sign: string): Ordering => saleOf(sign)?.ordering ?? {};

/** The mall's promotion, for these goods in one order. */
export function reductionOn(goods: GoodsRow[]): Reduction | undefined {
  for (const { reduction } of plugins) {
    const held = goods.map((one) => reduction?.holds(one) ?? false);
    if (reduction && held.includes(true)) return { steps: reduction.steps, holds: (line) => held[line]! };
  }
}

export const moduleOf = (sign: string, most: number) => saleOf(sign)?.module?.(most);

/** The condition for the goods of a sale; nothing meets that of a sale which isn't there. */
export const goodsIn = (name: string) =>
  plugins.find(({ list }) => list?.name === name)?.list!.where() ?? 'FALSE';
