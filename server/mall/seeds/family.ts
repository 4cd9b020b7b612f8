import type { Shelf } from './goods';

/** Toys and baby care that the mall sells from the first start, by category. Prices are in yuan. */
export const family: Shelf = {
  毛绒玩具: [
    {
      name: '抱抱熊，专治睡不着',
      subtitle: '肚子软，耳朵耐揪',
      pictures: ['bear', 'bear-bed'],
      price: 79,
      // The price shown struck through.
      original: 119,
      sold: 574,
      unit: '只',
      options: { 颜色: ['蜜糖棕', '樱花粉', '燕麦白'], 大小: ['35厘米', '60厘米', '1米'] },
      optionPictures: ['bear-brown', 'bear-pink', 'bear-white'],
      // The surcharge of each combination of options: the three sizes in brown, then in pink, then in white.
      surcharges: [0, 50, 120, 0, 50, 120, 0, 50, 120],
      // The indexes of the combinations that are sold out.
      soldOut: [2, 4, 6, 7, 8],
      // The mall's points that buyers get for each piece.
      award: { integral: 15 },
      detail: `里面是一整块蓬松棉，没有小颗粒，可以整只扔进洗衣机。
眼睛是绣上去的，啃不下来。`,
    },
  ],
  益智玩具: [
    {
      name: '小区地图拼图 200片',
      subtitle: '找找看，您家是哪一片',
      pictures: ['puzzle', 'puzzle-family'],
      price: 45,
      sold: 129,
      unit: '盒',
      // Marked as new.
      isNew: true,
      detail: `照着小区航拍画的，喷泉、驿站、3号楼门口那只橘猫，都在上面。
两百片，一家人一个晚上，最后一片留给最小的孩子。`,
    },
  ],
  滑板车风筝: [
    {
      name: '三档升降滑板车，从三岁骑到九岁',
      subtitle: '轮子会发光，不用电池',
      pictures: ['scooter', 'scooter-park'],
      price: 199,
      original: 269,
      sold: 211,
      unit: '辆',
      // Members pay less.
      member: true,
      services: ['两年保修', '7天无理由退货'],
      detail: `车把能升三档，孩子长高了，车也跟着长高。
后刹用脚一踩就停，先在广场上教会这一步，再放手。`,
    },
    {
      name: '彩虹风筝，三级风就能飞',
      subtitle: '配一百米线，还有一个不缠手的线轮',
      pictures: ['kite', 'kite-sky'],
      price: 29,
      sold: 337,
      unit: '只',
      detail: `骨架是玻纤的，摔十次也不断。
河堤上风最好，下午四点以后去，能碰到好几个会放的大爷。`,
    },
  ],
  奶瓶: [
    {
      name: '防胀气奶瓶 240毫升',
      subtitle: '半夜冲奶，刻度也看得清',
      pictures: ['bottle', 'bottle-baby'],
      price: 68,
      original: 88,
      sold: 246,
      unit: '只',
      options: { 奶嘴: ['0-3个月', '3-6个月', '6个月以上'] },
      params: [
        ['材质', 'PPSU，耐180度'],
        ['配件', '吸管刷一支'],
      ],
      detail: `瓶底有一个小气阀，宝宝喝得顺，拍嗝也快。
瓶身摔不碎，凌晨三点手滑也不怕。`,
    },
  ],
};
