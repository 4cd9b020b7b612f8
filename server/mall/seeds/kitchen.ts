import type { Shelf } from './goods';

/** The mall's kitchenware at the first start, by category. */
export const kitchen: Shelf = {
  汤锅: [
    {
      name: '双耳搪瓷汤锅 24厘米，明火电磁炉通用',
      subtitle: '一锅热汤，够三代人喝',
      pictures: ['pot', 'pot-table', 'pot-basket'],
      video: 'pot',
      price: 129,
      original: 169, // the price shown struck through
      sold: 418,
      unit: '口',
      member: true, // members pay less, by their level
      vip: '9.5', // holders of the paid member card pay 95% of the price
      params: [
        ['口径', '24厘米，约4.5升'],
        ['适用', '燃气灶、电磁炉、烤箱'],
      ],
      award: { integral: 30 }, // points for each piece bought
      detail: `厚底锅身，火关了汤还能咕嘟十分钟。搪瓷内壁不吃味，昨天炖羊肉，今天照样煮甜汤。
两只大耳朵，戴着手套也端得稳。`,
    },
  ],
  茶壶杯子: [
    {
      name: '粗陶茶壶配两只茶杯',
      subtitle: '一壶正好两个人，慢慢喝',
      pictures: ['teapot', 'teapot-table'],
      price: 68,
      original: 98,
      sold: 233,
      unit: '套',
      options: { 颜色: ['柿子红', '青瓷绿', '夜空蓝'] },
      optionPictures: ['teapot-red', 'teapot-green', 'teapot-blue'],
      detail: `陶土是本地的，手拉坯，所以每一把的肚子都圆得不太一样。
壶嘴不滴水，这件事师傅练了十一年。`,
    },
  ],
  煎锅: [
    {
      name: '不粘煎锅 26厘米，煎蛋会自己滑',
      subtitle: '一个人的早饭，三分钟',
      pictures: ['pan', 'pan-breakfast'],
      price: 99,
      original: 149,
      sold: 377,
      unit: '口',
      services: ['一年换新', '7天无理由退货'],
      detail: `冷锅放蛋，小火，等边上起一圈花边，晃一晃就到了盘子里。
记得用木铲，涂层能陪您好几年。`,
    },
  ],
  便当盒: [
    {
      name: '双层便当盒，汤是汤，饭是饭',
      subtitle: '倒着放进包里也不漏',
      pictures: ['bento', 'bento-lunch'],
      price: 49,
      sold: 298,
      unit: '只',
      options: { 颜色: ['墨黑', '梅子红', '松绿'] },
      optionPictures: ['bento-black', 'bento-red', 'bento-green'],
      detail: `四格，刚好放下昨晚的红烧肉和今早的小青菜。
微波炉两分钟，办公室里就有了家里的味道。`,
    },
  ],
  菜刀: [
    {
      name: '三合钢菜刀，切番茄不流汁',
      subtitle: '附一年免费磨刀，拿到驿站就行',
      pictures: ['knife', 'knife-board'],
      price: 118,
      original: 158,
      sold: 206,
      unit: '把',
      services: ['免费磨刀一年'],
      params: [
        ['刀身', '三层钢，18厘米'],
        ['重量', '约310克'],
      ],
      detail: `刀身薄，刀背厚，切得了肉丝，也拍得了黄瓜。
每月第一个周六，磨刀师傅在驿站门口等您。`,
    },
  ],
};
