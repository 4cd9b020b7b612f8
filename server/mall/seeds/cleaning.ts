import type { Shelf } from './goods';

/** Things for washing and cleaning that the mall sells from the first start, by category. Prices are in yuan. */
export const cleaning: Shelf = {
  香皂洗手液: [
    {
      name: '玫瑰手工皂，泡沫细得像奶盖',
      subtitle: '冷制四十天，洗完不绷脸',
      pictures: ['soap', 'soap-bath'],
      price: 25,
      sold: 482,
      unit: '块',
      options: { 香味: ['玫瑰', '薰衣草', '柠檬草'] },
      optionPictures: ['soap', 'soap-lavender', 'soap-lemon'],
      detail: `橄榄油和椰子油，慢慢皂化四十天，保留下来的甘油就是滋润的来处。
放在沥水的皂碟上，一块能用两个月。`,
    },
    {
      name: '泡沫洗手液，孩子抢着洗手',
      subtitle: '一按就是一朵云',
      pictures: ['handwash', 'handwash-bubbles'],
      price: 19.9,
      original: 29.9, // the price shown struck through
      sold: 873,
      unit: '瓶',
      detail: `按出来就是泡沫，不用搓半天。气味是很淡的桃子，洗完手指不涩。
瓶子别扔，补充装拿到驿站来灌，少一半钱。`,
    },
  ],
  口腔: [
    {
      name: '软毛牙刷 家庭四支装',
      subtitle: '四个颜色，不会拿错',
      pictures: ['toothbrush', 'toothbrush-family'],
      price: 22.8,
      sold: 690,
      unit: '组',
      detail: `刷毛尖得像松针，伸得进牙缝，碰到牙龈又是软的。
背面印了日期格，三个月到了，它提醒您换。`,
    },
  ],
  纸品: [
    {
      name: '竹浆卷纸 12卷，居民补贴价',
      subtitle: '每户每月两提',
      pictures: ['paper', 'paper-shelf'],
      price: 15.9,
      original: 32,
      sold: 2018,
      unit: '提',
      // Each user can buy two. Partners of the mall can't buy any: the price is subsidised for residents.
      maxQuantity: 2,
      subsidised: 1,
      detail: `竹子一年成材，不砍树，也不漂白，所以是淡淡的米色。
差价由社区的回收收益补上：您交的旧报纸，换成了便宜的新纸。`,
    },
  ],
  清洁工具: [
    {
      name: '高粱扫帚，扫过不留灰线',
      subtitle: '老手艺，比塑料的好用',
      pictures: ['broom', 'broom-yard'],
      price: 28,
      sold: 155,
      unit: '把',
      detail: `高粱穗子有弹性，贴着地面走，猫毛和头发一次带走。
用之前先在盐水里泡一夜，能多用两年。`,
    },
  ],
};
