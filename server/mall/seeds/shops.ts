import type { Face, Ways } from '../goods/shops';
import { demo } from '../../base/accountRecords';
import { COUNTY, DISTRICT } from '../../town/town';
import { dateText } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import type { Opening } from '@/resources/mall/pages/shop';

// The price of each way of delivery (`freight`), and the order value from which on it is free (`free`), in cents.
const pickup = { offline: { freight: 0, free: 0 } };
const allDay: Opening = { hours: [], closed_until: '' };

/** The next Monday, but never tomorrow: else the shop that is closed until then would open soon after the start. */
function nextMonday() {
  const day = new Date(Date.now() + DAY);
  // Monday is 1 and Sunday 7, for which `getDay` answers 0.
  const weekday = day.getDay() || 7;
  day.setDate(day.getDate() + 8 - weekday);
  return dateText(day);
}

/** Addresses for goods returned to the mall's office; the first is the default. */
export const seededReturnAddresses = [
  { name: '邻里商城售后', mobile: '010-01234567', detail: '和平路36号' },
  { name: '邻里商城大件退货', mobile: '010-01234568', detail: '沿江东路8号2号库' },
].map((address) => ({
  ...address,
  detail: DISTRICT + address.detail,
  address: `北京市东城区${DISTRICT}${address.detail}`,
  province_id: 11,
  city_id: 1101,
  district_id: COUNTY,
  remark: '请在包裹里附上订单号，不收到付件。',
}));

/** The description of a shop that hasn't written one: it has no picture, texts or contacts. */
export const noFace: Face = {
  cover_url: '',
  description: '',
  place: '',
  service_mobile: '',
  web_service_url: '',
  wechat: '',
};
const cover = (name: string) => `/images/mall/shops/${name}.png`;

interface ShopSeed {
  name: string;
  /** The shop's picture, description and contacts. */
  face: Face;
  /** The layout of its category page, see below. */
  cat_style: string;
  /** The phone number of its owner; without one, the mall runs the shop. */
  owner?: string;
  opening: Opening;
  /** The ways of delivery: by courier (`express`), by a rider (`city`), and pickup at a store (`offline`). */
  ways: Ways;
}

/** The shops in the order of their ids: the mall itself is 0. */
export const seededShops = (): ShopSeed[] => [
  {
    name: '邻里商城',
    opening: allDay,
    cat_style: '10', // goods, and beside them a column of categories
    face: { ...noFace, service_mobile: '010-01234567' },
    ways: { express: { freight: 8_00, free: 59_00 }, city: { freight: 5_00, free: 39_00 }, ...pickup },
  },
  {
    name: '邻里粮油',
    opening: allDay,
    cat_style: '6', // wide pictures of categories in three levels
    face: {
      ...noFace,
      cover_url: cover('grain'),
      place: '菜市场左手第三间',
      description: '米面当周碾，想要多少称多少',
      service_mobile: '010-01234503',
    },
    ways: { express: { freight: 12_00, free: 99_00 }, city: { freight: 6_00, free: 59_00 }, ...pickup },
  },
  {
    name: '江畔花坊',
    opening: { ...allDay, closed_until: nextMonday() },
    cat_style: '1', // wide pictures of the first-level categories
    face: {
      ...noFace,
      cover_url: cover('flowers'),
      place: '江畔人家北门外的玻璃房子',
      description: '花是清早从市场拉回来的，盆栽都在店里养过一周',
    },
    ways: { city: { freight: 8_00, free: 99_00 }, ...pickup },
  },
  {
    name: '橙子家果铺',
    owner: demo.merchant,
    opening: allDay,
    cat_style: '7', // small pictures with names, of categories in three levels
    face: {
      ...noFace,
      cover_url: cover('orchard'),
      place: '滨江花园南门东侧3号',
      description: '每天清晨五点进货，当天的果子当天卖',
      web_service_url: '/service/chat?groupid=3', // 3 is the id of this shop
      wechat: 'chengzijia',
    },
    ways: { express: { freight: 6_00, free: 69_00 }, ...pickup },
  },
];
