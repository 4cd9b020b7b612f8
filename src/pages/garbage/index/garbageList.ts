import type { GarbageCard } from '@/components/base/appSwipers/GarbageSlide.vue';

const folder = '/pages/garbage/image';

/** The look of a slide: its background colour, and the picture at the top. */
const card = (picture: string, garbageBg: string) => ({
  garbageBg,
  garbageImg: `${folder}/${picture}.png`,
  garbageImgWidth: '120rpx',
  garbageImgHeight: '120rpx',
});

/** Examples of a category. Each text has the name of the item and that of its picture: "电池 battery". */
const samples = (...items: string[]) =>
  items.map((item) => {
    const [itemName, picture] = item.split(' ');
    return { itemName: itemName!, itemImg: `${folder}/items/${picture}.png` };
  });

/**
 * The slides about sorting garbage, in the order of the page's tabs: the four categories, common mistakes, and
 * questions with answers. The last two slides only have a text.
 */
export const garbageList: GarbageCard[] = [
  {
    ...card('harmful', '#ffe3e8'),
    garbageName: '有害垃圾',
    garbageDefine: '会直接或者潜在地伤害健康和环境的垃圾，需要单独收集、专门处理。',
    garbageItem: samples(
      '电池 battery',
      '充电宝 low-battery',
      '过期药品 pill',
      '节能灯 light-bulb',
      '水银温度计 thermometer',
      '指甲油 nail-polish',
      '油漆桶 bucket',
      '胶片 film-frames',
    ),
    garbageContent:
      '轻拿轻放，别打碎灯管和温度计。\n药品、杀虫剂连同包装一起投放，拧紧盖子。\n破了的灯管、漏液的电池先装进袋子。',
  },
  {
    ...card('recyclable', '#e3edff'),
    garbageName: '可回收物',
    garbageDefine: '干净的纸、塑料、金属、玻璃和织物，回收后可以做成新的东西。',
    garbageItem: samples(
      '报纸 newspaper',
      '纸箱 package',
      '塑料瓶 lotion-bottle',
      '易拉罐 canned-food',
      '玻璃瓶 bottle-with-popping-cork',
      '旧衣服 t-shirt',
      '毛绒玩具 teddy-bear',
      '手机 mobile-phone',
      '书本 books',
      '牛奶盒 beverage-box',
      '鞋子 running-shoe',
      '电视机 television',
    ),
    garbageContent:
      '倒空、冲净、晾干，纸箱和瓶罐压扁。\n碎玻璃包好再投，大件物品预约上门回收。\n沾了油、洗不净的，投进其他垃圾。',
  },
  {
    ...card('kitchen', '#e4f6ec'),
    garbageName: '厨余垃圾',
    garbageDefine: '做饭和吃饭时留下的、容易腐烂的垃圾，发酵后能变成肥料。',
    garbageItem: samples(
      '剩饭 cooked-rice',
      '菜叶 leafy-green',
      '香蕉皮 banana',
      '鸡骨头 poultry-leg',
      '鱼骨 fish',
      '蛋壳 egg',
      '茶叶 teacup-without-handle',
      '花生壳 peanuts',
      '西瓜皮 watermelon',
      '虾壳 shrimp',
      '面包 bread',
      '鲜花 bouquet',
    ),
    garbageContent:
      '沥干水分，去掉袋子、牙签和包装。\n破袋投放：厨余倒进桶里，袋子投进其他垃圾。\n大棒骨又粗又硬，不算厨余。',
  },
  {
    ...card('other', '#e6e9f0'),
    garbageName: '其他垃圾',
    garbageDefine: '除了有害、厨余和可回收物，剩下的都是其他垃圾。',
    garbageItem: samples(
      '大棒骨 bone',
      '厕所纸 roll-of-paper',
      '塑料袋 shopping-bags',
      '外卖盒 takeout-box',
      '烟头 cigarette',
      '牙刷 toothbrush',
      '陶瓷碗 bowl-with-spoon',
      '创可贴 adhesive-bandage',
    ),
    garbageContent:
      '沥干水分，扎紧袋口再投放。\n分不清的时候，先投进其他垃圾，别弄脏可回收物。\n碎瓷片和竹签先包好，以免伤到人。',
  },
  {
    ...card('mistakes', '#f1edff'),
    garbageContent: `误区一：骨头都是厨余
大棒骨又粗又硬，很难腐烂，属于其他垃圾。鸡骨头和鱼骨才是厨余。

误区二：纸都能回收
厕所纸、餐巾纸遇水就散，沾了油的纸也洗不净，都是其他垃圾。

误区三：厨余装着袋子扔
塑料袋不会腐烂。请破袋投放，再把袋子投进其他垃圾。

误区四：塑料袋是可回收物
薄塑料袋又轻又脏，属于其他垃圾。干净的塑料瓶、塑料盒才回收。

误区五：尿不湿能回收
它由几种材料粘在一起，用过又带着脏污，是其他垃圾。`,
  },
  {
    ...card('questions', '#fff2df'),
    garbageContent: `问：奶茶没喝完怎么扔？
答：剩茶倒进水池，珍珠和水果是厨余，杯子和吸管是其他垃圾。

问：灯管不小心打碎了怎么办？
答：先开窗通风，戴上手套收起碎片，装进袋子扎紧，投进有害垃圾。

问：过期的药要拆开吗？
答：不用。药片、药水连同内包装投进有害垃圾，干净的纸盒可以回收。

问：旧沙发、旧冰箱扔到哪里？
答：别放在垃圾桶旁，预约上门回收，我们来搬。

问：实在分不清怎么办？
答：在上面搜一搜，说出名字，或者拍张照片。`,
  },
];
