import { DISTRICT, type Point } from '../../town/town';

/** A store that exists from the first start on. Orders can be picked up there. */
export interface StoreSeed {
  name: string;
  /** The common part of the names of its two pictures. */
  pictures: string;
  /** Its rating, up to 5 stars. */
  score: number;
  hours: string;
  phone: string;
  /** [east, south], in blocks from the middle of the town's communities. */
  place: Point;
  /** Replaces the address that the map has for this place. */
  address?: string;
  /** The id of the merchant's shop; without it, the store is the mall's own. */
  mch?: number;
  /** The description; each line is a paragraph. */
  said: string;
}

export const stores: StoreSeed[] = [
  {
    name: '邻里商城 滨江花园店',
    pictures: 'garden',
    score: 5,
    hours: '周一至周日 7:30-21:30',
    phone: '010-01234501',
    place: [0.3, 1.2],
    said: `就在滨江花园南门里，原来的自行车棚。网上下单，半小时后来取，冷柜里的东西不收保管费。
      门口有小推车，送到楼下记得还回来就行。老人拿不动的，店员帮着送上楼。
      每天晚上八点以后，当天的面包和叶菜半价。`,
  },
  {
    name: '邻里商城 和平里店',
    pictures: 'corner',
    score: 4,
    hours: '周一至周日 8:00-21:00',
    phone: '010-01234502',
    place: [-0.7, 0.7],
    said: `街角那间红顶的小店，一楼自提，二楼有四张桌子，可以坐着等。
      周三上午有师傅磨刀、配钥匙，带上小票免费磨一把。
      门前路窄，开车来的请停在和平里小区东侧的临时车位。`,
  },
  {
    name: '邻里粮油 菜市场店',
    pictures: 'grain',
    score: 5,
    mch: 1,
    hours: '周一至周六 6:30-18:00',
    phone: '010-01234503',
    place: [-1.6, 2.3],
    said: `和平路菜市场进门左手第三间。米和面都是当周碾的，想要多少称多少。
      自己带瓶子来打油，一斤便宜五毛钱。
      十公斤以上的，中午和傍晚各送一趟，附近几个小区都到。`,
  },
  {
    name: '江畔花坊',
    pictures: 'flowers',
    score: 4,
    mch: 2,
    hours: '周一至周日 9:00-19:00',
    phone: '010-01234504',
    place: [2.4, 2.6],
    said: `江畔人家北门外的玻璃房子。花是清早从市场拉回来的，盆栽都在店里养过一周才卖。
      买回家的花养不好，可以连盆带来，店主看看是水多了还是光少了。
      周日下午教插花，只收花材的钱，提前一天打电话。`,
  },
  {
    name: '邻里商城 江南店',
    pictures: 'south',
    score: 3,
    hours: '周一至周日 9:00-22:00',
    phone: '010-01234505',
    place: [-0.4, 6.4],
    said: `江南购物中心负一层，出电梯往右。店面最大，家电和家具都有样品，可以坐一坐、按一按再决定。
      大件当天约车，第二天送到。旧家电一起拉走，按回收价抵钱。`,
  },
  {
    name: '橙子家果铺',
    pictures: 'orchard',
    score: 5,
    mch: 3,
    hours: '周一至周日 7:00-21:00',
    phone: '010-01234506',
    place: [0.8, 1.6],
    address: `${DISTRICT}滨江花园南门东侧3号`,
    said: `滨江花园南门往东五十步，橙色的雨棚底下。每天清晨五点进货，当天的果子当天卖。
      不知道挑哪个，就让店主切一块给您尝。
      网上订的果篮在店里扎，等的时候可以自己选丝带。`,
  },
];
