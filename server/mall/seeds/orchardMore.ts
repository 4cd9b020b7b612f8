import { shelfOf } from './goods';

/** Fruit that is cut or pressed on the spot can only be picked up at the store. */
const madeToOrder = {
  ways: ['offline' as const],
  services: ['现点现做'],
  express: '提前半小时下单，到店就能取', // the note on the delivery, here on the pickup
};
/** Nuts, dried fruit, honey and jam: the shop replaces damaged packages, not spoilt fruit. */
const packaged = { services: ['破损包赔'] };

/**
 * Goods that the fruit shop (`mch` 3) has added to its first ones (`orchard.ts`), by the mall's category.
 * `shopCategories` are their categories in the shop itself. Prices are in yuan.
 */
export const orchardMore = shelfOf(
  // These fields apply to all goods that don't have their own.
  { mch: 3, services: ['坏果包赔'] },
  {
    柑橘苹果: [
      {
        name: '带叶蜜橘 5斤装，皮薄多汁的橘子',
        shopCategories: ['蜜橘'],
        subtitle: '清晨五点的第一车，叶子还是绿的',
        pictures: ['leaf-oranges', 'leaf-oranges-open'],
        price: 29.9,
        original: 39.9, // the price shown struck through
        sold: 286,
        unit: '箱',
        isNew: true, // marked as new
        params: [
          ['产地', '浙江台州'],
          ['净重', '5斤，约35个'],
        ],
        award: { integral: 5 }, // points for each piece bought
        detail: `昨天傍晚连枝剪下来的，到店还带着露水。
叶子别急着扔，放在盘子里能香一整天。`,
      },
      {
        name: '黄柠檬 6个装，切片泡水正好',
        shopCategories: ['柠檬'],
        subtitle: '皮紧汁多，一个能泡一下午',
        pictures: ['lemons', 'lemons-tea'],
        price: 12.9,
        sold: 164,
        unit: '份',
        detail: `用盐搓一遍皮，冲干净再切。剩下的半个切面朝下扣在小碟里，三天也不干。
蒸鱼、拌凉菜，挤两滴就亮起来。`,
      },
      {
        name: '晚熟冬桃 6个装，冷天也有桃子吃',
        shopCategories: ['桃子'],
        subtitle: '霜降以后才红的那一批',
        pictures: ['peaches', 'peaches-cut'],
        price: 36,
        original: 45,
        sold: 97,
        unit: '盒',
        member: true, // members pay less, by their level
        detail: `脆的，甜的，咬下去有声音。想吃软的，放在窗边两天。
一个一格，桃子碰桃子也不会伤。`,
      },
      {
        name: '奇异果 12个装，猕猴桃软了再吃',
        shopCategories: ['奇异果'],
        subtitle: '每盒附一把小勺',
        pictures: ['kiwis', 'kiwis-breakfast'],
        price: 32.8,
        sold: 118,
        unit: '盒',
        detail: `硬的时候收着，和苹果放一起，第三天就软了。
拦腰切开，用勺子挖，孩子自己也吃得干净。`,
      },
    ],
    莓果: [
      {
        name: '奶油草莓 1斤盒装，当天采当天到',
        shopCategories: ['草莓'],
        subtitle: '大棚里还开着花，果子已经上桌',
        pictures: ['cream-strawberries', 'cream-strawberries-cream'],
        price: 25,
        original: 32,
        sold: 273,
        unit: '盒',
        isNew: true,
        detail: `看蒂：翘起来的是早上采的。闻一闻，盒子没打开就有香味。
吃之前再洗，别摘蒂，摘了水会跑进去。`,
      },
    ],
    热带瓜果: [
      {
        name: '手撕小菠萝 2个，不用泡盐水',
        shopCategories: ['菠萝'],
        subtitle: '一瓣一瓣掰着吃，不扎嘴',
        pictures: ['pineapples', 'pineapples-plate'],
        price: 19.9,
        sold: 141,
        unit: '份',
        detail: `底上切一刀，从下往上一颗颗撕下来，像剥蒜。
店里也能代削，皮留给您回家煮水，满屋都香。`,
      },
      {
        name: '小台芒 5斤装，芒果核薄得像纸',
        shopCategories: ['芒果'],
        subtitle: '七分熟发出，到家正好',
        pictures: ['mangoes', 'mangoes-bowl'],
        price: 35.8,
        original: 42,
        sold: 126,
        unit: '箱',
        detail: `摸着微微软，皮上起一点皱，就是最甜的时候。
一次吃不完，切成小块冻起来，下周打冰沙。`,
      },
      {
        name: '海南香蕉 4斤，放两天更甜',
        shopCategories: ['香蕉'],
        subtitle: '早上上班，顺手带一根',
        pictures: ['bananas', 'bananas-milk'],
        price: 15.9,
        sold: 208,
        unit: '把',
        detail: `送到时还有一点青，挂起来，别放冰箱。
皮上长出小黑点，别嫌弃，那是糖。`,
      },
      {
        name: '冰糖小西瓜 2个，一人半个刚好',
        shopCategories: ['西瓜'],
        subtitle: '大棚里的冬西瓜，勺子挖着吃',
        pictures: ['watermelons', 'watermelons-spoon'],
        price: 28.8,
        sold: 133,
        unit: '份',
        detail: `三斤左右一个，冰箱放得下，也没有剩下的半个要包保鲜膜。
暖气房里吃最合适，皮薄，勺子一转就到底。`,
      },
      {
        name: '网纹蜜瓜 1个，哈密瓜香得藏不住',
        shopCategories: ['蜜瓜'],
        subtitle: '放在桌上，进门就知道买了什么',
        pictures: ['melons', 'melons-plate'],
        price: 29,
        sold: 88,
        unit: '个',
        member: true,
        detail: `网纹越密，里面越甜。闻瓜蒂，有香味就可以切了。
切成月牙，去掉籽，冰半小时，客人会问在哪儿买的。`,
      },
    ],
    送礼果篮: [
      {
        name: '长辈果篮，都是软和好咬的',
        shopCategories: ['长辈果篮'],
        subtitle: '香蕉、蜜瓜、放软了的桃子，牙口不好也能吃',
        pictures: ['elder-basket', 'elder-basket-tea'],
        price: 158,
        sold: 64,
        unit: '篮',
        member: true,
        detail: `店主的妈妈今年七十八，她点头的才放进来。
篮子提手缠了布条，拎着不勒手。`,
      },
    ],
    年货礼盒: [
      {
        name: '柑橘礼盒，五种柑橘一次尝遍',
        shopCategories: ['柑橘礼盒'],
        moreCategories: ['柑橘苹果'], // a second category of the mall
        subtitle: '蜜橘、脐橙、青柑、柠檬、金桔',
        pictures: ['citrus-box', 'citrus-box-open'],
        price: 78,
        original: 96,
        sold: 71,
        unit: '箱',
        detail: `每一格放一种，盒盖里写着先吃哪个、后吃哪个。
金桔连皮吃，别剥。`,
      },
    ],
    鲜切果盘: [
      {
        name: '一人份水果杯，三样现切',
        shopCategories: ['水果杯'],
        subtitle: '当天什么甜就切什么',
        pictures: ['fruit-cup', 'fruit-cup-office'],
        price: 12.8,
        sold: 231,
        unit: '杯',
        ...madeToOrder,
        detail: `蜜瓜、草莓、奇异果，附一支木签。
上班路上拿一杯，十点钟饿的时候正好。`,
      },
      {
        name: '三拼果切 1斤盒，打开就能吃',
        shopCategories: ['三拼果切'],
        subtitle: '看电影、写作业，放中间',
        pictures: ['fruit-box', 'fruit-box-film'],
        price: 22.9,
        sold: 159,
        unit: '盒',
        ...madeToOrder,
        detail: `西瓜、菠萝、蜜瓜各占一格，汁水不串味。
想换一样，在备注里说，店主看着换。`,
      },
      {
        name: '周末聚会果盘，八个人刚好',
        shopCategories: ['聚会果盘'],
        subtitle: '摆好了端上桌，不用再切',
        pictures: ['party-platter', 'party-platter-table'],
        price: 68,
        original: 88,
        sold: 52,
        unit: '盘',
        member: true,
        ...madeToOrder,
        detail: `六样水果围成一圈，中间留给生日蜡烛。
盘子是借给您的，下次来买水果带回来就行。`,
      },
    ],
    鲜榨果汁: [
      {
        name: '鲜榨橙汁 1升，不加一滴水',
        shopCategories: ['橙汁'],
        subtitle: '八个橙子，一瓶',
        pictures: ['orange-juice', 'orange-juice-breakfast'],
        price: 19.9,
        original: 25,
        sold: 264,
        unit: '瓶',
        ...madeToOrder,
        detail: `到了您说的时间，机器才转起来。早来两分钟，正好看着它榨。
放久了会分层，摇一摇就好，两天内喝完。`,
      },
      {
        name: '鲜榨西瓜汁 500毫升，滤过籽',
        shopCategories: ['西瓜汁'],
        subtitle: '红的，凉的，一口气喝完的',
        pictures: ['melon-juice', 'melon-juice-ice'],
        price: 13.9,
        sold: 92,
        unit: '瓶',
        ...madeToOrder,
        detail: `一个小西瓜正好一瓶，滤两遍，没有籽也没有渣。
怕凉的，说一声不加冰。`,
      },
      {
        name: '手打柠檬茶，一杯醒到下班',
        shopCategories: ['柠檬茶'],
        subtitle: '捶二十下，皮里的香味才出来',
        pictures: ['lemon-tea', 'lemon-tea-two'],
        price: 9.9,
        sold: 187,
        unit: '杯',
        options: { 甜度: ['全糖', '半糖', '不加糖'] },
        ...madeToOrder,
        detail: `半个黄柠檬，一勺橙花蜂蜜，红茶是早上泡好的。
不加糖的很酸，头一回喝建议半糖。`,
      },
      {
        name: '芒果椰奶冰沙，冬天也有人排队',
        shopCategories: ['芒果冰沙'],
        subtitle: '半个芒果在里面，半个在上面',
        pictures: ['smoothie', 'smoothie-coconut'],
        price: 15.9,
        sold: 76,
        unit: '杯',
        ...madeToOrder,
        detail: `芒果是冻过的，所以不用放冰，喝到最后也不淡。
暖气开得足的人家，请一次买两杯。`,
      },
    ],
    坚果: [
      {
        name: '带壳炒花生 2斤，越剥越停不下来',
        shopCategories: ['花生'],
        subtitle: '沙子里炒的，没有一颗是焦的',
        pictures: ['peanuts', 'peanuts-tea'],
        price: 16.8,
        sold: 139,
        unit: '袋',
        ...packaged,
        detail: `红皮小花生，晒了三个太阳才下锅。
看球、打牌、等饺子，旁边放一个碗装壳。`,
      },
    ],
    果干: [
      {
        name: '芒果干 200克，一片就是半个芒果',
        shopCategories: ['芒果干'],
        subtitle: '软的，不粘牙，配料只有芒果',
        pictures: ['dried-mango', 'dried-mango-open'],
        price: 22.9,
        sold: 113,
        unit: '袋',
        ...packaged,
        detail: `夏天卖不完的芒果，切片，低温烘十个小时。颜色深一点，因为什么都没加。
剪成条拌进酸奶，不用再放糖。`,
      },
      {
        name: '烤椰子片 150克，脆的',
        shopCategories: ['椰子片'],
        subtitle: '撒在粥上、沙拉上，或者直接吃',
        pictures: ['coconut', 'coconut-porridge'],
        price: 15.8,
        original: 19.8,
        sold: 58,
        unit: '袋',
        ...packaged,
        detail: `老椰子肉刨成薄片，烤到边上一圈金黄。
拆开要夹好，受潮了放进热锅晃两下，又脆了。`,
      },
    ],
    蜂蜜: [
      {
        name: '蜂巢蜜 一盒，连蜡一起嚼',
        shopCategories: ['蜂巢蜜'],
        subtitle: '从蜂箱里直接割下来的一块',
        pictures: ['honeycomb', 'honeycomb-bread'],
        price: 56,
        sold: 39,
        unit: '盒',
        ...packaged,
        detail: `嚼到没有甜味，剩下的蜡吐掉就行，咽下去也没关系。
放在热面包上，它自己会慢慢化开。`,
      },
    ],
    果酱: [
      {
        name: '手熬草莓酱 300克，看得见整颗果',
        shopCategories: ['草莓酱'],
        subtitle: '一斤半草莓，熬成一罐',
        pictures: ['strawberry-jam', 'strawberry-jam-toast'],
        price: 28,
        sold: 104,
        unit: '罐',
        member: true,
        ...packaged,
        detail: `糖放得少，所以要冷藏，开了盖两周吃完。
罐底那一层最浓，留给烤得最脆的那片面包。`,
      },
      {
        name: '橘皮果酱 300克，微微有点苦',
        shopCategories: ['橘皮酱'],
        subtitle: '大人的果酱，配茶最好',
        pictures: ['marmalade', 'marmalade-tea'],
        price: 26,
        sold: 49,
        unit: '罐',
        ...packaged,
        detail: `剥下来的橘子皮刮掉白瓤，切细丝，和果肉一起慢慢熬。
舀一勺冲热水，就是一杯柚子茶的表亲。`,
      },
    ],
    瓜菜根茎: [
      {
        name: '本地小青菜 3把，早上刚割的',
        shopCategories: ['青菜'],
        subtitle: '老周的地，离小区四公里',
        pictures: ['greens', 'greens-noodles'],
        price: 9.9,
        sold: 217,
        unit: '份',
        ways: ['offline'], // only picked up at the store
        services: ['不新鲜包退'],
        detail: `叶子上有两个虫眼，是老周没打药的证据。
霜打过以后有甜味，清炒就好，别放太多蒜。`,
      },
      {
        name: '沙瓤番茄 3斤，小时候的西红柿',
        shopCategories: ['番茄'],
        subtitle: '红透了才摘，所以不好看',
        pictures: ['tomatoes', 'tomatoes-egg'],
        price: 15.8,
        sold: 176,
        unit: '份',
        detail: `掰开是沙的，撒一点白糖，汤汁都要喝掉。
炒鸡蛋用两个就够，不用放番茄酱。`,
      },
      {
        name: '带泥胡萝卜 3斤，放半个月也不蔫',
        shopCategories: ['胡萝卜'],
        subtitle: '泥别洗，那是它的外套',
        pictures: ['carrots', 'carrots-soup'],
        price: 8.8,
        sold: 121,
        unit: '份',
        detail: `细长的那种，心小，生吃像水果。
缨子剪下来切碎，和面烙饼，一点不浪费。`,
      },
      {
        name: '沙地蜜薯 5斤，红薯烤出来流蜜',
        shopCategories: ['红薯'],
        subtitle: '放一个星期再烤，糖更多',
        pictures: ['sweet-potatoes', 'sweet-potatoes-fire'],
        price: 19.9,
        original: 26,
        sold: 195,
        unit: '箱',
        detail: `挑细长的，烤箱两百度四十分钟，不用翻。
皮和肉中间那层焦糖，先到先得。`,
      },
    ],
    菌菇玉米: [
      {
        name: '棕口蘑 1斤，煎一煎像肉的蘑菇',
        shopCategories: ['蘑菇'],
        subtitle: '伞没有开，才是嫩的',
        pictures: ['mushrooms', 'mushrooms-pan'],
        price: 12.9,
        sold: 83,
        unit: '盒',
        detail: `用湿布擦，别泡水。伞朝下放进锅里，先别动它，等里面聚起一汪汤。
那汪汤是最鲜的，端的时候小心。`,
      },
    ],
  },
);
