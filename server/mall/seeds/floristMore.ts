import { shelfOf } from './goods';

/**
 * More goods of the florist, a merchant in the mall, by the mall's categories. `shopCategories` are their categories in
 * the florist's own shop. Prices are in yuan.
 */
export const floristMore = shelfOf(
  // These fields apply to all goods that don't have their own.
  { mch: 2, services: ['到手不新鲜包赔'] },
  {
    花束: [
      {
        name: '红玫瑰 11枝，说不出口就送它',
        shopCategories: ['送人的花'],
        subtitle: '刺都剪掉了，放心抱着',
        pictures: ['roses', 'roses-letter'],
        price: 128,
        // The price shown struck through.
        original: 158,
        sold: 45,
        unit: '束',
        // Members pay less.
        member: true,
        detail: `花头有小半个拳头大，外面两片绿叶是故意留的。
想写卡片的在备注里说，老板娘的字比印的好看。`,
      },
      {
        name: '向日葵 5枝，屋里像开了灯',
        shopCategories: ['单枝花材'],
        subtitle: '北向的房间最需要它',
        pictures: ['sunflowers', 'sunflowers-vase'],
        price: 39.9,
        sold: 41,
        unit: '把',
        detail: `水要浅，三指就够，两天换一次。
花谢了别扔，倒挂在阳台上，葵花籽留给麻雀。`,
      },
      {
        name: '早樱枝条 3枝，在瓶里慢慢开',
        shopCategories: ['单枝花材'],
        subtitle: '今天是枝，下周是春天',
        pictures: ['cherry-branches', 'cherry-branches-tea'],
        price: 58,
        sold: 26,
        unit: '把',
        // Marked as new.
        isNew: true,
        detail: `枝条底下剪个十字口，插进温水，第四天开始冒花苞。
花瓣落下来先别扫，看两天。`,
      },
    ],
    开花盆栽: [
      {
        name: '朱槿小盆，一朵接一朵地开',
        shopCategories: ['开花的'],
        subtitle: '早上开，晚上谢，第二天还有',
        pictures: ['hibiscus', 'hibiscus-window'],
        price: 45,
        sold: 33,
        unit: '盆',
        detail: `放在最亮的窗边，暖气别直吹。
掉花苞是渴了，浇透就好，它不记仇。`,
      },
      {
        name: '茉莉小盆，晚上最香',
        shopCategories: ['开花的'],
        subtitle: '放在床头那一边的窗台',
        pictures: ['jasmine', 'jasmine-tea'],
        price: 29.9,
        original: 36,
        sold: 38,
        unit: '盆',
        detail: `剪掉开过的枝头，半个月后又是一轮。
摘三朵放进茶杯，不用另外买花茶。`,
      },
    ],
    绿植: [
      {
        name: '散尾葵大盆，沙发边上的一小片南方',
        shopCategories: ['看叶子的'],
        subtitle: '一米二，送到家摆好',
        pictures: ['palm', 'palm-sofa'],
        price: 118,
        sold: 19,
        unit: '盆',
        member: true,
        // Only a rider delivers these large pots.
        ways: ['city'],
        detail: `叶尖发黄是空气干，早晚喷一次水。
花盆底下装了轮子，拖地的时候推开就行。`,
      },
      {
        name: '桌上小松树，过节挂灯，平时看绿',
        shopCategories: ['看叶子的'],
        subtitle: '四十厘米，站得很直',
        pictures: ['pine', 'pine-lights'],
        price: 58,
        sold: 35,
        unit: '盆',
        detail: `喜欢凉快，晚上可以放到阳台去。
送一串暖色小灯，电池在花盆后面。`,
      },
      {
        name: '迷迭香小盆，摸一下手是香的',
        shopCategories: ['看叶子的'],
        subtitle: '煎土豆的时候剪一枝',
        pictures: ['rosemary', 'rosemary-potatoes'],
        price: 15.9,
        sold: 42,
        unit: '盆',
        detail: `宁可干一点，也别总浇水。
越剪越旺，厨房窗台是它最好的地方。`,
      },
    ],
    多肉: [
      {
        name: '多肉拼盘，一盆住五个邻居',
        shopCategories: ['多肉和小草'],
        subtitle: '陶盆是老板自己捏的',
        pictures: ['succulents', 'succulents-desk'],
        price: 36,
        sold: 37,
        unit: '盆',
        detail: `五棵脾气差不多，所以能住在一起：都爱晒太阳，都不爱喝水。
长挤了就拔一棵出来，送给同事。`,
      },
      {
        name: '四叶草小盆，里面真的有',
        shopCategories: ['多肉和小草'],
        subtitle: '考试、面试前，来的人最多',
        pictures: ['clover', 'clover-book'],
        price: 12,
        sold: 44,
        unit: '盆',
        detail: `每盆至少一片四叶的，老板数过。
晚上叶子会合起来睡觉，早上又打开。`,
      },
    ],
    花瓶花器: [
      {
        name: '陶土花瓶，插一枝也好看',
        shopCategories: ['花瓶和布置'],
        subtitle: '口小肚大，枝子自己会站好',
        pictures: ['vase', 'vase-blossom'],
        price: 42,
        original: 55,
        sold: 29,
        unit: '个',
        services: ['破损包赔'],
        detail: `里面上过釉，不漏水；外面没上，摸着像石头。
不插花的时候放几根树枝，也是一个角落。`,
      },
      {
        name: '开业和宴席布花，到店里商量',
        shopCategories: ['花瓶和布置'],
        subtitle: '花篮、桌花、拱门，连拆带运',
        pictures: ['flower-stand', 'flower-stand-party'],
        // There is no fixed price: buyers have to ask for it.
        price: 0,
        sold: 8,
        unit: '场',
        negotiable: 1,
        detail: `先说日子和地方，老板去看一眼，回来画张小图再报价。
结束后的花扎成小束，给客人带回家。`,
      },
    ],
  },
);
