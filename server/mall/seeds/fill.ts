import { catalogue } from './catalogue';
import { categories, type Category } from './categories';
import type { GoodsSeed, Shelf } from './goods';
import type { PageText } from '../goods/goods';
import { planSale } from '../goods/sellTime';
import { insert, row } from '../../base/database';
import { paragraphs } from '../../base/markup';
import type { AttrGroup } from '@/resources/mall/goods';

/** Puts the categories and their goods into the records. */
export function fillShelves() {
  const ids = new Map<string, number>();
  const add = (parent: number | null, { name, picture, below }: Category) => {
    const category = insert('mall_categories', {
      parent,
      name,
      picture: `/images/mall/cats/${picture}.png`,
    });
    ids.set(name, category);
    below.forEach((one) => add(category, one));
  };
  categories.forEach((one) => add(null, one));
  for (const [name, goods] of catalogue) goods.forEach((one) => seedGoods(ids.get(name)!, one));
}

/** Goods of a sale that come after all others, into categories that are there: no sale before it plans with them. */
export function addToShelves(shelf: Shelf) {
  for (const [name, goods] of Object.entries(shelf)) {
    const { id } = row<{ id: number }>('SELECT id FROM mall_categories WHERE name = ?', name)!;
    goods.forEach((one) => seedGoods(id, one));
  }
}

let lastOption = 0;
let lastGroup = 0;

export function seedGoods(category: number, seed: GoodsSeed) {
  const cents = (yuan: number) => Math.round(yuan * 100);
  const file = (name: string) => `/images/${name.includes('/') ? '' : 'mall/goods/'}${name}`;
  const groups = Object.entries(seed.options ?? { 规格: ['默认'] }).map(([name, options], at): AttrGroup => ({
    ...{ attr_group_id: ++lastGroup, attr_group_name: name },
    attr_list: options.map((option, index) => ({
      ...{ attr_id: ++lastOption, attr_name: option },
      pic_url: !at && seed.optionPictures ? file(`${seed.optionPictures[index]}.png`) : '',
    })),
  }));
  const page: PageText = {
    ...{ subtitle: seed.subtitle ?? '', newtime: seed.fresh ? 1 : 0 },
    pic_url: seed.pictures.map((name) => ({ pic_url: file(`${name}.png`) })),
    detail: [
      paragraphs(seed.detail),
      ...seed.pictures.slice(1).map((name) => `<img src="${file(`${name}.png`)}">`),
    ].join(''),
    ...{ services: (seed.services ?? ['7天无理由退货', '破损包赔']).map((name) => ({ name })) },
    ...{ guarantee_title: seed.guarantee ?? '', guarantee_pic: '' },
    ...{
      param_name: '商品参数',
      param_content: (seed.params ?? []).map(([label, value]) => ({ label, value })),
    },
    ...{ limit: seed.limit ?? '', express: seed.express ?? '' },
  };
  const goods = insert('mall_goods', {
    ...{ category, mch: seed.mch ?? 0, type: seed.type ?? 'goods', name: seed.name, unit: seed.unit ?? '件' },
    ...{
      original: cents(seed.original ?? seed.price),
      sold: seed.sold,
      negotiable: Number(seed.negotiable ?? 0),
    },
    ...{ member: Number(Boolean(seed.member)), vip: seed.vip ?? '', shelved: Number(!seed.gone) },
    ...{ sellAt: 0, least: seed.least ?? 0, most: seed.most ?? 0 },
    ...{ subsidised: Number(seed.subsidised ?? 0), groups: JSON.stringify(groups) },
    ...{ cover: page.pic_url[0]!.pic_url, video: seed.video ? file(`${seed.video}.mp4`) : '' },
    ...{ form: seed.form ? JSON.stringify(seed.form) : null, ways: seed.ways?.join() ?? null },
    ...{ award: JSON.stringify(seed.award ?? {}), page: JSON.stringify(page) },
  });
  if (seed.sellIn) planSale(goods, seed.sellIn);
  /** Every way to choose one option of each group. */
  const kinds = groups.reduce<number[][]>(
    (all, { attr_list }) => all.flatMap((some) => attr_list.map(({ attr_id }) => [...some, attr_id])),
    [[]],
  );
  kinds.forEach((options, at) => {
    const price = cents(seed.price + (seed.more?.[at] ?? 0));
    const stock =
      seed.soldOut === true || seed.soldOut?.includes(at) ? 0 : (seed.stock ?? 24 + ((at * 17) % 60));
    insert('mall_attrs', { goods, options: JSON.stringify(options), stock, price });
  });
  return goods;
}
