import type { Face, Ways } from '../goods/shops';
import { demo } from '../../base/accountRecords';
import { COUNTY, DISTRICT } from '../../town/town';
import { dateText } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import type { Opening } from '@/resources/mall/pages/shop';

const pickup = { offline: { freight: 0, free: 0 } };
const allDay: Opening = { hours: [], closed_until: '' };

/** A Monday at least two days ahead, so that the shop is still closed for users who look past midnight on a Sunday. */
function nextMonday() {
  const day = new Date(Date.now() + DAY);
  day.setDate(day.getDate() + 8 - (day.getDay() || 7));
  return dateText(day);
}

/** Addresses for goods returned to the mall's office; the first is the default. */
export const seededReturnAddresses = [
  { name: '邻里商城售后', mobile: '010-01234567', detail: '和平路36号' },
  { name: '邻里商城大件退货', mobile: '010-01234568', detail: '沿江东路8号2号库' },
].map((entry) => ({
  ...entry,
  detail: DISTRICT + entry.detail,
  address: `北京市东城区${DISTRICT}${entry.detail}`,
  province_id: 11,
  city_id: 1101,
  district_id: COUNTY,
  remark: '请在包裹里附上订单号，不收到付件。',
}));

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
  face: Face;
  /** The layout of its category page. */
  cat_style: string;
  /** The phone number of its owner. */
  owner?: string;
  opening: Opening;
  ways: Ways;
}

/** The shops in the order of their ids: the mall itself is 0. */
export const seededShops = (): ShopSeed[] => [
  {
    name: '邻里商城',
    opening: allDay,
    cat_style: '10',
    face: { ...noFace, service_mobile: '010-01234567' },
    ways: { express: { freight: 8_00, free: 59_00 }, city: { freight: 5_00, free: 39_00 }, ...pickup },
  },
  {
    name: '邻里粮油',
    opening: allDay,
    cat_style: '6',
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
    cat_style: '1',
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
    cat_style: '7',
    face: {
      ...noFace,
      cover_url: cover('orchard'),
      place: '滨江花园南门东侧3号',
      description: '每天清晨五点进货，当天的果子当天卖',
      web_service_url: '/service/chat?groupid=3',
      wechat: 'chengzijia',
    },
    ways: { express: { freight: 6_00, free: 69_00 }, ...pickup },
  },
];
