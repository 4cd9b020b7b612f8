import type { Ways } from '../goods/shops';
import { demo } from '../../base/accounts';
import { DISTRICT } from '../../town/town';
import { dateText } from '@/resources/base/format';
import type { Opening } from '@/resources/mall/shop';

const pickup = { offline: { freight: 0, free: 0 } };
const allDay: Opening = { hours: [], closed_until: '' };

function nextMonday() {
  const day = new Date();
  day.setDate(day.getDate() + 8 - (day.getDay() || 7));
  return dateText(day);
}

const backTo = (name: string, phone: string, address: string) => ({
  ...{
    name: `${name}售后`,
    phone,
    address: DISTRICT + address,
    remark: '请在包裹里附上订单号，不收到付件。',
  },
});
const toTheMall = (name: string) => ({ name, back: backTo(name, '010-01234567', '和平路36号') });

interface ShopSeed {
  name: string;
  /** The phone of whoever owns it. */
  owner?: string;
  opening: Opening;
  ways: Ways;
  back: ReturnType<typeof backTo>;
}

/** Their places are their numbers: the mall itself comes first. */
export const seededShops = (): ShopSeed[] => [
  {
    ...{ ...toTheMall('邻里商城'), opening: allDay },
    ways: { express: { freight: 8_00, free: 59_00 }, city: { freight: 5_00, free: 39_00 }, ...pickup },
  },
  {
    ...{ ...toTheMall('邻里粮油'), opening: allDay },
    ways: { express: { freight: 12_00, free: 99_00 }, city: { freight: 6_00, free: 59_00 }, ...pickup },
  },
  {
    ...{ ...toTheMall('江畔花坊'), opening: { ...allDay, closed_until: nextMonday() } },
    ways: { city: { freight: 8_00, free: 99_00 }, ...pickup },
  },
  {
    ...{ name: '橙子家果铺', owner: demo.merchant, opening: allDay },
    ways: { express: { freight: 6_00, free: 69_00 }, ...pickup },
    back: backTo('橙子家果铺', demo.merchant, '滨江花园南门东侧3号'),
  },
];
