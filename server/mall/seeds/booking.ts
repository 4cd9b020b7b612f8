import type { GoodsSeed, Shelf } from './goods';

/** The fields that all services below have in common: buyers book them (`form-goods`), and come to a store. */
const visit = { type: 'form-goods', ways: ['offline'] } satisfies Partial<GoodsSeed>;

/** Services at the mall's stores: the demo goods of its category 到店服务. Prices are in yuan. */
export const atStores: Shelf = {
  到店服务: [
    {
      name: '洗剪吹，到店就坐下',
      subtitle: '剪完不满意，三天内免费再修',
      ...visit,
      pictures: ['haircut', 'haircut-mirror'],
      price: 48,
      sold: 36,
      unit: '次',
      stock: 60,
      // Members pay less.
      member: true,
      options: { 顾客: ['成人', '儿童', '六十岁以上'] },
      // What each option costs on top of the price.
      surcharges: [0, -18, -20],
      services: ['未使用随时退'],
      detail: `周师傅在社区剪了十九年头发，带张照片来，或者说一句“老样子”就行。
孩子怕推子声的，提前讲，师傅用剪刀慢慢剪。`,
    },
    {
      name: '自行车整车保养，骑走就不响了',
      subtitle: '刹车、变速、链条一次调好',
      ...visit,
      pictures: ['bike-care', 'bike-care-tools'],
      price: 68,
      sold: 21,
      unit: '辆',
      stock: 40,
      options: { 车型: ['普通自行车', '变速车', '童车'] },
      surcharges: [0, 20, -20],
      services: ['未使用随时退', '三十天保修'],
      detail: `洗车、上油、打气，刹车皮和辐条逐个检查，大约四十分钟。
需要换零件的先打电话问您，零件按进价收。`,
    },
    {
      name: '狗狗洗澡修毛，出门香一路',
      subtitle: '一次只洗一只，主人可以陪着',
      ...visit,
      pictures: ['dog-bath', 'dog-bath-done'],
      price: 88,
      sold: 29,
      unit: '次',
      stock: 30,
      member: true,
      options: { 体型: ['小型犬', '中型犬', '大型犬'] },
      surcharges: [0, 30, 70],
      services: ['未使用随时退'],
      detail: `温水、吹干、剪指甲、清耳朵，毛打结的地方慢慢梳开。
请带上疫苗本。胆小的狗狗可以先来店里闻一闻、玩一会儿。`,
    },
    {
      name: '亲子烘焙课，带一炉饼干回家',
      subtitle: '一位大人带一个孩子，围裙已经备好',
      ...visit,
      pictures: ['baking-class', 'baking-class-table'],
      price: 128,
      sold: 18,
      unit: '组',
      stock: 24,
      // The most that a user can buy.
      maxQuantity: 2,
      services: ['未使用随时退'],
      detail: `两个小时，从和面开始，饼干的样子孩子自己定。
等烤箱的时候有热可可和故事书。对鸡蛋、牛奶过敏的请提前告诉我们。`,
    },
  ],
};

/** Goods that are cheaper if buyers book them in the mall's sale "booking" (预约), and pick them up at a store. */
export interface BookingSeed {
  /** The beginning of the goods' name. */
  goods: string;
  /** The discount for each piece, in yuan. */
  less: number;
  /** The stores where the goods can be booked, by the endings of their names; if missing, all stores of the shop. */
  stores?: string[];
}

/** Goods that can be booked, by the tabs of the sale's page. */
export const bookingSeeds: Record<string, BookingSeed[]> = {
  到店服务: [
    { goods: '洗剪吹', less: 10 },
    { goods: '自行车整车保养', less: 10, stores: ['和平里店', '江南店'] },
    { goods: '狗狗洗澡修毛', less: 9, stores: ['滨江花园店', '江南店'] },
    { goods: '亲子烘焙课', less: 20, stores: ['江南店'] },
  ],
  现做现取: [
    { goods: '糖炒板栗', less: 3 },
    { goods: '手工三鲜水饺', less: 2 },
    { goods: '探望果篮', less: 8 },
  ],
  到店试穿: [{ goods: '羊羔绒短外套', less: 20 }],
};
