import * as v from 'valibot';
import { themeNow } from './config';
import { generalCoupons } from '../people/coupon';
import { definitionOf, pageOf } from './form';
import { findGoods, shownGoods } from '../goods/goods';
import { categoryNamed, inCategoriesSql } from '../goods/shelves';
import { dealEntries, moduleOf } from '../plugins';
import { templates, type Template, type WantedContent } from '../seeds/mallPages';
import { IN_STOCK_SQL, shops, shopsToVisit, shownShops } from '../goods/shops';
import { storesNear } from '../goods/store';
import { findTopics, shownTopics } from './topic';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll, local, Refusal } from '../../base/answer';
import { id, maybe, oneOf, text, unread } from '../../base/shapes';
import { readPosition } from '../../town/places';
import type { Position } from '../../town/town';
import { timeChange } from '@/resources/base/format';
import type { MallGoods } from '@/resources/mall/goods/goods';
import type { Sign } from '@/resources/mall/sale';
import { moduleShops } from '@/resources/mall/pages/shop';
import { pageTemplate, type DiyItem, type Modules } from '@/resources/mall/pages/template';

/**
 * The pages that the mall's operator has put together from parts, such as the mall's home. A page is stored as a
 * template, and its parts are filled with goods, shops and the like when somebody opens it.
 */

/** The user or visitor for whom a page is filled. */
interface Reader {
  user?: AccountRow;
  position?: Position;
  /** All pages that the mall's operator has put together: a part of one page can show the parts of another. */
  pages: Template[];
}

/** The best-selling goods of the categories with these names. */
function bestSelling(categories: string[], user?: AccountRow) {
  const where = inCategoriesSql(...categories.map((name) => categoryNamed(name)));
  return shownGoods(findGoods(`${IN_STOCK_SQL} AND ${where} ORDER BY sold DESC, id LIMIT 6`), user);
}

/** The most goods of a sale that a part of a page shows. */
const MAX_SALE_GOODS = 10;

/** The goods of a sale, for a part of the page. */
function saleModule(sign: Sign, user?: AccountRow) {
  const content = moduleOf(sign, MAX_SALE_GOODS);
  if (!content) return { list: [] };
  // `fieldsOf` answers the fields that the sale adds to its goods. The part's headline shows `headlineTimes`.
  const { goods, end, goodsFields: fieldsOf, times: headlineTimes } = content;
  const list = shownGoods(goods, user, sign).map((one, index): MallGoods => ({
    ...one,
    // 0: shows the price of the sale, not the one for members.
    is_level: 0,
    // The seconds until the sale ends.
    end_prepayment_time: Math.ceil((end.getTime() - Date.now()) / 1000),
    ...fieldsOf?.(goods[index]!),
  }));
  return { ...headlineTimes, list };
}

/**
 * The functions that fill parts of a page with data, by the type of part. For these types, a template only says what to
 * show, such as at most three stores (`{ most: 3 }`), and how it looks (`look`). The functions find the data, and pass
 * the look on. Parts of all other types are shown as the template has them.
 */
const fill: {
  [Kind in keyof WantedContent]: (wish: WantedContent[Kind], reader: Reader) => Modules[Kind] | undefined;
} = {
  // 'sales': a link to each type of sale.
  nav: ({ navs, ...look }) => ({ ...look, navs: navs === 'sales' ? dealEntries() : navs }),
  // `from`: the names of categories, by the tab that shows their goods.
  goods({ from, ...look }, { user }) {
    const catList = Object.entries(from)
      .map(([menuName, names]) => ({ menuName, goodsList: bestSelling(names, user) }))
      .filter(({ goodsList }) => goodsList.length);
    return {
      ...look,
      list: catList[0]?.goodsList ?? [],
      ...(catList.length > 1 && { showCat: true, catList }),
    };
  },
  'flash-sale': (look, { user }) => ({ ...look, ...saleModule('flash_sale', user) }),
  miaosha: (look, { user }) => ({ ...look, ...saleModule('miaosha', user) }),
  coupon: (look, { user }) => ({ ...look, coupon_list: generalCoupons(user) }),
  // `from`: the names of the topics' tags, each with a tab of its own. Without any, all topics are shown together.
  topic({ from = [], most = 10 }, { user }) {
    const mostRead = 'ORDER BY readers DESC LIMIT ?';
    if (!from.length)
      return { catShow: false, topicList: shownTopics(findTopics(`TRUE ${mostRead}`, most), user) };
    const list = from
      .map((name) => ({
        name,
        children: shownTopics(findTopics(`mall_topic_tags.name = ? ${mostRead}`, name, most), user),
      }))
      .filter(({ children }) => children.length);
    return list.length > 1 ? { catShow: true, list } : { catShow: false, topicList: list[0]?.children ?? [] };
  },
  store: ({ most, ...look }, { position }) => ({ ...look, list: storesNear(position).slice(0, most) }),
  mch: ({ most }, { user }) => ({ mch_list: shownShops(shopsToVisit().slice(0, most), user) }),
  map(look, { position }) {
    // The nearest store.
    const [store] = storesNear(position);
    return store && { ...look, latitude: store.latitude, longitude: store.longitude, address: store.address };
  },
  // `pageOf` finds the page that shows the form, as the form is sent with that page's id.
  form: ({ form }) => definitionOf(form, pageOf(form)),
  // Shows the parts of another page, from its first tab.
  module: ({ page }, reader) => ({ list: partsOf(Object.values(reader.pages[page]!.tabs)[0]!, reader) }),
};

/** A part of a page, as its template has it. */
type Part = Template['tabs'][string][number];

/**
 * A part of a page with its data. Undefined if its list, the first array among the data, is empty, as in a new mall.
 */
function fillPart({ id, data }: Part, reader: Reader) {
  const filler = fill[id as keyof WantedContent] as
    ((wish: unknown, reader: Reader) => object | undefined) | undefined;
  const shown = filler ? filler(data, reader) : data;
  const list = Object.values(shown ?? {}).find(Array.isArray);
  return shown && list?.length !== 0 ? ({ id, data: shown } as DiyItem) : undefined;
}

/** The parts of a page. A heading (`link`) is left out if the part below it has nothing to show. */
const partsOf = (parts: Part[], reader: Reader) =>
  parts
    .map((part) => fillPart(part, reader))
    .flatMap((item, index, all) => {
      const isAboveEmptyPart = index < all.length - 1 && !all[index + 1];
      return item && !(item.id === 'link' && isAboveEmptyPart) ? [item] : [];
    });

/**
 * The type of the mall's home: 'diy' is put together from parts, 'mall' is a fixed page without a template. In place of
 * an operator, `curl -d type=mall …/local/home` switches it.
 */
let home: 'diy' | 'mall' = 'diy';
local(
  '/local/home',
  v.object({ type: oneOf(['diy', 'mall'], '可选的首页：diy、mall') }),
  ({ type }) => (home = type),
  { bare: true }, // answers only the new type, without the usual envelope
);

// The open shops, for the fixed home page.
answerAll(
  moduleShops,
  v.object({
    type: unread,
    key: unread,
    page_id: unread,
    index: unread,
    longitude: unread,
    latitude: unread,
  }),
  ({ user }) =>
    shownShops(
      shops().filter(({ is_open }) => is_open === 1),
      user,
    ),
);

answerAll(
  pageTemplate,
  v.object({ page_id: id(), longitude: maybe(text()), latitude: maybe(text()) }),
  ({ asked: { page_id, ...place }, user }) => {
    const time = timeChange(Date.now());
    // `page_id` 0 is the mall's home. The fixed home only names its part, the merchants' shops: the app loads them by
    // `moduleShops`.
    if (!page_id && home === 'mall') return { type: home, time, home_pages: [{ key: 'mch' as const }] };
    const pages = templates({ theme: themeNow(), category: (name) => categoryNamed(name) });
    const page = pages[page_id];
    if (!page) throw new Refusal('页面不存在', 404);
    const reader = { user, position: readPosition(place), pages };
    return {
      type: 'diy' as const,
      time,
      home_pages: {
        id: page_id,
        title: page.title,
        navs: Object.entries(page.tabs).map(([name, parts]) => ({
          name,
          template: { data: partsOf(parts, reader) },
        })),
      },
    };
  },
);
