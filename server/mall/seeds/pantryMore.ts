import { shelfOf } from './goods';

/**
 * Goods that the rice shop has added to its first ones (`pantry.ts`), by the mall's category. `shopCategories` are
 * their categories in the shop itself. Prices are in yuan.
 */
export const pantryMore = shelfOf(
  // These fields apply to all goods that don't have their own.
  { mch: 1, services: ['当周碾磨', '破损包赔'] },
  {
    大米: [
      {
        name: '丝苗香米 5公斤，细长大米不粘勺',
        shopCategories: ['大米'],
        subtitle: '炒饭、煲仔饭，选它',
        pictures: ['long-rice', 'long-rice-wok'],
        price: 52.8,
        sold: 184,
        unit: '袋',
        member: true, // members pay less, by their level
        detail: `米粒细长，煮好一粒是一粒，隔夜炒饭不用先掰开。
水比平时少半指，煮好先别开盖，焖五分钟。`,
      },
      {
        name: '圆糯米 2.5公斤，包粽子做汤圆',
        shopCategories: ['糯米'],
        subtitle: '冬至前后，一天要碾两趟',
        pictures: ['sticky-rice', 'sticky-rice-balls'],
        price: 24.9,
        sold: 127,
        unit: '袋',
        detail: `泡一晚上，蒸出来是透明的。
店里有台小磨，买了米可以当场磨成水磨粉，不收钱。`,
      },
    ],
    面粉面条: [
      {
        name: '石磨面粉 2.5公斤，闻得到麦子',
        shopCategories: ['面粉'],
        subtitle: '颜色有点黄，那才是面粉',
        pictures: ['flour', 'flour-bread'],
        price: 21.9,
        original: 26, // the price shown struck through
        sold: 203,
        unit: '袋',
        detail: `石磨转得慢，麦香没有被磨热的机器带走。
包饺子、蒸馒头都行，和面时多加一勺水。`,
      },
      {
        name: '鸡蛋挂面 1公斤，三分钟一碗面条',
        shopCategories: ['挂面'],
        subtitle: '一斤面粉，两个鸡蛋',
        pictures: ['noodles', 'noodles-bowl'],
        price: 13.9,
        sold: 241,
        unit: '把',
        detail: `晒干的，不是烘干的，所以煮不烂。
晚归的人，锅里剩点汤，下一把就是一顿饭。`,
      },
    ],
    杂粮: [
      {
        name: '东北黄豆 2斤，打豆浆很香',
        shopCategories: ['黄豆'],
        subtitle: '圆滚滚的，倒在盘子里会跑',
        pictures: ['soybeans', 'soybeans-milk'],
        price: 9.8,
        sold: 152,
        unit: '袋',
        detail: `一杯豆子泡一夜，早上打出六碗豆浆。
豆渣别倒，加个鸡蛋和葱花，煎成小饼。`,
      },
      {
        name: '新黄小米 2斤，熬得出米油',
        shopCategories: ['小米'],
        subtitle: '坐月子的、刚出院的，都来买它',
        pictures: ['millet', 'millet-porridge'],
        price: 15.9,
        original: 18.9,
        sold: 236,
        unit: '袋',
        member: true,
        detail: `水开了再下米，小火二十分钟，上面结一层皮的就是米油。
山坡上的旱地，一年只收这一季。`,
      },
      {
        name: '玉米碴 2斤，粗的那种',
        shopCategories: ['玉米碴'],
        subtitle: '慢慢熬，急不来',
        pictures: ['cornmeal', 'cornmeal-pot'],
        price: 8.9,
        sold: 94,
        unit: '袋',
        detail: `提前泡两个小时，和红薯一起煮，锅边会冒出甜味。
稠一点能当饭，稀一点能当汤。`,
      },
    ],
    食用油: [
      {
        name: '葵花籽油 5升，一家人吃两个月',
        shopCategories: ['葵花籽油'],
        subtitle: '味道轻，凉拌烘焙都行',
        pictures: ['sunflower-oil', 'sunflower-oil-pan'],
        price: 79,
        original: 92,
        sold: 118,
        unit: '桶',
        detail: `桶有提手，也有小嘴，倒油不会滴到灶台上。
十公斤以上的东西中午和傍晚都送，油和米凑一趟正好。`,
      },
    ],
    盐和香料: [
      {
        name: '头道酱油 500毫升，晒足一百八十天',
        shopCategories: ['盐和酱油'],
        subtitle: '点在白米饭上就知道了',
        pictures: ['soy-sauce', 'soy-sauce-rice'],
        price: 16.8,
        sold: 169,
        unit: '瓶',
        detail: `大缸里晒，晴天揭盖，雨天盖上。第一道抽出来的只卖这么多。
蘸饺子、拌面用它，红烧用便宜的就行。`,
      },
      {
        name: '粗粒海盐 400克，附一个小木勺',
        shopCategories: ['盐和酱油'],
        subtitle: '煎牛排、腌咸蛋，少不了',
        pictures: ['sea-salt', 'sea-salt-eggs'],
        price: 6.9,
        sold: 133,
        unit: '罐',
        detail: `盐粒大，捏在手里心里有数，不容易放多。
潮了就在锅里炒两分钟，晾凉再装回去。`,
      },
      {
        name: '干辣椒 半斤，香的多，辣的少',
        shopCategories: ['干辣椒'],
        subtitle: '先剪开，把籽抖掉',
        pictures: ['dried-chilli', 'dried-chilli-wok'],
        price: 12.8,
        sold: 87,
        unit: '袋',
        detail: `两种辣椒混着晒，一种管颜色，一种管香味。
油温热，不冒烟，下锅十秒就捞。`,
      },
    ],
    酱料: [
      {
        name: '石磨芝麻酱 350克，火锅要靠它',
        shopCategories: ['芝麻酱'],
        subtitle: '上面那层油别倒掉，搅回去',
        pictures: ['sesame', 'sesame-hotpot'],
        price: 18.9,
        sold: 198,
        unit: '罐',
        detail: `芝麻炒到微微发黄就磨，所以不苦。
用温水一点一点澥开，先稠后稀，别着急。`,
      },
    ],
  },
);
