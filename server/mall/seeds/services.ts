import type { GoodsSeed, Shelf } from './goods';

/** The usual rules for booking: a single day, from today on. */
const bookingRules: GoodsSeed['form'] = {
  form_mode_type: 'calendar', // the buyer chooses days in a calendar
  is_alone: 1, // 0: several days in a row
  has_kuatian: 0, // 1: the day of departure is free of charge
  place_unit: '天',
  is_today: 'today', // 'after': the first day is `after_day` days after today
  after_day: 0,
  is_day: 0, // 1: at most `day_max` days in a row
  day_max: 0,
  customization_status: 0, // 1: the buyer has to fill in a form first
};

/** Goods that are booked by the day (`form-goods`), or sold as codes (`ecard`), by category. */
export const services: Shelf = {
  住宿出游: [
    {
      name: '江畔民宿，亲友来访就住楼下',
      subtitle: '推窗见江，走回家三分钟',
      pictures: ['homestay', 'homestay-bed'],
      price: 168,
      sold: 46,
      unit: '间',
      type: 'form-goods',
      ways: ['offline'], // used on the spot
      options: { 房型: ['大床房', '家庭房'] },
      surcharges: [0, 60], // the surcharge of each option, in yuan
      stock: 3, // for each day
      member: true, // members pay less, by their level
      form: { ...bookingRules, is_alone: 0, has_kuatian: 1, place_unit: '晚', is_day: 1, day_max: 14 },
      services: ['入住前一天可退', '含早餐'],
      detail: `过年家里来人住不下？让爸妈住楼下，早上下来一起喝粥。
下午两点后入住，第二天中午十二点前退房，退房那天不收钱。
床单一客一换，厨房能用，邻居刘姐的手擀面想吃提前说一声。`,
    },
    {
      name: '湖边露营位，帐篷已经搭好',
      subtitle: '带上孩子和零食就行',
      pictures: ['camping', 'camping-day'],
      price: 128,
      sold: 37,
      unit: '位',
      type: 'form-goods',
      ways: ['offline'],
      stock: 6,
      form: { ...bookingRules, is_today: 'after', after_day: 2, customization_status: 1 },
      services: ['下雨全额退款'],
      detail: `帐篷、睡垫、营灯都在，天黑以后有人来帮忙生火。
提前两天预约，告诉我们几个大人几个孩子，睡袋按人头备好。`,
    },
  ],
  上门服务: [
    {
      name: '上门深度保洁，四小时两位阿姨',
      subtitle: '油烟机、窗槽、床底，平时够不着的都擦到',
      pictures: ['cleaning', 'cleaning-done'],
      price: 198,
      original: 260, // the price shown struck through
      sold: 112,
      unit: '次',
      type: 'form-goods',
      ways: ['city'], // the cleaners come to the buyer's address
      stock: 4,
      form: { ...bookingRules, is_today: 'after', after_day: 1 },
      services: ['不满意重做', '自带工具'],
      detail: `两位阿姨同时开工，一位管厨房，一位管卧室，四个小时家里像刚搬进来。
工具和清洁剂她们自己带，您只要留一个插座和一杯热水。`,
    },
  ],
  电子券: [
    {
      name: '江畔影院观影券，当天可用',
      subtitle: '2D、3D都能看，节假日不加价',
      pictures: ['cinema', 'cinema-film'],
      price: 39,
      original: 55,
      sold: 530,
      unit: '张',
      type: 'ecard',
      detail: `付款后马上收到券码，在影院前台或自助机上换票。
爆米花不包括在内，但是闻得到。`,
    },
    {
      name: '街角咖啡馆 10杯卡',
      subtitle: '拿铁、美式、热可可，想喝哪杯喝哪杯',
      pictures: ['coffee-card', 'coffee-card-cup'],
      price: 150,
      original: 220,
      sold: 88,
      unit: '张',
      type: 'ecard',
      maxQuantity: 2, // for each buyer
      detail: `一杯十五块，比排队办会员划算。半年内喝完就行，一次请十个邻居也可以。`,
    },
  ],
};
