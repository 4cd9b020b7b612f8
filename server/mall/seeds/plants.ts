import type { Shelf } from './goods';

/** The id of the florist's shop. */
const mch = 2;

const services = ['不新鲜包退'];

/**
 * Plants and flowers at the first start, by the mall's category. The florist sells the goods with `mch`;
 * `shopCategories` are their categories there. The mall sells all others.
 */
export const plants: Shelf = {
  绿植: [
    {
      name: '幸福树小盆栽，一周浇一次就活',
      subtitle: '新手养的第一盆',
      pictures: ['tree', 'tree-window'],
      price: 39,
      original: 58, // the price shown struck through
      sold: 421,
      unit: '盆',
      services: ['养死包换一次'],
      detail: `放在离窗一米的地方，土干了再浇透，别的都不用管。
每盆有一张小卡片，写着它喜欢什么、讨厌什么。`,
    },
  ],
  多肉: [
    {
      name: '迷你仙人掌，陪您加班',
      subtitle: '三盆起售，它们也怕孤单',
      pictures: ['cactus', 'cactus-three'],
      price: 9.9,
      sold: 688,
      unit: '盆',
      minQuantity: 3, // the fewest pieces that can be ordered
      detail: `一个月浇一次水，忘了也没关系。
养得好，夏天会顶一朵粉色的小花，像戴了帽子。`,
    },
  ],
  花束: [
    {
      name: '今日花束，花店老板看着配',
      shopCategories: ['送人的花'],
      subtitle: '不挑花名，只说送给谁',
      pictures: ['bouquet', 'bouquet-gift'],
      price: 88,
      sold: 305,
      unit: '束',
      mch,
      options: { 大小: ['小束', '中束', '大束'] },
      surcharges: [0, 50, 120], // the surcharge of each option, in yuan
      services,
      detail: `老板每天四点去花市，当天什么最好就用什么。
备注里写一句话，她会替您抄在卡片上，字很好看。`,
    },
    {
      name: '郁金香 10枝，含苞送到',
      shopCategories: ['单枝花材'],
      subtitle: '插上水，明天早上开给您看',
      pictures: ['tulips', 'tulips-vase'],
      price: 49.9,
      original: 69,
      sold: 233,
      unit: '把',
      mch,
      options: { 颜色: ['粉', '黄', '紫'] },
      optionPictures: ['tulips-pink', 'tulips-yellow', 'tulips-violet'],
      soldOut: [2], // the index of the option: 紫
      services,
      detail: `送到时还是花苞，外面裹着湿棉。剪掉两厘米，放进凉水，第二天就开。
白天开，晚上合，能看一个星期。`,
    },
  ],
  年宵花: [
    {
      name: '水培风信子，过年正好开',
      subtitle: '现在买回家，除夕满屋香',
      pictures: ['hyacinth', 'hyacinth-new-year'],
      price: 26,
      sold: 349,
      unit: '盆',
      isNew: true, // marked as new
      stock: 3,
      maxQuantity: 5, // for each buyer
      services,
      detail: `带着芽的种球，坐在玻璃瓶口，根须碰到水就行。
先在阴凉处放一周，再搬到窗边，花期刚好赶上年夜饭。`,
    },
  ],
};
