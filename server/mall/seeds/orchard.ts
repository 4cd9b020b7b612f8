/*
 * Supplies plain data for the fruit shop: each key is a category of the mall, and its list holds
 * complete goods. Nothing fills in missing fields here, unlike in `orchardMore.ts`, so an entry
 * has to name `mch` itself to belong to the shop. `options` and `surcharges` go together by index:
 * the oranges cost 32.8 yuan for 5斤装 and 32.8 + 27 = 59.8 for 10斤装. Other seeds find goods by the
 * beginning of their name, as `pintuan.ts` does with 高山脐橙, so a new name has to keep that
 * beginning. Its discounts there, 6 and 10, follow the order of the options too.
 */
import type { Shelf } from './goods';

/** The id of the fruit shop. */
const mch = 3;
/**
 * The promise to replace spoilt fruit, which goods take over by naming `services`. The fruit, the
 * baskets, the platter and the gift box do so; the chestnuts, the honey and the tea leave it out,
 * as they aren't fresh fruit, and so have no such field at all. All entries that name it share
 * this one array, so code that changed the list of one of them in place would change the others as
 * well. `orchardMore.ts` has the same text as its own default: new wording has to go into both
 * files, or the shop's older and newer fruit would show different promises.
 */
const services = ['坏果包赔'];

/**
 * The first goods of the fruit shop, by the mall's category; `shopCategories` are those in the shop itself. Goods that
 * it has added later are in `orchardMore.ts`.
 */
export const orchard: Shelf = {
  柑橘苹果: [
    {
      name: '高山脐橙 整箱的橙子，一刀下去满手汁',
      shopCategories: ['柑橘香梨'],
      subtitle: '店名里的那只橙子，就是它',
      pictures: ['navel-oranges', 'navel-oranges-juice'],
      price: 32.8,
      original: 45, // the price shown struck through
      sold: 386,
      unit: '箱',
      mch,
      services,
      options: { 规格: ['5斤装', '10斤装'] },
      surcharges: [0, 27], // the surcharge of each option, in yuan
      detail: `八百米的山上，白天晒，夜里凉，糖分就留在果肉里。
皮有一点花，是山风吹的，不影响甜。`,
    },
    {
      name: '雪花香梨 3斤装，梨子咬下去没有渣',
      shopCategories: ['香梨'],
      subtitle: '嗓子干的时候，比水管用',
      pictures: ['pears', 'pears-soup'],
      price: 22,
      sold: 241,
      unit: '份',
      mch,
      services,
      detail: `皮薄得能看见光，洗一洗连皮吃。
剩下两个放冰糖炖一碗，晚上给爸妈端过去。`,
    },
    {
      name: '青苹果 4斤装，酸得刚刚好',
      shopCategories: ['苹果'],
      subtitle: '孕妈妈和程序员的最爱',
      pictures: ['green-apples', 'green-apples-pie'],
      price: 24.9,
      sold: 158,
      unit: '份',
      mch,
      services,
      detail: `先酸后甜，一口就醒。怕酸的切片蘸一点盐，甜味马上就出来。
烤派也用它，烤完还是一片一片的。`,
    },
  ],
  莓果: [
    {
      name: '蓝莓四盒，果霜还在',
      shopCategories: ['蓝莓'],
      subtitle: '洗一把，配一部电影',
      pictures: ['blueberries', 'blueberries-bowl'],
      price: 39.9,
      original: 52,
      sold: 297,
      unit: '份',
      member: true, // members pay less, by their level
      mch,
      services,
      detail: `白白的一层是果霜，说明没有被来回倒腾过。
吃之前再洗，冰箱里能放五天，不过一般放不到第二天。`,
    },
    {
      name: '无籽葡萄 2斤，一颗一颗剪下来',
      shopCategories: ['葡萄'],
      subtitle: '带着小果蒂，不容易坏',
      pictures: ['grapes', 'grapes-picnic'],
      price: 29.8,
      sold: 203,
      unit: '盒',
      mch,
      services,
      detail: `不是一整串扔进盒子，是店主拿着剪刀一颗一颗挑的，坏的、小的都留在店里自己吃。
冻一个小时，就是最简单的冰棍。`,
    },
    {
      name: '车厘子 2斤礼盒，颗颗带梗的大樱桃',
      shopCategories: ['樱桃', '樱桃礼盒'],
      subtitle: '梗是绿的，才是新鲜的',
      pictures: ['cherries', 'cherries-gift'],
      price: 88,
      original: 108,
      sold: 174,
      unit: '盒',
      isNew: true, // marked as new
      mch,
      services,
      detail: `凌晨到的货，上午装盒。个头大小差不多，摆出来好看，分给孩子们也不会吵。`,
    },
  ],
  送礼果篮: [
    {
      name: '探望果篮，六样当季鲜果附卡片',
      shopCategories: ['探望果篮'],
      subtitle: '都是软的、甜的、不用削皮的',
      pictures: ['visit-basket', 'visit-basket-card'],
      price: 128,
      sold: 136,
      unit: '篮',
      member: true,
      mch,
      services,
      detail: `去医院、去看老师、去见好久没见的阿姨，都拿得出手。
想说的话写在备注里，店主替您抄在卡片上。`,
    },
    {
      name: '宴席果盘，按桌数报价',
      shopCategories: ['宴席果盘'],
      subtitle: '生日、满月、乔迁，切好装盘等您来取',
      pictures: ['fruit-platter', 'fruit-platter-party'],
      price: 0,
      sold: 29,
      unit: '桌',
      negotiable: 1, // buyers ask the shop for the price
      ways: ['offline'], // only picked up at the store
      mch,
      services,
      detail: `几桌人、有没有老人孩子、几点开席，说一声，店主配好再报价。
盘子不用洗，第二天带回来就行。`,
    },
  ],
  坚果: [
    {
      name: '糖炒板栗 1斤，栗子出锅不过两小时',
      shopCategories: ['板栗'],
      subtitle: '一捏就开，里面的皮也跟着下来',
      pictures: ['chestnuts', 'chestnuts-hot'],
      price: 18.8,
      sold: 452,
      unit: '袋',
      mch,
      detail: `下午两点和五点各炒一锅，路过南门就能闻到。
凉了也不要紧，放锅里小火翻两分钟，又是刚出锅的样子。`,
    },
  ],
  蜂蜜: [
    {
      name: '橙花蜂蜜 500克，有橙子树的香',
      shopCategories: ['橙花蜜'],
      subtitle: '橙园里的蜂，只在四月忙',
      pictures: ['orange-honey', 'orange-honey-toast'],
      price: 49,
      sold: 118,
      unit: '罐',
      mch,
      detail: `橙子开花只有二十来天，蜜蜂赶着采，一年就这么几十罐。
颜色浅，味道轻，抹面包、拌酸奶都不抢味。`,
    },
  ],
  茶和咖啡: [
    {
      name: '小青柑茶 12颗，泡到第八道还有橘香',
      shopCategories: ['小青柑'],
      subtitle: '一颗一杯，整颗扔进去',
      pictures: ['citrus-tea', 'citrus-tea-cup'],
      price: 46,
      sold: 95,
      unit: '盒',
      mch,
      detail: `没熟的小柑掏空，填上茶叶，太阳底下晒二十天。
第一道水倒掉，第二道开始喝，办公室里的人都会问您泡的什么。`,
    },
  ],
  年货礼盒: [
    {
      name: '橙子家开门礼盒，一箱四样果',
      shopCategories: ['年货礼盒'],
      subtitle: '脐橙、香梨、蓝莓、车厘子',
      pictures: ['orchard-box', 'orchard-box-table'],
      price: 158,
      original: 188,
      sold: 87,
      unit: '箱',
      mch,
      services,
      detail: `过年串门，进门先递上这一箱。四样分格放，路上不会磕碰。
箱子是硬的，吃完可以装孩子的玩具。`,
    },
  ],
};
