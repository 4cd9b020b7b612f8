/** A category of goods, of the mall or of a merchant's shop. */
export interface Category {
  /**
   * Also serves as a lookup key, so it has to match other seeds character for character. `addTree`
   * in fill.ts picks the advert with `adverts[name]`: 水果生鲜 gets the picture "morning" and no page,
   * while a name without an entry gets an empty advert and link. It passes no adverts to the
   * levels below, so an entry for a subcategory would have no effect. The keys of the goods'
   * shelves, such as 香皂洗手液 in cleaning.ts, are looked up by name too; whoever changes a name here
   * must change it there as well.
   */
  name: string;
  /** The file name of its picture. */
  picture: string;
  /** The categories of the next level. */
  below: Category[];
}

/**
 * Builds one node of the tree; nested calls give the levels. The rest parameter makes `below` an
 * empty array when no subcategories are passed, and that is where the recursion of `addTree` ends.
 * The order of the arguments is the order in which siblings are inserted. A picture's name also
 * becomes a folder for the wide pictures further down: 柑橘苹果, under "red-apple" and "tangerine",
 * gets `categories/red-apple/tangerine/tangerine.png`, but its small picture is just
 * `cats/tangerine.png`. So a new picture for a parent changes the wide paths of everything below
 * it, and those files have to move along.
 */
export const category = (name: string, picture: string, ...below: Category[]): Category => ({
  name,
  picture,
  below,
});

/**
 * The pictures above the goods of first-level categories, and the page to which each links; without a page, it links to
 * the category's goods.
 */
export type Adverts = Record<string, [picture: string, page?: string]>;

/** `page_id` is the index of a page in `templates` (mallPages.ts), `id` a topic's position in topics.ts, from 1. */
export const adverts: Adverts = {
  水果生鲜: ['morning'],
  粮油调味: ['hotpot', '/pages/mall-index/mall-index?page_id=3'],
  零食茶饮: ['newyear', '/pages/mall-index/mall-index?page_id=1'],
  厨房好物: ['cooking', '/pages/topic/topic?id=6'],
  绿植花艺: ['flowers', '/pages/topic/topic?id=4'],
};

/** The mall's categories in three levels; goods are in the last one. */
export const categories = [
  category(
    '水果生鲜',
    'red-apple',
    category(
      '当季水果',
      'tangerine',
      category('柑橘苹果', 'tangerine'),
      category('莓果', 'strawberry'),
      category('热带瓜果', 'pineapple'),
    ),
    category('新鲜蔬菜', 'leafy-green', category('菌菇玉米', 'ear-of-corn'), category('瓜菜根茎', 'carrot')),
    category('蛋奶水产', 'egg', category('鸡蛋', 'nest-with-eggs'), category('鱼虾', 'shrimp')),
    category('果篮', 'full-basket', category('送礼果篮', 'full-basket'), category('鲜切果盘', 'melon')),
  ),
  category(
    '粮油调味',
    'cooked-rice',
    category(
      '米面杂粮',
      'sheaf-of-rice',
      category('大米', 'cooked-rice'),
      category('杂粮', 'beans'),
      category('面粉面条', 'steaming-bowl'),
    ),
    category(
      '油盐酱醋',
      'salt',
      category('食用油', 'olive'),
      category('酱料', 'hot-pepper'),
      category('盐和香料', 'garlic'),
    ),
    category('方便速食', 'dumpling', category('水饺面点', 'dumpling')),
  ),
  category(
    '零食茶饮',
    'cookie',
    category(
      '坚果糖果',
      'peanuts',
      category('坚果', 'peanuts'),
      category('糖果巧克力', 'candy'),
      category('果干', 'mango'),
    ),
    category('饼干糕点', 'cookie', category('饼干', 'cookie'), category('糕点', 'moon-cake')),
    category(
      '冲饮',
      'hot-beverage',
      category('蜂蜜', 'honey-pot'),
      category('茶和咖啡', 'hot-beverage'),
      category('鲜榨果汁', 'cup-with-straw'),
      category('果酱', 'bread'),
    ),
    category('年货', 'red-paper-lantern', category('年货礼盒', 'wrapped-gift')),
  ),
  category(
    '厨房好物',
    'shallow-pan-of-food',
    category('锅具', 'pot-of-food', category('汤锅', 'pot-of-food'), category('煎锅', 'cooking')),
    category('茶具餐具', 'teapot', category('茶壶杯子', 'teapot'), category('便当盒', 'bento-box')),
    category('刀具', 'kitchen-knife', category('菜刀', 'kitchen-knife')),
  ),
  category(
    '家居布艺',
    'couch-and-lamp',
    category('家纺', 'towels', category('床品', 'bed'), category('毛巾', 'towels')),
    category('家具灯饰', 'desk-lamp', category('桌椅沙发', 'chair'), category('灯和蜡烛', 'desk-lamp')),
    category(
      '居家日用',
      'umbrella',
      category('雨伞', 'umbrella'),
      category('收纳', 'basket'),
      category('文具箱包', 'backpack'),
    ),
    category('居家衣物', 't-shirt', category('T恤运动衫', 't-shirt')),
  ),
  category(
    '绿植花艺',
    'potted-plant',
    category(
      '盆栽',
      'cactus',
      category('绿植', 'potted-plant'),
      category('多肉', 'cactus'),
      category('开花盆栽', 'hibiscus'),
    ),
    category(
      '鲜花',
      'tulip',
      category('花束', 'bouquet'),
      category('年宵花', 'hyacinth'),
      category('花瓶花器', 'amphora'),
    ),
  ),
  category(
    '母婴玩具',
    'teddy-bear',
    category(
      '玩具',
      'puzzle-piece',
      category('毛绒玩具', 'teddy-bear'),
      category('益智玩具', 'puzzle-piece'),
    ),
    category('户外玩耍', 'kick-scooter', category('滑板车风筝', 'kite')),
    category('喂养', 'baby-bottle', category('奶瓶', 'baby-bottle')),
  ),
  category(
    '清洁洗护',
    'lotion-bottle',
    category('个人洗护', 'soap', category('香皂洗手液', 'soap'), category('口腔', 'toothbrush')),
    category('家庭清洁', 'sponge', category('纸品', 'roll-of-paper'), category('清洁工具', 'broom')),
  ),
  category(
    '宠物用品',
    'paw-prints',
    category('宠物零食', 'bone', category('狗零食', 'bone'), category('猫零食', 'fish')),
    category('宠物玩具', 'yarn', category('猫玩具', 'yarn')),
  ),
  category(
    '冬日暖物',
    'scarf',
    category('围巾手套', 'gloves', category('围巾', 'scarf'), category('手套', 'gloves')),
    category(
      '冬装',
      'coat',
      category('外套', 'coat'),
      category('袜子', 'socks'),
      category('靴子', 'hiking-boot'),
    ),
    category('冰雪', 'snowflake', category('冰雪玩具', 'sled')),
  ),
  category(
    '生活服务',
    'spiral-calendar',
    category(
      '预约',
      'spiral-calendar',
      category('住宿出游', 'house-with-garden'),
      category('上门服务', 'broom'),
      category('到店服务', 'scissors'),
    ),
    category('卡券', 'ticket', category('电子券', 'admission-tickets')),
  ),
];
