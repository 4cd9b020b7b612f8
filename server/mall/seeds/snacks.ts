import type { Shelf } from './goods';

/** The mall's snacks, honey and tea at the first start, by category. */
export const snacks: Shelf = {
  坚果: [
    {
      name: '每日坚果大罐装，一天一把',
      subtitle: '花生、腰果、巴旦木，没有一颗陈的',
      pictures: ['nuts', 'nuts-open'],
      price: 39.9,
      original: 58, // the price shown struck through
      sold: 1284,
      unit: '罐',
      vip: '9.5', // holders of the paid member card pay 95% of the price
      award: { integral: 10 }, // points for each piece bought
      detail: `当月烘焙，低温慢烤，不加油也不加糖。
放在茶几上，一家人看完一集电视，罐子就浅下去一截。`,
    },
  ],
  糖果巧克力: [
    {
      name: '72%黑巧克力，苦一下才甜',
      subtitle: '每天下午三点，掰一小块',
      pictures: ['chocolate', 'chocolate-cocoa'],
      price: 22,
      sold: 358,
      unit: '板',
      options: { 口味: ['原味', '海盐', '橙皮'] },
      detail: `可可脂，不是代可可脂，所以手心一热就化。
掰开的声音很脆，藏着吃容易被孩子听见。`,
    },
  ],
  饼干: [
    {
      name: '黄油曲奇铁盒，巧克力豆管够',
      subtitle: '盒子吃空以后，正好放针线',
      pictures: ['cookies', 'cookies-milk'],
      price: 32.8,
      original: 42,
      sold: 715,
      unit: '盒',
      member: true, // members pay less, by their level
      detail: `发酵黄油打了十五分钟，入口先酥后化。
一盒三十六块，配热牛奶，配动画片。`,
    },
  ],
  糕点: [
    {
      name: '老字号五仁酥饼，六只装',
      subtitle: '外婆那一代人爱吃的味道',
      pictures: ['pastry', 'pastry-tea'],
      price: 36,
      sold: 264,
      unit: '盒',
      detail: `核桃、杏仁、瓜子、芝麻、花生，掰开看得见，嚼起来数得清。
不太甜，泡一壶浓茶，一下午就过去了。`,
    },
  ],
  蜂蜜: [
    {
      name: '枣花蜂蜜 500克，会结晶的真蜜',
      subtitle: '一箱蜂一年只割两次',
      pictures: ['honey', 'honey-bee'],
      price: 58,
      original: 79,
      sold: 503,
      unit: '罐',
      params: [
        ['蜜源', '太行山枣花'],
        ['波美度', '42度以上'],
      ],
      detail: `天冷了会结成细沙一样的晶，用温水坐一坐就化开。
早上一勺兑温水，水别太烫，不然香味先跑了。`,
    },
  ],
  茶和咖啡: [
    {
      name: '茉莉花茶，七窨的香',
      subtitle: '盖碗一揭，整间屋子都是夏天',
      pictures: ['tea', 'tea-cup'],
      price: 68,
      sold: 192,
      unit: '盒',
      options: { 规格: ['100克', '250克'] },
      surcharges: [0, 82], // the surcharge of each option, in yuan
      detail: `伏天的茉莉，夜里开，夜里窨，来回七次，花拿走，香留下。
水八十五度，泡到第四道还有味。`,
    },
  ],
  年货礼盒: [
    {
      name: '年货礼篮，六样装满一桌',
      subtitle: '坚果、糖、酥饼、蜜橘、花茶，还有一副春联',
      pictures: ['new-year', 'new-year-table', 'new-year-envelope'],
      video: 'new-year',
      price: 168,
      original: 218,
      sold: 431,
      unit: '份',
      isNew: true, // marked as new
      vip: '9.5',
      guarantee: '除夕前都送到',
      award: { integral: 50, balance: 5_00 }, // points, and cents for the buyer's balance
      detail: `走亲戚不知道拎什么，就拎这一篮。六样东西都是街坊们自己选出来的，老人孩子都有得吃。
春联是书法班的老师们写的，每一副都不一样，拆开看看您家是哪一句。`,
    },
  ],
};
