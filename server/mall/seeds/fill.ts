import { catalogue } from './catalogue';
import { adverts, categories, type Adverts, type Category } from './categories';
import type { GoodsSeed, Shelf } from './goods';
import { shopShelves } from './shopShelves';
import type { PageText } from '../goods/goods';
import { planSale } from '../goods/sellTime';
import { categoryNamed, addToCategories, type AdvertLink } from '../goods/shelves';
import { insert } from '../../base/database';
import { centsOf } from '@/resources/base/format';
import type { DetailBlock } from '@/resources/mall/goods/description';
import type { AttrGroup } from '@/resources/mall/goods/goods';

const PICTURES = '/images/mall';

/** Adds the categories of the mall, those of the merchants' shops, and the goods that are sold from the first start. */
export function fillShelves() {
  addTree(0, { wide: `${PICTURES}/categories`, small: `${PICTURES}/cats` }, categories, adverts);
  for (const { mch, folder, categories, adverts } of shopShelves) {
    const wide = `${PICTURES}/shelves/${folder}`;
    addTree(mch, { wide, small: `${wide}/small` }, categories, adverts);
  }
  for (const [name, goods] of catalogue) addToShelves({ [name]: goods });
}

/** Splits a page's address into the fields of a category's link. */
function linkTo(page: string): AdvertLink {
  const [advert_url = '', query] = page.split('?');
  const values = [...new URLSearchParams(query)];
  return {
    advert_url,
    advert_open_type: 'navigate',
    advert_params: values.map(([key, value]) => ({ key, value })),
  };
}

/**
 * Adds categories and those below them. `small` and `wide` are the folders of their pictures. All small pictures are in
 * one folder; the wide ones of subcategories are in a subfolder named after the parent's picture: "red-apple/egg.png".
 *
 * `adverts` has the picture above a category's goods, and the page to which it links, by the category's name.
 * Subcategories have none.
 */
function addTree(
  mch: number,
  { wide, small }: { wide: string; small: string },
  categories: Category[],
  adverts: Adverts,
  parent: number | null = null,
) {
  for (const { name, picture, below } of categories) {
    const [advert, page] = adverts[name] ?? [];
    const category = insert('mall_categories', {
      mch,
      parent,
      name,
      // Seeds and sales find the category by this name, even if its shop renames it.
      first_name: name,
      picture: `${small}/${picture}.png`,
      wide: `${wide}/${picture}.png`,
      advert: advert ? `${wide}/advert-${advert}.png` : '',
      link: page ? JSON.stringify(linkTo(page)) : '',
    });
    addTree(mch, { wide: `${wide}/${picture}`, small }, below, {}, category);
  }
}

/**
 * Adds goods to existing categories, and answers their ids. Sales with goods of their own, such as the points shop, use
 * this, too.
 */
export function addToShelves(shelf: Shelf) {
  return Object.entries(shelf).flatMap(([name, goods]) =>
    goods.map((seed) => {
      const inMall = [name, ...(seed.moreCategories ?? [])].map((category) => categoryNamed(category));
      const inShop = seed.shopCategories?.map((category) => categoryNamed(category, seed.mch)) ?? [];
      return seedGoods([...inMall, ...inShop], seed);
    }),
  );
}

/** The promises on the page of goods that have none of their own. Codes ("ecard") can't be returned. */
const usualServices = ({ type }: GoodsSeed) =>
  type === 'ecard' ? ['发码后不能退款'] : ['7天无理由退货', '破损包赔'];

/**
 * The latest ids of options, and of option groups. They begin at 0 again when the server restarts, as ids only have to
 * differ within the same goods.
 */
let lastOption = 0;
let lastGroup = 0;

/** Adds goods with all their kinds to some categories, and answers their id. */
export function seedGoods(categories: number[], seed: GoodsSeed) {
  /** The path of a picture or video: in the folder of goods, unless its name has another folder. */
  const file = (name: string) => `/images/${name.includes('/') ? '' : 'mall/goods/'}${name}`;
  const groups = Object.entries(seed.options ?? { 规格: ['默认'] }).map(
    ([name, options], groupIndex): AttrGroup => ({
      attr_group_id: ++lastGroup,
      attr_group_name: name,
      attr_list: options.map((option, index) => ({
        attr_id: ++lastOption,
        attr_name: option,
        // Only the first group has pictures.
        pic_url: groupIndex === 0 && seed.optionPictures ? file(`${seed.optionPictures[index]}.png`) : '',
      })),
    }),
  );
  const page: PageText = {
    subtitle: seed.subtitle ?? '',
    newtime: seed.isNew ? 1 : 0,
    pic_url: seed.pictures.map((name) => ({ pic_url: file(`${name}.png`) })),
    detail: [
      ...seed.detail.split('\n').map((text): DetailBlock => ({ type: 'text', text })),
      ...seed.pictures.slice(1).map((name): DetailBlock => ({ type: 'img', pic_url: file(`${name}.png`) })),
    ],
    services: (seed.services ?? usualServices(seed)).map((name) => ({ name })),
    guarantee_title: seed.guarantee ?? '',
    guarantee_pic: '',
    param_name: '商品参数',
    param_content: (seed.params ?? []).map(([label, value]) => ({ label, value })),
    // Two notes on the delivery: a restriction, such as "冷冻食品，不走快递", and a further one.
    limit: seed.limit ?? '',
    express: seed.express ?? '',
  };
  const goods = insert('mall_goods', {
    mch: seed.mch ?? 0,
    type: seed.type ?? 'goods',
    name: seed.name,
    // Seeds and sales find the goods by this name, even if their shop renames them.
    called: seed.name,
    unit: seed.unit ?? '件',
    original: centsOf(seed.original ?? seed.price),
    sold: seed.sold,
    negotiable: Number(seed.negotiable ?? 0),
    member: Number(Boolean(seed.member)),
    // The price for holders of the paid card, in tenths of the usual one: "9.5".
    vip: seed.vip ?? '',
    shelved: Number(!seed.offShelf),
    least: seed.minQuantity ?? 0,
    most: seed.maxQuantity ?? 0,
    subsidised: Number(seed.subsidised ?? 0),
    groups: JSON.stringify(groups),
    cover: page.pic_url[0]!.pic_url,
    video: seed.video ? file(`${seed.video}.mp4`) : '',
    form: seed.form ? JSON.stringify(seed.form) : null,
    ways: seed.ways?.join() ?? null,
    award: JSON.stringify(seed.award ?? {}),
    page: JSON.stringify(page),
  });
  addToCategories(goods, categories);
  // Until the sale of the goods opens, in `sellIn` seconds, they are only announced.
  if (seed.sellIn) planSale(goods, seed.sellIn);
  /** The ids of the options of each kind: all combinations with one option of each group. */
  const kinds = groups.reduce<number[][]>(
    (combinations, { attr_list }) =>
      combinations.flatMap((chosen) => attr_list.map(({ attr_id }) => [...chosen, attr_id])),
    [[]],
  );
  kinds.forEach((options, index) => {
    const price = centsOf(seed.price + (seed.surcharges?.[index] ?? 0));
    const isSoldOut = seed.soldOut === true || seed.soldOut?.includes(index);
    // Without a number in the seed, the stock is some number from 24 to 83.
    const stock = isSoldOut ? 0 : (seed.stock ?? 24 + ((index * 17) % 60));
    insert('mall_attrs', { goods, options: JSON.stringify(options), stock, price });
  });
  return goods;
}
