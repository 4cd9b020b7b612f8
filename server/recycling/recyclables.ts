import * as v from 'valibot';
import { answerAll } from '../base/answer';
import { text } from '../base/shapes';
import { categories, itemsOf, type Category } from '@/resources/recycling/recyclables';

/** A category of recyclables as the app gets it, with its price and its items. */
interface CategoryRecord extends Category {
  /** The usual price of a kilogram, in yuan; 0 if it is agreed at the door. */
  price: number;
  /** Items of this category, with the names of their pictures. */
  items: Record<string, string>;
}

const picturePath = (name: string) => `/images/items/plain/${name}.png`;

const categoryRecord = (
  classifyCode: string,
  classify: string,
  englishName: string,
  picture: string,
  price: number,
  items: CategoryRecord['items'],
): CategoryRecord => ({ classifyCode, classify, englishName, img: picturePath(picture), price, items });

/**
 * The categories of recyclables: code, name, English name, picture, price of a kilogram, and items with their pictures.
 * The app refers to three categories by their codes: old clothes, appliances and bulky goods.
 */
export const recyclableCategories = [
  categoryRecord('1', '废纸', 'Paper', 'paper', 0.9, {
    旧报纸: 'paper',
    纸箱: 'cardboard',
    旧书本: 'books',
    牛奶盒: 'packaging',
  }),
  categoryRecord('3', '塑料', 'Plastic', 'plastic', 1.2, {
    塑料瓶: 'plastic',
    塑料桶: 'bucket',
    洗护用品瓶: 'plastic',
    塑料玩具: 'toys',
  }),
  categoryRecord('4', '金属', 'Metal', 'metal', 3.6, {
    易拉罐: 'can',
    螺丝零件: 'screws',
    五金工具: 'tools',
    旧锅具: 'metal',
  }),
  categoryRecord('5', '玻璃', 'Glass', 'glass', 0.1, { 玻璃瓶: 'glass', 玻璃罐: 'glass' }),
  categoryRecord('2', '衣物', 'Clothes', 'clothes', 0.6, {
    T恤: 'clothes',
    牛仔裤: 'jeans',
    外套: 'coat',
    鞋子: 'shoes',
    箱包: 'bag',
  }),
  categoryRecord('1435159993207881728', '家电', 'Appliances', 'appliances', 2.5, {
    电视机: 'appliances',
    冰箱: 'fridge',
    洗衣机: 'washing-machine',
    电脑: 'computer',
    手机: 'phone',
    收音机: 'radio',
  }),
  categoryRecord('1432615308660703233', '大件', 'Bulky goods', 'furniture', 0, {
    沙发: 'furniture',
    床: 'bed',
    椅子: 'chair',
    自行车: 'bicycle',
    木料: 'wood',
  }),
];

answerAll(categories, () => ({
  list: recyclableCategories.map(({ items: _items, price: _price, ...category }) => category),
}));

/** The names of all items' pictures. */
const pictures: CategoryRecord['items'] = Object.assign(
  {},
  ...recyclableCategories.map(({ items }) => items),
);
export const pictureOfItem = (item: string) => picturePath(pictures[item] ?? 'other');

answerAll(itemsOf, v.object({ classifyCode: text(40) }), ({ asked }) => {
  const category = recyclableCategories.find(({ classifyCode }) => classifyCode === asked.classifyCode);
  return {
    list: Object.keys(category?.items ?? {}).map((recycle) => ({ recycle, img: pictureOfItem(recycle) })),
  };
});
