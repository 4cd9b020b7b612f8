import type { Shelf } from './goods';

/** The promise that most of these goods have on their page. */
const services = ['不新鲜包退'];

/** Fresh food that the mall sells from the first start, by category. Prices are in yuan. */
export const fresh: Shelf = {
  柑橘苹果: [
    {
      name: '现摘蜜橘 5斤装，皮薄多汁的橘子',
      subtitle: '昨天还在树上，今天就在楼下',
      pictures: ['oranges', 'oranges-cut'],
      price: 29.9,
      original: 39.9,
      stock: 168,
      sold: 1286,
      unit: '箱',
      // Holders of the paid member card pay 95%.
      vip: '9.5',
      services: ['坏果包赔', '当天送达'],
      params: [
        ['产地', '湖北宜昌'],
        ['净重', '5斤，约30个'],
      ],
      express: '今天下单，今晚到楼下',
      // The mall's points that buyers get for each piece.
      award: { integral: 5 },
      detail: `霜降以后才摘，甜味已经站稳了。皮薄，小孩子自己也剥得开。
箱底垫了稻草，磕坏一个赔两个，拍张照片就行。`,
    },
    {
      name: '红富士苹果，脆得能听见响',
      subtitle: '产地冷库直发，不打蜡',
      pictures: ['apples', 'apples-pair'],
      price: 26.8,
      original: 36,
      sold: 642,
      unit: '箱',
      options: { 规格: ['3斤装', '5斤装', '10斤装'] },
      // The surcharge of each option, and the index of the one that is sold out.
      surcharges: [0, 13, 41],
      soldOut: [2],
      services,
      detail: `昼夜差二十度的山坡上长出来的，一口下去又脆又甜。
不打蜡，冲一冲就能带皮吃。`,
    },
  ],
  莓果: [
    {
      name: '奶油草莓两盒',
      subtitle: '大棚头茬，有股奶香',
      pictures: ['strawberries', 'strawberries-cake'],
      price: 25,
      sold: 908,
      unit: '份',
      soldOut: true,
      services,
      detail: `清晨六点下棚，中午以前卖完是常事。没赶上的话，明天早点来。`,
    },
  ],
  菌菇玉米: [
    {
      name: '水果玉米，生吃也甜',
      subtitle: '三根起售，刚好煮一锅',
      pictures: ['corn', 'corn-soup'],
      price: 3.5,
      sold: 415,
      unit: '根',
      // The fewest pieces that a user can buy.
      minQuantity: 3,
      services,
      detail: `剥开就能啃，汁水多得要拿纸接着。煮的话水开后八分钟，别贪久。`,
    },
  ],
  鸡蛋: [
    {
      name: '散养鸡蛋 30枚',
      subtitle: '社区补贴，每户两份',
      pictures: ['eggs', 'eggs-fried'],
      price: 32.8,
      sold: 1530,
      unit: '份',
      // Members pay less. Each user can buy two.
      member: true,
      maxQuantity: 2,
      // Partners of the mall can't buy these eggs: the price is subsidised for residents.
      subsidised: 1,
      // Only for pickup at a store.
      ways: ['offline'],
      services: ['破损包赔'],
      detail: `后山散养的鸡，吃玉米也吃虫，蛋黄颜色深，煎出来立得住。
这份鸡蛋由社区补贴，只卖给住在这里的邻居。`,
    },
  ],
  鱼虾: [
    {
      name: '鲜活基围虾 1斤，冰袋保鲜送到家',
      subtitle: '到家还会跳',
      pictures: ['shrimps', 'shrimps-ice'],
      price: 48,
      sold: 315,
      unit: '斤',
      // Delivered by a rider, or picked up at a store.
      ways: ['city', 'offline'],
      services,
      detail: `上午捞，下午到，冰袋里还活蹦乱跳。
水开下锅，变红数到三十就捞，蘸一点姜醋，什么都不用再放。`,
    },
  ],
  送礼果篮: [
    {
      name: '时令果篮，装满当天的好水果',
      subtitle: '告诉我们送给谁，水果按人挑',
      pictures: ['fruit-basket', 'fruit-basket-ribbon'],
      // There is no fixed price: buyers have to ask for it.
      price: 0,
      sold: 76,
      unit: '篮',
      negotiable: 1,
      services,
      detail: `看望病人配软一点的，送老师配好看一点的，送爸妈配不用削皮的。
水果每天价格不同，先和客服说说预算，我们当天早上现挑现装。`,
    },
  ],
};
