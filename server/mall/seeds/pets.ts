import type { Shelf } from './goods';

/** The mall's goods for pets at the first start, by category. */
export const pets: Shelf = {
  狗零食: [
    {
      name: '牛皮磨牙骨，拖鞋从此平安',
      subtitle: '大狗啃三天，小狗啃一周',
      pictures: ['bone', 'bone-dog'],
      price: 26.8,
      sold: 318,
      unit: '袋',
      options: { 大小: ['小型犬', '中型犬', '大型犬'] },
      surcharges: [0, 6, 14], // the surcharge of each option, in yuan
      detail: `整张牛皮卷成，不掉渣，也不染地毯。
给它之前先让它坐下，这样您也赚到一次听话。`,
    },
  ],
  猫零食: [
    {
      name: '冻干小鱼，一开袋猫就到',
      subtitle: '只有鱼，没有别的',
      pictures: ['catfood', 'catfood-cat'],
      price: 35,
      original: 48, // the price shown struck through
      sold: 562,
      unit: '袋',
      detail: `多春鱼整条冻干，干吃是脆的，泡水就回到鲜鱼的样子。
3号楼门口那只橘猫已经替大家试过了，它给五星。`,
    },
  ],
  猫玩具: [
    {
      name: '羊毛线团，滚起来有铃声',
      subtitle: '缝死了线头，扯不散',
      pictures: ['yarn', 'yarn-cat'],
      price: 15,
      sold: 203,
      unit: '只',
      detail: `里面藏了一颗很轻的铃铛，猫听得见，您睡着了听不见。
羊毛毡过，不起球，也不会吞下线头。`,
    },
  ],
};
