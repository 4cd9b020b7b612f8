/** A kind of voucher card: each card gets its holder something in a store nearby, once or several times. */
export interface CardSeed {
  name: string;
  /** A file in `/images/mall/cards`. */
  picture: string;
  /** The number of uses, the days for which the card is valid, and the worth of a use in yuan. */
  uses: number;
  days: number;
  worth: number;
  description: string;
  /** The card can't be given away. */
  own?: boolean;
  /** How many cards of this kind there are; without it, there is no limit. */
  count?: number;
  /** The only store that accepts the card; without it, all stores of the mall itself do. */
  store?: string;
}

/** The ids of the cards. */
export const [TEA, WASH, BAKING, FLOWERS, HAIRCUT, STUDY, COURT, LAUNDRY, BREAKFAST, SOY_MILK, FRUIT] = [
  1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11,
] as const;

/** The voucher cards at the first start, by their ids. */
export const cards: Record<number, CardSeed> = {
  [TEA]: {
    name: '街角奶茶兑换卡，任选一杯加一个可颂',
    picture: 'tea',
    uses: 5,
    days: 30,
    worth: 18,
    description: '每次兑换一杯中杯奶茶和一个当天烤的可颂，冷热、甜度都能选。街角奶茶店每天10点到21点营业。',
  },
  [WASH]: {
    name: '小区南门自助洗车卡',
    picture: 'wash',
    uses: 3,
    days: 45,
    worth: 15,
    description: '每次洗15分钟，水枪、泡沫和吸尘都能用。零下的天气停用，有效期不会因此延长。',
  },
  [BAKING]: {
    name: '周末亲子烘焙体验课',
    picture: 'baking',
    count: 12,
    uses: 1,
    days: 60,
    worth: 68,
    description:
      '一个大人带一个孩子，两小时做一个草莓蛋糕带回家。周六、周日下午两点开课，请提前一天打电话留位子。',
  },
  [FLOWERS]: {
    name: '每周一束鲜花卡',
    picture: 'flowers',
    uses: 4,
    days: 75,
    worth: 30,
    description: '每周到花店领一束当季鲜花，老板看着配。哪周没来，花不会累积到下一周。',
  },
  [HAIRCUT]: {
    name: '南门理发店洗剪吹卡',
    picture: 'haircut',
    uses: 6,
    days: 90,
    worth: 38,
    description: '男女老少都能用，一次一位。周末人多，来之前打个电话，少等一会儿。',
  },
  [STUDY]: {
    name: '邻里自习室单日卡',
    picture: 'study',
    uses: 2,
    days: 120,
    worth: 12,
    description: '早上8点到晚上10点，座位随便挑，热水和插座都有。自习室实名登记，请本人使用。',
    own: true,
  },
  [COURT]: {
    name: '活动中心羽毛球场一小时',
    picture: 'court',
    uses: 1,
    days: 30,
    worth: 40,
    description: '工作日白天到场就能打，晚上和周末请先订场地。球拍可以在前台借。',
  },
  [LAUNDRY]: {
    name: '南门洗衣店外套干洗卡',
    picture: 'laundry',
    uses: 1,
    days: 90,
    worth: 25,
    description: '干洗一件外套或大衣，三天后取。皮衣和羽绒服另外算。',
  },
  [BREAKFAST]: {
    name: '和平路包子铺早餐卡',
    picture: 'breakfast',
    uses: 5,
    days: 30,
    worth: 8,
    description: '一笼小笼包配一杯豆浆，早上6点到9点半，卖完为止。',
  },
  [SOY_MILK]: {
    name: '和平路包子铺豆浆卡',
    picture: 'breakfast',
    uses: 1,
    days: 30,
    worth: 2,
    description: '一杯现磨豆浆，早上6点到9点半，卖完为止。',
  },
  [FRUIT]: {
    name: '橙子家鲜切水果卡',
    picture: 'fruit',
    uses: 4,
    days: 60,
    worth: 15,
    description: '每次一盒鲜切水果，三种随便配，现点现切。只在橙子家果铺用，每天7点到21点营业。',
    store: '橙子家果铺',
  },
};
