import { LAUNDRY } from './cards';
import type { Shelf } from './goods';

/**
 * The mall's winter clothes and toys at the first start, by category. Each combination of options is a kind of the
 * goods. The kinds begin with the first colour in every size or style, then the second colour follows, and so on.
 * `surcharges` has a number for each kind, `soldOut` the indexes of the kinds that are sold out.
 */
export const winter: Shelf = {
  围巾: [
    {
      name: '羊毛围巾手套礼盒，柔软不扎脖子，冬天送长辈正合适',
      subtitle: '三种颜色，礼盒装好就能送人',
      pictures: ['scarf', 'scarf-red', 'scarf-blue', 'scarf-gloves', 'scarf-gift'],
      video: 'scarf',
      price: 89,
      original: 129, // the price shown struck through
      sold: 326,
      options: { 颜色: ['燕麦色', '石榴红', '雾霾蓝'], 款式: ['单条围巾', '围巾+手套', '亲子两条'] },
      optionPictures: ['scarf-oat', 'scarf-red', 'scarf-blue'],
      soldOut: [2, 5], // 亲子两条 in the first two colours
      isNew: true, // marked as new
      vip: '9.5', // holders of the paid member card pay 95% of the price
      guarantee: '正品保证',
      params: [
        ['材质', '羊毛70%，羊绒30%'],
        ['尺寸', '180×32厘米'],
        ['洗涤', '冷水手洗，平铺晾干'],
      ],
      award: { integral: 20 }, // points for each piece bought
      detail: `围两圈，正好护住下巴和耳朵。细羊毛里加了三成羊绒，贴着脖子也不痒。
手套掌心多织了一层，提菜篮、扶车把都不冻手。
礼盒里留了一张空白贺卡，写上两句话，就是一份现成的心意。`,
    },
  ],
  袜子: [
    {
      name: '加厚毛圈袜 5双装',
      subtitle: '里层一圈圈的小毛圈，踩着像踩棉花',
      pictures: ['socks', 'socks-pair'],
      price: 35.9,
      original: 49,
      sold: 808,
      unit: '包',
      member: true, // members pay less, by their level
      vip: '9.5',
      params: [
        ['尺码', '均码，35至43码都能穿'],
        ['材质', '精梳棉82%'],
      ],
      detail: `里层是密密的毛圈，早上穿进去就是暖的，走一天也不闷脚。
五双五个颜色，洗完不用满床找另一只。`,
    },
  ],
  手套: [
    {
      name: '触屏针织手套，不摘手套也能扫码',
      subtitle: '拇指和食指都能点屏幕',
      pictures: ['gloves', 'gloves-snow'],
      price: 29.9,
      original: 45,
      sold: 274,
      unit: '双',
      options: { 颜色: ['葡萄紫', '松针绿', '炭灰'] },
      optionPictures: ['gloves-violet', 'gloves-green', 'gloves-grey'],
      soldOut: [1],
      detail: `冷天取快递、扫开门码，手不用从手套里拿出来。
袖口加长了三厘米，风钻不进袖子。`,
    },
  ],
  外套: [
    {
      name: '羊羔绒短外套，轻得像没穿',
      subtitle: '下楼倒垃圾、接孩子，随手一披',
      pictures: ['coat', 'coat-walk'],
      price: 239,
      original: 359,
      sold: 93,
      options: { 颜色: ['奶油白', '焦糖棕', '湖水蓝'], 尺码: ['S', 'M', 'L', 'XL'] },
      optionPictures: ['coat-white', 'coat-brown', 'coat-blue'],
      surcharges: [0, 0, 0, 20, 0, 0, 0, 20, 0, 0, 0, 20], // XL costs 20 yuan more
      soldOut: [0, 3, 4, 9],
      member: true,
      isNew: true,
      params: [
        ['里料', '细绒，不起静电'],
        ['重量', '约620克'],
      ],
      award: { integral: 50, cards: [LAUNDRY] }, // points, and a voucher card for the laundry
      detail: `外面是卷卷的羊羔绒，里面是一层细绒，零下也只要再加件毛衣。
两侧口袋很深，手机、钥匙和一把小葱都放得下。
机洗以后抖一抖，绒毛自己会蓬起来。`,
    },
  ],
  靴子: [
    {
      name: '防滑短靴，雪天出门也踏实',
      subtitle: '鞋底的纹路专门对付结冰的台阶',
      pictures: ['boots', 'boots-snow'],
      price: 168,
      original: 228,
      sold: 141,
      unit: '双',
      options: { 尺码: ['36', '37', '38', '39', '40', '41', '42', '43'] },
      soldOut: [0, 6],
      detail: `鞋底软硬两层，抓得住结冰的台阶，也踩得动没扫的雪。
鞋口一圈绒边，弯腰一拉就能穿上。`,
    },
  ],
  冰雪玩具: [
    {
      name: '儿童木雪橇，下雪那天就开卖',
      subtitle: '整块榉木弯成，大人拉着也省力',
      pictures: ['sled', 'sled-hill'],
      price: 138,
      sold: 0,
      sellIn: 3600, // on sale an hour after the first start
      isNew: true,
      maxQuantity: 2, // for each buyer
      detail: `小区北坡的第一场雪，等的就是它。榉木座面打磨过四遍，摸不到一根毛刺。
可以坐两个孩子，或者一个孩子和半袋大米。`,
    },
  ],
};
