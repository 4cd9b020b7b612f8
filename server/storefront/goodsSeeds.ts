// The storefront's goods in the demo data.

/** The spec groups of some goods, such as sizes or colours, with their values. */
type Specs = Record<string, string[]>;

/**
 * `seedGoods` turns one such item into a row of `goods` and a row of `skus` for each combination
 * of its specs. The order of the items matters: their running number `n` sets the sales, the stock
 * and the promotions, so an item put in the middle changes those of the later ones. 大米 comes after
 * twelve other items and has n = 12. Its third weight is option 2, and (12 + 2) % 5 = 4 makes that
 * weight start sold out.
 */
interface GoodsSeed {
  /** The type of the goods within their department, and the icon of that type. Both are empty for goods for points. */
  kind: string;
  /**
   * A file name without folder or extension: 'tulip' becomes `/images/types/tulip.png`. Goods for
   * points can leave it and `kind` empty because their departments are added by name alone,
   * without subtypes, and `seedGoods` reads neither field.
   */
  icon: string;
  /** The name of the goods' picture. */
  picture: string;
  /** The name of the goods, a space, and a short description. */
  title: string;
  /** `price` is in yuan, or in points. `old` is the struck-through price, always in yuan. */
  price: number;
  /**
   * Goes through `centsOf` for both kinds of goods, whereas `price` is multiplied by 100 only for
   * money. The desk plant for points therefore keeps its price of 800 as 800, but its 25 here is
   * an amount in yuan, which `shownGoods` gets back by dividing the stored value by 100.
   */
  old: number;
  /**
   * The measure word for one piece, such as 盒 or 把. It belongs to the goods and not to a variant,
   * so 大米 is sold by the 袋 whether the chosen weight is 5斤 or 20斤.
   */
  unit: string;
  /**
   * Without specs the goods get exactly one SKU, with an empty list of properties. With several
   * groups the numbers of values multiply: the running shoes have 2 colours and 6 sizes, which
   * makes 12 SKUs, all at the same price. In a lone group the order of the values sets the price,
   * as the first costs `price` and later ones more. A group with an empty list of values would
   * leave no combination, and so no SKU to buy.
   */
  specs?: Specs;
  /** Sold by the shop next door. */
  nextDoor?: boolean;
}

/**
 * The position of a department in its list ties it to its type: `addTypes` gets the departments in
 * this order, and `seedGoods` and the home tab look up ids and names by the same index. The first
 * five of `catalogue` are also the shortcuts on the home tab, so moving a department changes what
 * is shown there.
 */
interface Department {
  /**
   * Stored as the name of the type, but the home tab reads it from here.
   */
  name: string;
  /** The name of the department's icon. */
  picture: string;
  /**
   * For goods for money, each item here also creates one subtype from its `kind` and `icon`, and
   * `seedGoods` gives the item at index i the subtype at index i. Two items with the same `kind`
   * would thus get two subtypes of that name, rather than share one.
   */
  goods: GoodsSeed[];
}

/** The fields that all goods have. */
type RequiredFields = [
  kind: string,
  icon: string,
  picture: string,
  title: string,
  price: number,
  old: number,
  unit: string,
];

/**
 * Describes goods in the lists below. It answers a function, so that a second pair of parentheses can add what only
 * some goods have: `seed('大米', …)({ 重量: ['5斤', '10斤'] }, NEXT_DOOR)`
 */
const seed =
  (...[kind, icon, picture, title, price, old, unit]: RequiredFields) =>
  (specs?: Specs, nextDoor = false) => ({ kind, icon, picture, title, price, old, unit, specs, nextDoor });

/**
 * Lets finished items and bare `seed(…)` calls stand side by side in the lists. An item that was
 * called a second time is already an object and is taken as it is; a bare one is called here
 * without arguments, and so gets no specs and belongs to the estate's own shop. The order of the
 * items is kept, which the pairing with subtypes relies on.
 */
const department = (
  name: string,
  picture: string,
  ...goods: (GoodsSeed | ((specs?: Specs) => GoodsSeed))[]
): Department => ({
  name,
  picture,
  // Without the second parentheses, an item is still a function.
  goods: goods.map((item) => (typeof item === 'function' ? item() : item)),
});

/**
 * Shared by the apples and the oranges. As it is the only group, each step costs 40 % of the base
 * price more, rounded to whole yuan. The apples at 29.9 yuan (2990 cents) add round(11.96) = 12
 * and round(23.92) = 24 yuan, which gives 29.9, 41.9 and 53.9. In a seckill they start at 2090
 * cents and add 8 and 17 yuan: 20.9, 28.9 and 37.9.
 */
const weights = { 规格: ['3斤装', '5斤装', '10斤装'] };
/** For goods that the shop next door sells. */
const NEXT_DOOR = true;

/** Goods of the estate's own shop and the one next door, by department. */
export const catalogue: Department[] = [
  department(
    '时令果蔬',
    'red-apple',
    seed('苹果梨', 'red-apple', 'apple', '红富士苹果 脆甜多汁，产地直发', 29.9, 42, '箱')(weights),
    seed('柑橘橙柚', 'tangerine', 'orange', '赣南脐橙 皮薄肉厚，手剥不脏', 25.8, 36, '箱')(weights),
    seed('葡萄提子', 'grapes', 'grapes', '阳光葡萄 一口爆汁，冷链到家', 39.9, 58, '盒'),
    seed(
      '草莓蓝莓',
      'strawberry',
      'strawberry',
      '奶油草莓 当天采摘，盒盒挑过',
      32,
      45,
      '盒',
    )(undefined, NEXT_DOOR),
    seed('香蕉菠萝', 'banana', 'banana', '高山香蕉 自然熟，软糯香甜', 12.8, 18, '把'),
    seed('瓜类', 'watermelon', 'watermelon', '麒麟西瓜 沙瓤少籽，坏了包赔', 28, 39, '个'),
    seed('叶菜', 'leafy-green', 'greens', '有机菜心 现摘现送，一把半斤', 5.9, 8, '把')(undefined, NEXT_DOOR),
    seed('根茎菜', 'carrot', 'carrot', '沙地胡萝卜 生吃也甜，三斤装', 6.8, 9.9, '袋'),
    seed('番茄茄果', 'tomato', 'tomato', '普罗番茄 沙瓤多汁，小时候的味道', 15.8, 22, '箱'),
    seed('菌菇', 'brown-mushroom', 'mushroom', '鲜香菇 肉厚柄短，炖汤提鲜', 9.9, 15, '盒'),
    seed('玉米豆类', 'ear-of-corn', 'corn', '水果玉米 可以生吃，六根装', 16.9, 25, '袋'),
    seed('葱姜蒜', 'garlic', 'garlic', '紫皮大蒜 颗颗饱满，耐放不发芽', 8.8, 12, '袋'),
  ),
  department(
    '米面粮油',
    'cooked-rice',
    seed(
      '大米',
      'cooked-rice',
      'rice',
      '东北大米 当年新米，颗颗饱满',
      59,
      79,
      '袋',
    )({ 重量: ['5斤', '10斤', '20斤'] }),
    seed('杂粮', 'peanuts', 'grains', '花生红豆杂粮包 一天一小袋', 29.9, 39, '袋'),
    seed('面条', 'steaming-bowl', 'noodles', '手擀面 劲道爽滑，久煮不烂', 12.9, 18, '包'),
    seed(
      '水饺点心',
      'dumpling',
      'dumplings',
      '手工水饺 现包现冻，一袋四十个',
      26.8,
      35,
      '袋',
    )({
      馅料: ['三鲜', '荠菜猪肉', '香菇鸡蛋'],
    }),
    seed('食用油', 'olive', 'oil', '初榨橄榄油 冷压一遍，凉拌正好', 68, 98, '瓶'),
    seed(
      '蜂蜜',
      'honey-pot',
      'honey',
      '森林土蜂蜜 自家蜂场现摇',
      39.9,
      58,
      '瓶',
    )({ 规格: ['500克', '1000克'] }),
  ),
  department(
    '面包乳品',
    'croissant',
    seed('面包', 'bread', 'bread', '早餐面包篮 法棍、吐司、可颂一次配齐', 26.8, 36, '篮'),
    seed('可颂', 'croissant', 'croissant', '黄油可颂 清晨现烤，四个装', 19.9, 28, '盒'),
    seed('牛奶', 'glass-of-milk', 'milk', '鲜牛奶 每天清晨送到门口', 9.9, 13, '瓶'),
    seed('奶酪', 'cheese-wedge', 'cheese', '原制奶酪块 切片就能夹面包', 22, 32, '块'),
    seed(
      '鸡蛋',
      'egg',
      'eggs',
      '农家土鸡蛋 当日捡当日送',
      32.8,
      42,
      '盒',
    )({ 数量: ['15枚', '30枚'] }, NEXT_DOOR),
    seed(
      '蛋糕',
      'shortcake',
      'cake',
      '草莓奶油蛋糕 提前一天预订',
      88,
      118,
      '个',
    )({ 尺寸: ['6寸', '8寸'], 口味: ['草莓', '芒果', '巧克力'] }),
  ),
  department(
    '居家日用',
    'lotion-bottle',
    seed(
      '收纳',
      'basket',
      'wicker',
      '手编藤篮 野餐收纳两用，提着就能出门',
      59.9,
      79,
      '件',
    )({ 颜色: ['原木色', '蜜糖色', '深咖色'], 尺寸: ['小号', '中号', '大号'] }),
    seed('清洁', 'sponge', 'sponge', '洗碗海绵 不伤锅，十块装', 9.9, 15, '包'),
    seed('洗护', 'lotion-bottle', 'lotion', '桂花洗手液 泡沫细腻，温和不干', 18.8, 26, '瓶'),
    seed('香皂', 'soap', 'handsoap', '花香手工皂礼篮 温和洁净，三块装', 36, 50, '篮'),
    seed('口腔', 'toothbrush', 'brushes', '软毛牙刷 刷头小，牙龈不疼', 15.9, 22, '套'),
    seed('纸品', 'roll-of-paper', 'tissue', '竹浆卷纸 湿水不破，十二卷', 24.9, 36, '提'),
    seed(
      '雨具',
      'umbrella',
      'raincoat',
      '晴雨两用伞 一键收合，抗风骨架',
      49,
      69,
      '把',
    )({ 颜色: ['藏青', '酒红', '浅灰'] }),
  ),
  department(
    '厨房用具',
    'teapot',
    seed('茶壶', 'teapot', 'kettle', '粗陶茶壶 保温出水快，送两只小杯', 69, 128, '把'),
    seed(
      '咖啡杯',
      'hot-beverage',
      'coffee',
      '手冲咖啡杯 杯壁厚，拿着不烫',
      25,
      49,
      '只',
    )({ 颜色: ['米白', '墨绿'] }),
    seed('锅具', 'cooking', 'pan', '不粘平底锅 煎蛋不用油', 79, 129, '口')({ 直径: ['24厘米', '28厘米'] }),
    seed('刀具', 'kitchen-knife', 'knife', '厨房三德刀 一刀多用，附磨刀石', 58, 88, '把'),
    seed('筷子', 'chopsticks', 'chopsticks', '鸡翅木筷子 无漆无蜡，十双', 19.9, 30, '盒'),
    seed('饭盒', 'bento-box', 'bento', '分格饭盒 菜汤不串味，微波可热', 35, 49, '只'),
  ),
  department(
    '花草绿植',
    'potted-plant',
    seed('观叶', 'potted-plant', 'monstera', '阳台绿植 三盆装，随盆送营养土', 45, 60, '组'),
    seed('多肉', 'cactus', 'cactus', '仙人掌小盆栽 半个月浇一次水', 15, 22, '盆'),
    seed(
      '郁金香',
      'tulip',
      'tulips',
      '郁金香种球 十球装，种下就开',
      29,
      45,
      '袋',
    )({ 花色: ['粉', '黄', '混色'] }),
    seed('向日葵', 'sunflower', 'sunflower', '向日葵鲜花 五枝一束，能开一周', 26, 38, '束'),
    seed(
      '鲜花',
      'bouquet',
      'bouquet',
      '鲜花周配 每周一束，花材随季节更换',
      29.9,
      39.9,
      '束',
    )(undefined, NEXT_DOOR),
    seed('风信子', 'hyacinth', 'hyacinth', '风信子水培 送玻璃瓶，闻香入睡', 18, 28, '盆'),
    seed('香草', 'herb', 'herbs', '薄荷罗勒 剪一把就能做菜', 12, 18, '盆'),
  ),
  department(
    '服饰鞋包',
    'scarf',
    seed(
      '围巾',
      'scarf',
      'scarf',
      '羊毛围巾 不扎脖子，两面可戴',
      79,
      149,
      '条',
    )({ 颜色: ['大红', '驼色', '灰蓝'] }),
    seed('手套', 'gloves', 'gloves', '加绒手套 指尖能点手机', 25, 39, '双'),
    seed(
      '袜子',
      'socks',
      'stockings',
      '纯棉中筒袜 五双装，不勒脚',
      29,
      45,
      '包',
    )({ 尺码: ['35-39', '40-44'] }),
    seed(
      '运动鞋',
      'running-shoe',
      'sneakers',
      '轻便跑鞋 一只不到半斤',
      159,
      239,
      '双',
    )({ 颜色: ['白', '黑'], 尺码: ['37', '38', '39', '40', '41', '42'] }),
    seed('帽子', 'womans-hat', 'hat', '宽檐草帽 可以折起来放进包里', 39, 59, '顶'),
    seed(
      '双肩包',
      'backpack',
      'schoolbag',
      '护脊书包 反光条，雨天不湿书',
      129,
      189,
      '个',
    )({ 颜色: ['蓝', '粉', '绿'] }),
    seed('手提包', 'handbag', 'handbag', '通勤手提包 放得下一把伞一个水杯', 99, 158, '个'),
    seed(
      '外套',
      'coat',
      'jacket',
      '防风外套 袖口收紧，口袋很深',
      199,
      299,
      '件',
    )({ 尺码: ['S', 'M', 'L', 'XL'] }),
  ),
  department(
    '母婴玩具',
    'teddy-bear',
    seed(
      '奶瓶',
      'baby-bottle',
      'bottle',
      '宽口奶瓶 好冲好洗，不胀气',
      58,
      88,
      '只',
    )({ 容量: ['160毫升', '240毫升'] }),
    seed('毛绒', 'teddy-bear', 'bear', '毛绒小熊 可以整只机洗', 49, 79, '只'),
    seed('益智', 'puzzle-piece', 'puzzle', '木质拼图 一百片，边角圆润', 32, 45, '盒'),
    seed('风筝', 'kite', 'kite', '燕子风筝 微风就能飞，送线轮', 28, 40, '只'),
    seed('套娃', 'nesting-dolls', 'dolls', '木质套娃 五层手绘，从大到小排排坐', 45, 68, '套'),
    seed('球类', 'soccer-ball', 'football', '儿童足球 四号球，送打气筒', 55, 79, '个'),
  ),
  department(
    '数码家电',
    'headphone',
    seed(
      '耳机',
      'headphone',
      'headphones',
      '头戴耳机 戴一下午也不夹头',
      139,
      199,
      '副',
    )({ 颜色: ['白', '黑'] }),
    seed('相机', 'camera', 'camera', '入门相机 自动挡就能拍好看', 899, 1199, '台'),
    seed('台灯', 'light-bulb', 'readinglight', '护眼台灯 三档亮度，不闪不晃', 89, 139, '盏'),
    seed('收音机', 'radio', 'radio', '老人收音机 按键大，声音响', 66, 99, '台'),
    seed('手电', 'flashlight', 'torch', '强光手电 停电楼道都用得上', 29, 45, '支'),
    seed('闹钟', 'alarm-clock', 'alarm', '双铃闹钟 叫得醒也吵不到邻居', 35, 52, '只'),
    seed('电池', 'battery', 'charger', '充电电池 四节带充电座', 49, 72, '套'),
  ),
  department(
    '文具图书',
    'books',
    seed('本子', 'notebook-with-decorative-cover', 'diary', '手账本 精装，纸厚不透墨', 28, 42, '本'),
    seed('铅笔', 'pencil', 'pencils', '原木铅笔 好削不断芯，十二支', 9.9, 15, '盒')({ 硬度: ['HB', '2B'] }),
    seed('毛笔', 'paintbrush', 'brushset', '书法毛笔 初学三支装，送笔帘', 39, 58, '套'),
    seed('颜料', 'artist-palette', 'paints', '水彩颜料 二十四色，可水洗', 45, 66, '盒'),
    seed('图书', 'books', 'novels', '睡前故事三册 拼音大字，爷爷奶奶也能读', 49, 78, '套'),
    seed('剪刀', 'scissors', 'scissors', '安全剪刀 圆头不伤手', 7.9, 12, '把'),
    seed(
      '地球仪',
      'globe-showing-asia-australia',
      'globe',
      '发光地球仪 白天看国家，晚上看星座',
      79,
      119,
      '个',
    ),
  ),
];

/** Goods for points. The names of their departments have a space, at which the app breaks them into two lines. */
export const pointsCatalogue: Department[] = [
  department(
    '好物 推荐',
    '',
    seed('', '', 'gift-plant', '桌面绿植 带盆带土，放哪儿都好看', 800, 25, '盆'),
    seed('', '', 'gift-soap', '花香手工皂礼篮 温和洁净', 360, 36, '篮'),
    seed('', '', 'gift-bag', '折叠购物袋 叠起来只有巴掌大', 120, 12, '个')({ 颜色: ['绿', '蓝'] }),
    seed('', '', 'gift-bear', '环保小熊 填充物来自回收塑料瓶', 1200, 49, '只'),
  ),
  department(
    '居家 常备',
    '',
    seed('', '', 'gift-towel', '纯棉毛巾 三条装，吸水不掉毛', 500, 30, '套')({ 颜色: ['米白', '浅蓝'] }),
    seed('', '', 'gift-umbrella', '晴雨两用伞 抗风骨架', 900, 49, '把'),
    seed('', '', 'gift-torch', '强光手电 停电也不慌', 600, 29, '支'),
  ),
  department(
    '厨房 帮手',
    '',
    seed('', '', 'gift-cup', '陶瓷马克杯 杯壁厚，保温久', 450, 25, '只'),
    seed('', '', 'gift-rice', '东北新米 五斤装', 900, 42, '袋'),
    seed('', '', 'gift-lunch', '分格饭盒 带饭不串味', 700, 35, '只'),
  ),
  department(
    '孩子 喜欢',
    '',
    seed('', '', 'gift-book', '垃圾分类绘本 和孩子一起读', 260, 22, '本'),
    seed('', '', 'gift-game', '木质拼图 一百片', 550, 32, '盒'),
  ),
];
