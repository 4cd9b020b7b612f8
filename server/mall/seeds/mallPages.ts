import { forms } from './forms';
import { appName } from '@/resources/base/operator';
import type { Place } from '@/resources/mall/pages/cube';
import type { GoodsModule, ModuleKind, Modules, SaleModule } from '@/resources/mall/pages/template';

/**
 * Parts of a page whose content changes, such as goods and coupons. For these, a template only has the wanted selection
 * and the look; `pages/template.ts` finds the content when a user opens the page. All other parts have fixed content.
 */
export interface WantedContent {
  /** A menu with these links, or with one for each type of sale ('sales'). */
  nav: Omit<Modules['nav'], 'navs'> & { navs: Modules['nav']['navs'] | 'sales' };
  /** The best-selling goods of some categories: `from` has the categories by the name of their tab. */
  goods: Omit<GoodsModule, 'list' | 'catList'> & { from: Record<string, string[]> };
  'flash-sale': Omit<SaleModule, 'list'>;
  miaosha: Omit<SaleModule, 'list'>;
  coupon: Omit<Modules['coupon'], 'coupon_list'>;
  /** The most-read topics with the tags `from`, or of all; several tags become tabs. `most` is their maximum number. */
  topic: { from?: string[]; most?: number };
  /** The nearest stores. */
  store: Omit<Modules['store'], 'list'> & { most?: number };
  /** The shops of merchants. */
  mch: { most: number };
  /** The nearest store on a map. */
  map: Pick<Modules['map'], 'height'>;
  /** A form to fill in, by its id. */
  form: { form: number };
  /** All parts of another page, by its index in `templates`. */
  module: { page: number };
}

type Part = {
  [Kind in ModuleKind]: {
    id: Kind;
    data: Kind extends keyof WantedContent ? WantedContent[Kind] : Modules[Kind];
  };
}[ModuleKind];

/** A page of the mall that its operator has put together from parts. */
export interface Template {
  title: string;
  /** The parts of each tab by its name; a page with one tab doesn't show the name. */
  tabs: Record<string, Part[]>;
}

interface Context {
  /** The key of the mall's colours, "classic-red" or "fresh-green": some pictures exist in both. */
  theme: string;
  /** Finds the id of a category by its name; 0 if it was deleted. */
  category: (name: string) => number;
}

const picture = (name: string) => `/images/mall/home/${name}.png`;
const linkTo = (url: string) => ({ open_type: 'navigate', url });
const linkToPage = (id: number) => linkTo(`/pages/mall-index/mall-index?page_id=${id}`);
type Link = ReturnType<typeof linkTo>;

// A link to a category that was deleted is undefined, and so are the tiles, banners and areas with such a link:
// `existing` leaves them out.
const existing = <Tile>(...tiles: (Tile | undefined)[]) => tiles.filter((tile) => tile !== undefined);
const tile = (name: string, file: string, link?: Link) => link && { name, pic_url: picture(file), ...link };
const banner = (title: string, file: string, link?: Link) =>
  link && { title, pic_url: picture(file), ...link };
/** An area of a picture with a link of its own; its position is in percent. */
const hotspot = (place: Place, link?: Link) =>
  link && { ...place, link: { open_type: link.open_type, value: link.url } };
/**
 * The data of a part 'rubik': one to four pictures that form a block. `style` is their arrangement, the usual one for
 * their number.
 */
function cube(...tiles: ReturnType<typeof tile>[]) {
  const list = existing(...tiles);
  return { style: list.length, list };
}

/** A heading between parts; with `url` it has an arrow, and opens that page. */
export const heading = (title: string, url?: string): Extract<Part, { id: 'link' }> => ({
  id: 'link',
  data: {
    title,
    color: '#222227',
    background: 'transparent',
    fontSize: 36,
    ...(url && { link: linkTo(url), arrowsSwitch: true }),
  },
});

/** The categories under "推荐", the first tab of goods on the mall's home. */
const recommended = ['当季水果', '汤锅', '围巾手套', '坚果糖果', '年货', '鲜花'];
/** The categories of the further tabs. */
const popular = [
  '水果生鲜',
  '粮油调味',
  '厨房好物',
  '家居布艺',
  '绿植花艺',
  '零食茶饮',
  '母婴玩具',
  '清洁洗护',
  '宠物用品',
  '冬日暖物',
];

/** The ids of pages: their indexes in `templates`. `FORMS` leads to all forms; the page of each form follows it. */
const [SEASON, DEALS, HOTPOT, GUIDE, FORMS] = [1, 2, 3, 4, 5];

/** A page for each form that users can fill in. */
const formPages = Object.entries(forms).map(([form, { name, picture: file }]): Template => ({
  title: name,
  tabs: {
    [name]: [
      { id: 'banner', data: { height: 212, banners: [{ title: name, pic_url: picture(file) }] } },
      { id: 'form', data: { form: Number(form) } },
      heading('我提交过的表单', '/plugins/diy/list/list'),
    ],
  },
}));
/** The page that leads to all forms. */
const formsOverview: Template = {
  title: '邻里服务台',
  tabs: {
    邻里服务台: Object.values(forms).map(({ name, picture: file }, index) => ({
      id: 'rubik' as const,
      data: { height: 212, ...cube(tile(name, file, linkToPage(FORMS + 1 + index))) },
    })),
  },
};

/** The mall's pages by their ids; the first is its home. */
export const templates = ({ theme, category }: Context): Template[] => {
  /** A link to a page for the category with this name. */
  const categoryLink = (page: string, name: string) => {
    const id = category(name);
    return id ? linkTo(`/pages/${page}?cat_id=${id}`) : undefined;
  };
  const goodsLink = (name: string) => categoryLink('goods/list', name);
  /** An icon of a menu; without a link it opens the category that it is named after. */
  const menuEntry = (name: string, file: string, link = categoryLink('cats/cats', name)) =>
    link && { name, icon_url: picture(`to-${file}`), link_url: link.url, open_type: link.open_type };

  return [
    {
      title: '邻里商城',
      tabs: {
        首页: [
          {
            id: 'app-nav-bar',
            // Style 4: a title with a link, and a search. Links in this part have their kind in `openType`.
            data: { style: 4, placeholder: '搜索商品', link: { ...linkToPage(GUIDE), openType: 'navigate' } },
          },
          {
            id: 'banner',
            data: {
              height: 288,
              banners: existing(
                banner('邻里年货节', `festival-${theme}`, linkToPage(SEASON)),
                banner('今晚吃暖锅', 'banner-hotpot', linkToPage(HOTPOT)),
                banner('清晨到店的水果', 'banner-morning', goodsLink('水果生鲜')),
              ),
            },
          },
          {
            id: 'nav',
            data: {
              navs: existing(
                menuEntry('水果生鲜', 'fresh'),
                menuEntry('粮油调味', 'pantry'),
                menuEntry('厨房好物', 'kitchen'),
                menuEntry('家居布艺', 'home'),
                menuEntry('绿植花艺', 'plants'),
                menuEntry('零食茶饮', 'snacks'),
                menuEntry('母婴玩具', 'family'),
                menuEntry('清洁洗护', 'cleaning'),
                menuEntry('快速选购', 'quick', linkTo('/pages/quick-shop/quick-shop')),
                menuEntry('满减专区', 'reduce', linkTo('/pages/full_reduce/index/index')),
              ),
            },
          },
          { id: 'coupon', data: { style: 2, receiveTip: '领取' } }, // 2: on a white card
          {
            id: 'rubik',
            data: cube(
              tile('冬日暖锅', 'cube-hotpot', linkToPage(HOTPOT)),
              tile('今日特惠', 'cube-deals', linkToPage(DEALS)),
              tile('快乐小厨', 'cube-topics', linkTo('/pages/topic/list')),
            ),
          },
          heading('街坊都在买', '/pages/goods/list'),
          {
            id: 'goods',
            data: {
              listStyle: 2, // two columns
              catPosition: 'top',
              catStyle: 1, // the open tab is underlined
              from: { 推荐: recommended, ...Object.fromEntries(popular.map((name) => [name, [name]])) },
            },
          },
          heading('生活专题', '/pages/topic/list'),
          { id: 'topic', data: { most: 3 } },
          {
            id: 'rubik',
            data: cube(
              tile('邻里服务台', 'cube-forms', linkToPage(FORMS)),
              tile('冬日暖物', 'cube-winter', goodsLink('冬日暖物')),
              tile('年宵花', 'year-flowers', goodsLink('绿植花艺')),
              tile('新邻居指南', 'cube-guide', linkToPage(GUIDE)),
            ),
          },
          heading('附近门店'),
          { id: 'store', data: { most: 3 } },
          heading('街坊开的店'),
          { id: 'mch', data: { most: 6 } },
        ],
      },
    },
    {
      title: '邻里年货节',
      tabs: {
        年货专场: [
          {
            id: 'app-nav-bar',
            // Style 1: only a title; `hasMallSetting` 0: in these colours, not the mall's.
            data: { style: 1, hasMallSetting: 0, color: '#ffffff', backgroundColor: 'transparent' },
          },
          // Position 2: at the top, in the middle.
          { id: 'background', data: { backgroundPicUrl: picture(`season-${theme}`), position: 2 } },
          {
            id: 'popup-ad',
            data: { list: existing(tile('年货', 'popup-gift', goodsLink('年货'))) },
          },
          {
            id: 'rubik',
            data: cube(
              tile('送长辈', 'year-parents', goodsLink('果篮')),
              tile('摆上桌', 'year-table', goodsLink('坚果糖果')),
              tile('添新绿', 'year-flowers', goodsLink('年宵花')),
              tile('穿新衣', 'year-clothes', goodsLink('冬日暖物')),
            ),
          },
          { id: 'coupon', data: { style: 1, receiveTip: '领取' } }, // 1: directly on the page
          {
            id: 'goods',
            data: {
              listStyle: 2,
              catPosition: 'top',
              catStyle: 2, // rounded tabs
              from: {
                年货: ['年货', '坚果糖果', '饼干糕点'],
                送礼: ['果篮', '围巾', '蜂蜜', '茶壶杯子'],
                年宵花: ['鲜花', '盆栽'],
                新衣: ['冬装', '手套'],
              },
            },
          },
          {
            id: 'ad',
            data: {
              type: 'video',
              videoUrl: '/images/mall/goods/new-year.mp4',
              picUrl: '/images/mall/goods/new-year.png',
            },
          },
          heading('年前读一读', '/pages/topic/list'),
          { id: 'topic', data: { from: ['当季'], most: 2 } },
        ],
        今日特惠: [{ id: 'module', data: { page: DEALS } }],
      },
    },
    {
      title: '今日特惠',
      tabs: {
        今日特惠: [
          { id: 'nav', data: { navs: 'sales' } },
          { id: 'flash-sale', data: { mTitle: '限时抢购' } },
          { id: 'miaosha', data: { mTitle: '整点秒杀' } },
          heading('满额立减', '/pages/full_reduce/index/index'),
          { id: 'goods', data: { listStyle: 2, from: { 满额立减: ['冬日暖物', '厨房好物'] } } },
        ],
      },
    },
    {
      title: '冬日暖锅',
      tabs: {
        冬日暖锅: [
          {
            id: 'rubik',
            data: {
              height: 480,
              ...cube(tile('点一点，看看锅里有什么', 'hotpot-table', goodsLink('汤锅'))),
              hotspot: existing(
                hotspot({ left: 4, top: 60, width: 26, height: 38 }, goodsLink('新鲜蔬菜')),
                hotspot({ left: 70, top: 52, width: 26, height: 34 }, goodsLink('鱼虾')),
              ),
            },
          },
          {
            id: 'goods',
            data: {
              catPosition: 'left',
              from: {
                涮菜: ['新鲜蔬菜', '蛋奶水产', '方便速食'],
                锅具: ['锅具', '茶具餐具'],
                调料: ['油盐酱醋'],
                主食: ['米面杂粮'],
              },
            },
          },
          {
            id: 'video',
            data: { url: '/images/mall/goods/pot.mp4', pic_url: '/images/mall/goods/pot.png' },
          },
          heading('邻居的菜谱', '/pages/topic/list'),
          { id: 'topic', data: { from: ['邻居菜谱'] } },
        ],
      },
    },
    {
      title: '新邻居指南',
      tabs: {
        新邻居指南: [
          { id: 'search', data: { placeholder: '想找点什么？', background: 'transparent' } },
          {
            id: 'notice',
            data: { name: '公告', content: '腊月二十八到正月初三，驿站营业到下午六点，生鲜请提前一天下单。' },
          },
          { id: 'image-text', data: { content: guide } },
          { id: 'vip-card', data: {} },
          heading('离您最近的门店'),
          { id: 'map', data: { height: 360 } },
          { id: 'store', data: { most: 1 } },
          heading('邻居们写的'),
          { id: 'topic', data: { from: ['挑选心得', '小区生活', '邻居菜谱'], most: 2 } },
          { id: 'empty', data: { height: 8, background: 'transparent' } },
          {
            id: 'customer',
            data: {
              title: '还有不明白的，问问客服',
              wechat: [{ qrcode: '/images/mall/service.png', name: `${appName}客服` }],
            },
          },
        ],
      },
    },
    formsOverview,
    ...formPages,
  ];
};

const guide = `<h3>第一次来，先知道这几件事</h3>
  <p>商城里的东西，大半就放在您楼下的门店。所以蜜橘是今天的，水饺是冻着到家的。</p>
  <h3>怎么拿到</h3>
  <p>可以送上门，也可以下班路上到门店自提。大件由师傅搬进屋，旧的可以顺便带走。</p>
  <h3>怎么更划算</h3>
  <p>先领券，再下单。每天零点换一批限时抢购，每个整点还有秒杀。会员价写在商品名字下面，成为会员后就能享受。</p>
  <h3>不合适怎么办</h3>
  <p>水果坏了拍张照片，赔您新的。其他商品七天内没有用过，都可以退，会员卡、券码、礼品卡和送出的礼物除外。</p>`;
