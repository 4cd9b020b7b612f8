/*
 * Holds the category trees with which three merchants' shops start, as plain data built once when
 * the module loads. Nested calls of `category` form each tree: the innermost run first, and their
 * results are passed as the last arguments of the level above, so the order of arguments is the
 * order of siblings. The fruit and rice shops go three levels deep, while the florist has two, and
 * some of its first-level categories have nothing below them. Keys of `adverts` have to repeat the
 * name of a first-level category exactly, so renaming 米面 means changing both places. Picture names
 * may repeat within a shop, as 'tangerine' does for 当季水果 and 蜜橘.
 */
import { category, type Adverts, type Category } from './categories';

/** The categories by which a merchant sorts the goods of the shop; those of the mall are independent of them. */
interface ShopCategories {
  /**
   * The id of the shop that owns these categories. It has to be stated because the position in
   * `shopShelves` says nothing about it: the first entry belongs to shop 3, the second to shop 1
   * and the third to shop 2. The number has to agree with the place of the shop in `seededShops`,
   * where counting starts at 0 with the mall itself, so 3 is the fourth entry there, 橙子家果铺. The
   * same ids are keys of the chats, the home pages and the looks of the about pages, and `mch` of
   * the stores, so a shop can't be renumbered here alone.
   */
  mch: number;
  /** The folder of their pictures in `/images/mall/shelves`. */
  folder: string;
  /** Each `category` has a name, a picture and the categories below it. */
  categories: Category[];
  /** The pictures above the goods of first-level categories, by the category's name. */
  adverts: Adverts;
}

/** Names of categories are unique within a shop, as the seeds of goods refer to them by name. */
export const shopShelves: ShopCategories[] = [
  {
    mch: 3, // the fruit shop
    folder: 'orchard',
    adverts: { 当季水果: ['winter'], 果篮礼盒: ['baskets'], 鲜榨果汁: ['juice'] },
    categories: [
      category(
        '当季水果',
        'tangerine',
        category(
          '柑橘香梨',
          'citrus',
          category('蜜橘', 'tangerine'),
          category('柠檬', 'lemon'),
          category('香梨', 'pear'),
        ),
        category(
          '莓果葡萄',
          'berries',
          category('草莓', 'strawberry'),
          category('蓝莓', 'blueberries'),
          category('葡萄', 'grapes'),
        ),
        category(
          '热带水果',
          'tropics',
          category('菠萝', 'pineapple'),
          category('芒果', 'mango'),
          category('香蕉', 'banana'),
        ),
        category(
          '瓜果桃李',
          'melons',
          category('西瓜', 'watermelon'),
          category('桃子', 'peach'),
          category('樱桃', 'cherries'),
        ),
        category(
          '脆甜爽口',
          'crisp',
          category('苹果', 'green-apple'),
          category('奇异果', 'kiwi-fruit'),
          category('蜜瓜', 'melon'),
        ),
      ),
      category(
        '果篮礼盒',
        'fruit-basket',
        category(
          '探望送礼',
          'visits',
          category('探望果篮', 'fruit-basket'),
          category('长辈果篮', 'ribbon-basket'),
        ),
        category(
          '过节礼盒',
          'holidays',
          category('年货礼盒', 'orange-box'),
          category('柑橘礼盒', 'citrus-box'),
          category('樱桃礼盒', 'cherry-box'),
        ),
      ),
      category(
        '鲜切果盘',
        'cut-fruit',
        category('一个人吃', 'for-one', category('水果杯', 'fruit-cup'), category('三拼果切', 'fruit-box')),
        category('一桌人吃', 'for-many', category('聚会果盘', 'cut-fruit'), category('宴席果盘', 'banquet')),
      ),
      category(
        '鲜榨果汁',
        'orange-juice',
        category('纯果汁', 'juices', category('橙汁', 'orange-juice'), category('西瓜汁', 'melon-juice')),
        category('果茶冰沙', 'fruit-teas', category('柠檬茶', 'lemon-tea'), category('芒果冰沙', 'smoothie')),
      ),
      category(
        '坚果干货',
        'chestnut',
        category('带壳坚果', 'shells', category('板栗', 'chestnut'), category('花生', 'peanuts')),
        category(
          '晒干的果子',
          'dried',
          category('芒果干', 'dried-mango'),
          category('椰子片', 'coconut'),
          category('小青柑', 'citrus-tea'),
        ),
      ),
      category(
        '蜂蜜果酱',
        'honey-pot',
        category('橙园蜂蜜', 'honeys', category('橙花蜜', 'honey-pot'), category('蜂巢蜜', 'honeycomb')),
        category('手熬果酱', 'jams', category('草莓酱', 'strawberry-jam'), category('橘皮酱', 'marmalade')),
      ),
      category(
        '有机蔬菜',
        'leafy-green',
        category('叶菜瓜茄', 'greens', category('青菜', 'leafy-green'), category('番茄', 'tomato')),
        category(
          '根茎菌菇',
          'roots',
          category('胡萝卜', 'carrot'),
          category('红薯', 'sweet-potato'),
          category('蘑菇', 'mushroom'),
        ),
      ),
    ],
  },
  {
    mch: 1, // the rice shop
    folder: 'pantry',
    adverts: { 米面: ['milled'], 油盐酱醋: ['pressed'] },
    categories: [
      category(
        '米面',
        'cooked-rice',
        category('当周碾的米', 'rices', category('大米', 'rice-sack'), category('糯米', 'rice-ball')),
        category('石磨面', 'flours', category('面粉', 'flour'), category('挂面', 'noodles')),
      ),
      category(
        '杂粮',
        'beans',
        category('各色豆子', 'pulses', category('红豆', 'beans'), category('黄豆', 'soybeans')),
        category('粗粮', 'grains', category('小米', 'millet'), category('玉米碴', 'ear-of-corn')),
      ),
      category(
        '油盐酱醋',
        'oil',
        category('现榨油', 'oils', category('花生油', 'oil'), category('葵花籽油', 'sunflower-oil')),
        category(
          '调味',
          'seasoning',
          category('盐和酱油', 'salt'),
          category('芝麻酱', 'sesame'),
          category('干辣椒', 'hot-pepper'),
        ),
      ),
    ],
  },
  {
    mch: 2, // the florist
    folder: 'florist',
    adverts: {},
    categories: [
      category('花束', 'bouquet', category('送人的花', 'roses'), category('单枝花材', 'tulip')),
      category('盆栽', 'hibiscus', category('开花的', 'hibiscus'), category('看叶子的', 'potted-plant')),
      category('多肉和小草', 'cactus'),
      category('花瓶和布置', 'amphora'),
    ],
  },
];
