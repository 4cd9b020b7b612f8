/*
 * Serves the fixed lists behind a pickup request: the kinds of waste, the items of a kind, the
 * weight bands and the time slots. One table, `catalogue`, feeds both the list of kinds and the
 * list of items, and other code can import it for its prices. The lists are built once on loading,
 * and the requests only read them.
 */
import { open } from './own';
import type { Category, RecyclableItem, TimeSlot, WeightBand } from '@/resources/pickup';

interface Kind extends Category {
  /** What stations pay for a kilogram, about, in yuan. */
  price: number;
  /**
   * Pairs of an item's name and its picture's base name, taken from alternate words in the table,
   * so neither may contain a space.
   */
  items: [name: string, picture: string][];
}

/** What is recycled. Three codes are known to the app: old clothes, appliances and bulky goods. */
export const catalogue: Kind[] = (
  [
    ['1', '废纸', 'Paper', 'paper', 0.9, '旧报纸 paper 纸箱 cardboard 旧书本 books 牛奶盒 packaging'],
    ['3', '塑料', 'Plastic', 'plastic', 1.2, '塑料瓶 plastic 塑料桶 bucket 洗护用品瓶 plastic 塑料玩具 toys'],
    ['4', '金属', 'Metal', 'metal', 3.6, '易拉罐 can 螺丝零件 screws 五金工具 tools 旧锅具 metal'],
    ['5', '玻璃', 'Glass', 'glass', 0.1, '玻璃瓶 glass 玻璃罐 glass'],
    ['2', '衣物', 'Clothes', 'clothes', 0.6, 'T恤 clothes 牛仔裤 jeans 外套 coat 鞋子 shoes 箱包 bag'],
    [
      ...(['1435159993207881728', '家电', 'Appliances', 'appliances', 2.5] as const),
      '电视机 appliances 冰箱 fridge 洗衣机 washing-machine 电脑 computer 手机 phone 收音机 radio',
    ],
    [
      '1432615308660703233',
      '大件',
      'Bulky goods',
      'furniture',
      0,
      '沙发 furniture 床 bed 椅子 chair 自行车 bicycle 木料 wood',
    ],
  ] as const
).map(([classifyCode, classify, englishName, picture, price, items]) => ({
  ...{ classifyCode, classify, englishName, price, img: `/images/items/plain/${picture}.png` },
  items: items
    .split(' ')
    .flatMap((word, at, all) => (at % 2 ? [[all[at - 1]!, word] as [string, string]] : [])),
}));

const bands: WeightBand[] = ['1-5kg', '5-10kg', '10-20kg', '20-30kg', '30-50kg', '50kg以上'].map((kilo) => ({
  kilo,
}));

const hour = (value: number) => `${String(value).padStart(2, '0')}:00`;
/**
 * Each slot lasts two hours and ends where the next begins: 8 gives 08:00 to 10:00, and 20 gives
 * 20:00 to 22:00.
 */
const slots: TimeSlot[] = [8, 10, 12, 14, 16, 18, 20].map((start) => ({
  startTime: hour(start),
  endTime: hour(start + 2),
}));

// Page and size are ignored: the answer has every kind, without `items` and `price`.
open('/classify/getClassify/:page/:size', () => ({
  list: catalogue.map(({ items: _items, price: _price, ...category }) => category),
}));

const picturePath = (name: string) => `/images/items/plain/${name}.png`;
/**
 * An item that isn't in the catalogue gets the picture `other`; 纸箱 gets
 * `/images/items/plain/cardboard.png`.
 */
export const pictureOfItem = (item: string) =>
  picturePath(catalogue.flatMap(({ items }) => items).find(([name]) => name === item)?.[1] ?? 'other');

// An unknown code gives an empty list, not an error. The two long codes must arrive as text: a
// JavaScript number can't hold that many digits exactly.
open('/recycle/getRecycle/:page/:size', ({ body }) => ({
  list: (catalogue.find(({ classifyCode }) => classifyCode === String(body.classifyCode))?.items ?? []).map(
    ([recycle, picture]): RecyclableItem => ({ recycle, img: picturePath(picture) }),
  ),
}));

open('/kilo/getKilo', () => ({ list: bands }));
open('/recycle/getTime', () => ({ list: slots }));
