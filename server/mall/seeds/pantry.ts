import type { Shelf } from './goods';

/** The id of the rice shop. */
const mch = 1;

/**
 * Rice, oil and other food at the first start, by the mall's category. The rice shop sells the goods with `mch`, and
 * has them in its own `shopCategories`. The mall sells all others.
 */
export const pantry: Shelf = {
  大米: [
    {
      name: '当季新米 现碾的大米，蒸饭香软',
      shopCategories: ['大米'],
      subtitle: '碾好不到七天，揭锅先闻到稻花',
      pictures: ['rice', 'rice-bowl'],
      price: 45.9,
      original: 59, // the price shown struck through
      sold: 1120,
      unit: '袋',
      mch,
      options: { 规格: ['5公斤', '10公斤'] },
      surcharges: [0, 42], // the surcharge of each option, in yuan
      params: [
        ['产地', '黑龙江五常'],
        ['碾米日期', '见封口，七天以内'],
      ],
      detail: `新米水分足，煮的时候比平时少放半指水。
不用泡，二十分钟后揭锅，米粒一颗颗站着，凉了也不硬。`,
    },
  ],
  杂粮: [
    {
      name: '红小豆 1斤装，红豆一煮就沙',
      shopCategories: ['红豆'],
      subtitle: '腊八粥、豆沙包，都从它开始',
      pictures: ['beans', 'beans-porridge'],
      price: 9.9,
      sold: 386,
      unit: '袋',
      mch,
      minQuantity: 3, // the fewest pieces that can be ordered
      detail: `颗粒小，皮薄，泡两个小时就能煮出沙。
三袋起售：一袋煮粥，一袋做豆沙，一袋给隔壁。`,
    },
  ],
  食用油: [
    {
      name: '小榨花生油 1.8升，炒菜满楼香',
      shopCategories: ['花生油'],
      subtitle: '头道压榨，瓶底能看见一点花生沉淀',
      pictures: ['oil', 'oil-cooking'],
      price: 62,
      original: 75,
      sold: 529,
      unit: '瓶',
      mch,
      maxQuantity: 4, // for each buyer
      detail: `花生带红衣炒过再榨，倒进热锅，邻居会来敲门问您做什么菜。
油底有一点沉淀是正常的，那是没有滤掉的香味。`,
    },
  ],
  酱料: [
    {
      name: '三楼陈姨的剁椒酱',
      subtitle: '辣度自己选，拌面一勺就够',
      pictures: ['chilli', 'chilli-noodles'],
      price: 18.8,
      sold: 447,
      unit: '罐',
      options: { 辣度: ['微辣', '中辣', '特辣'] },
      soldOut: [1], // the index of the option: 中辣
      detail: `陈姨做了二十年，以前只送人，后来要的人太多，才开始卖。
二荆条配小米椒，蒜和姜都是手剁的，玻璃罐吃完可以还给她。`,
    },
  ],
  水饺面点: [
    {
      name: '手工三鲜水饺，一袋40只',
      subtitle: '食堂阿姨早上现包，冻得硬硬的送到家',
      pictures: ['dumplings', 'dumplings-bowl'],
      price: 19.9,
      original: 26,
      sold: 967,
      unit: '袋',
      options: { 馅料: ['三鲜', '白菜猪肉', '韭菜鸡蛋', '香菇素馅'] },
      surcharges: [0, 2, -2, 0],
      soldOut: [3],
      ways: ['city', 'offline'], // by a rider, or picked up at a store
      limit: '冷冻食品，不走快递', // tells buyers why `ways` lacks the courier
      services: ['不新鲜包退'],
      detail: `皮是擀的，馅是剁的，褶子有大有小，一看就不是机器包的。
水开下锅，点三次凉水，浮起来再等一分钟。`,
    },
  ],
};
