import type { GoodsSeed } from './goods';

/**
 * Goods that the mall adds for its points shop (积分商城), by category. They are sold for money, too. Most pictures are
 * files in `/images/mall/goods`; one with a folder in its name, such as `goods/plant`, is in that folder of `/images`.
 */
export const pointsShopGoods: Record<string, GoodsSeed[]> = {
  绿植: [
    {
      name: '阳台绿植小盆栽',
      subtitle: '带盆带土，放到窗边就行',
      pictures: ['goods/plant', 'tree-window'],
      price: 59.9,
      sold: 18,
      unit: '盆',
      stock: 36,
      services: ['不新鲜包退'],
      detail: `叶子厚，三天忘了浇水也不会生气。
冬天放在室内有光的地方，开春再搬回阳台。`,
    },
  ],
  收纳: [
    {
      name: '手编收纳篮，客厅玄关都合适',
      subtitle: '毛线、钥匙、没拆的快递，都有地方放',
      pictures: ['goods/basket', 'basket-bread'],
      price: 49.9,
      sold: 21,
      unit: '只',
      options: { 颜色: ['原木色', '深咖色'] },
      stock: 12,
      detail: `小区手作社的阿姨们一起编的，每只花纹都有一点不同。
脏了用湿布擦，放在通风的地方晾干。`,
    },
  ],
  香皂洗手液: [
    {
      name: '天然植物手工皂三块装，温和洁净，全家都能放心使用',
      subtitle: '冷制四十天，切开还有植物的颜色',
      pictures: ['goods/soap', 'soap-bath'],
      price: 29.9,
      sold: 34,
      unit: '盒',
      stock: 120,
      detail: `茶树、燕麦和柚子各一块，洗手洗澡都可以。
用完放在沥水的皂盒里，一块能用一个多月。`,
    },
  ],
  雨伞: [
    {
      name: '晴雨两用折叠伞',
      subtitle: '收起来和手机差不多长',
      pictures: ['goods/umbrella', 'umbrella-rain'],
      price: 59,
      sold: 15,
      unit: '把',
      options: { 颜色: ['藏青', '酒红', '浅灰'] },
      stock: 19,
      detail: `内层涂了黑胶，夏天遮阳，雨天挡雨。
八根伞骨，拐角的风也吹不翻。`,
    },
  ],
  毛巾: [
    {
      name: '纯棉毛巾三条装',
      subtitle: '下水一次就变软',
      pictures: ['goods/towel', 'towels-bath'],
      price: 39.9,
      sold: 27,
      unit: '套',
      options: { 颜色: ['米白', '浅蓝'] },
      stock: 40,
      detail: `一条洗脸，一条擦手，一条留给来住的客人。
第一次用前请过一遍清水，头两次会掉少许浮毛。`,
    },
  ],
  茶壶杯子: [
    {
      name: '手作陶瓷茶杯',
      subtitle: '杯口薄，不烫手',
      pictures: ['goods/cup', 'tea-cup'],
      price: 35,
      sold: 40,
      unit: '只',
      soldOut: true,
      detail: `窑里烧出来的颜色，每一只深浅不一样。
可以进洗碗机，不要放进微波炉。`,
    },
    {
      name: '红泥小茶壶',
      subtitle: '一个人喝，刚刚好',
      pictures: ['goods/teapot', 'teapot-table'],
      price: 98,
      sold: 9,
      unit: '把',
      stock: 12,
      detail: `壶身不大，泡三杯茶的量，出水很利落。
新壶先用开水煮十分钟，晾干再用。`,
    },
  ],
  灯和蜡烛: [
    {
      name: '三档护眼台灯',
      subtitle: '看书一档，写字一档，陪孩子睡着一档',
      pictures: ['goods/lamp', 'lamp-desk'],
      price: 129,
      sold: 8,
      unit: '盏',
      stock: 15,
      detail: `轻碰底座换一档亮度，长按关灯。
光从侧面过来，纸上没有手的影子。`,
    },
  ],
  大米: [
    {
      name: '东北新米五斤装',
      subtitle: '今年秋天收的',
      pictures: ['goods/rice', 'rice-bowl'],
      price: 45,
      sold: 31,
      unit: '袋',
      stock: 64,
      detail: `真空袋装，打开以后放进米桶，一个月内吃完最香。
米和水一比一点二，焖好再等十分钟揭锅。`,
    },
  ],
  口腔: [
    {
      name: '软毛牙刷四支装',
      subtitle: '牙龈容易出血的人也能用',
      pictures: ['goods/toothbrush', 'toothbrush-family'],
      price: 16.9,
      sold: 38,
      unit: '套',
      stock: 200,
      detail: `四种颜色，一家人不会拿错。
刷毛三个月会变弯，那时就该换了。`,
    },
  ],
  文具箱包: [
    {
      name: '精装手账本',
      subtitle: '一天一页，从哪天开始都行',
      pictures: ['goods/notebook'],
      price: 25,
      sold: 16,
      unit: '本',
      stock: 45,
      detail: `纸厚，钢笔写上去不会透到背面。
后面有十二页菜谱格子，记下今天谁夸了哪道菜。`,
    },
    {
      name: '轻便双肩包',
      subtitle: '装下一家人出门一天的东西',
      pictures: ['goods/backpack'],
      price: 159,
      sold: 7,
      unit: '只',
      options: { 颜色: ['蓝', '绿'] },
      stock: 9,
      detail: `空包六百克，背一天肩膀也不酸。
两侧能放水壶，背后的夹层放得下平板。`,
    },
  ],
  柑橘苹果: [
    {
      name: '当季红富士苹果五斤装',
      subtitle: '果园直接送来，没有打蜡',
      pictures: ['goods/apple', 'apples-pair'],
      price: 39.9,
      sold: 25,
      unit: '箱',
      stock: 40,
      services: ['不新鲜包退'],
      detail: `一箱十二个左右，个头差不多大。
放在阴凉处可以吃两周，和土豆放在一起更耐放。`,
    },
  ],
  袜子: [
    {
      name: '四季棉袜两双装',
      subtitle: '不勒脚踝，也不往下滑',
      pictures: ['goods/socks', 'socks-pair'],
      price: 15.9,
      sold: 33,
      unit: '套',
      options: { 尺码: ['35-39', '40-44'] },
      stock: 75,
      detail: `脚尖手工缝头，里面没有硬边。
翻过来洗，颜色能留得更久。`,
    },
  ],
  蜂蜜: [
    {
      name: '农家土蜂蜜一斤装',
      subtitle: '山里的花，一年只收一次',
      pictures: ['goods/honey', 'honey-bee'],
      price: 68,
      sold: 12,
      unit: '罐',
      stock: 30,
      detail: `天冷会结晶，用四十度的温水泡一会儿就化开。
一岁以下的宝宝请不要吃。`,
    },
  ],
  清洁工具: [
    {
      name: '手扎高粱扫帚',
      subtitle: '秋天的高粱穗，扎得紧紧的',
      pictures: ['goods/broom', 'broom-yard'],
      price: 22,
      sold: 19,
      unit: '把',
      stock: 70,
      detail: `头几天会掉几粒高粱，抖一抖就好。
用完挂起来，穗子不会压弯。`,
    },
  ],
};

/** The categories of the points shop. */
export const pointsCategories = ['居家日用', '厨房好物', '零食茶饮', '母婴玩具', '文具出行'] as const;

/** Goods that the points shop sells: those above, and others of the mall. */
interface PointsSeed {
  /** The beginning of the goods' name. */
  goods: string;
  category: (typeof pointsCategories)[number];
  /** The price of a piece in points, for each kind of the goods. If there are more kinds, the prices are repeated. */
  points: number[];
  /** The money to pay on top of the points, in yuan. */
  price: number;
}

const seed = (
  goods: string,
  category: PointsSeed['category'],
  points: number | number[],
  price = 0,
): PointsSeed => ({ goods, category, points: [points].flat(), price });

/** The number of goods that are marked as popular: the first ones in `pointsGoodsSeeds`. */
export const HOT_GOODS_COUNT = 8;
export const pointsGoodsSeeds: PointsSeed[] = [
  seed('阳台绿植小盆栽', '居家日用', 1200),
  seed('手编收纳篮', '居家日用', 800, 9.9),
  seed('天然植物手工皂', '居家日用', 360),
  seed('晴雨两用折叠伞', '文具出行', 600, 12),
  seed('纯棉毛巾', '居家日用', 500),
  seed('手作陶瓷茶杯', '厨房好物', 450, 6),
  seed('三档护眼台灯', '文具出行', 1800, 29),
  seed('东北新米', '厨房好物', 900),
  seed('软毛牙刷四支装', '居家日用', 200),
  seed('精装手账本', '文具出行', 300),
  seed('红泥小茶壶', '厨房好物', 1500, 19.9),
  seed('当季红富士苹果', '零食茶饮', 700),
  seed('轻便双肩包', '文具出行', 2200, 39),
  seed('四季棉袜', '居家日用', 180),
  seed('农家土蜂蜜', '零食茶饮', 1000, 15),
  seed('手扎高粱扫帚', '居家日用', 260),
  seed('粗陶茶壶', '厨房好物', 800, 9.9),
  // Subsidised for residents: users who sell for the mall (its partners) can't buy it, not even for points.
  seed('竹浆卷纸', '居家日用', 420),
  seed('双层便当盒', '厨房好物', 200, 29),
  seed('每日坚果大罐装', '零食茶饮', 980, 9.9),
  seed('抱抱熊', '母婴玩具', [1300, 2000, 3600], 19.9),
  seed('触屏针织手套', '文具出行', 560),
  seed('黄油曲奇铁盒', '零食茶饮', 760),
  seed('玫瑰手工皂', '居家日用', [320, 320, 360]),
  seed('小区地图拼图', '母婴玩具', 680),
  seed('泡沫洗手液', '居家日用', 380),
  seed('茉莉花茶', '零食茶饮', 660),
  seed('双耳搪瓷汤锅', '厨房好物', 1600, 39),
  seed('彩虹风筝', '母婴玩具', 600),
  seed('抗风长柄伞', '文具出行', 900, 19.9),
  seed('72%黑巧克力', '零食茶饮', 480),
  seed('防胀气奶瓶', '母婴玩具', 880),
  seed('三合钢菜刀', '厨房好物', 1400, 29),
  seed('加厚毛圈袜', '文具出行', 520),
  seed('迷你仙人掌', '居家日用', 420),
  seed('三档升降滑板车', '母婴玩具', 2600, 69),
];

/** A coupon that the points shop sells. */
interface CouponSeed {
  name: string;
  /** The discount in yuan; with `isRate`, the remaining price in tenths: 8.8 is 12% off. */
  off: number;
  isRate?: true;
  /** The minimum order, in yuan. */
  least: number;
  /** The category to which the coupon applies; without it, to all goods. */
  category?: string;
  /** The price in points, and the money to pay on top of them, in yuan. */
  points: number;
  price?: number;
  /** The demo resident has bought the coupon this many days ago. */
  had?: number;
}

export const couponsForPoints: CouponSeed[] = [
  { name: '积分兑换券', off: 10, least: 59, points: 200 },
  { name: '积分满减券', off: 30, least: 129, points: 500, price: 1, had: 40 },
  { name: '绿植花艺兑换券', off: 8, least: 39, category: '绿植花艺', points: 150, had: 3 },
  { name: '积分折扣券', off: 8.8, isRate: true, least: 99, points: 300 },
];
