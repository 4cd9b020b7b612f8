import { own, type Found, type PageAsked } from '../base/call';
import { parsePrice, centsOf, dateText, timeOf } from '../base/format';
import { DAY } from '../base/time';
import type { Tone } from '../base/status';

/**
 * The status of a pickup, by the server's codes; they aren't in the order of the steps.
 *
 * - "0": waits for a recycler
 * - "2": a recycler has taken it
 * - "1": collected and paid
 * - "3": cancelled, or no recycler has come by the end of its day
 */
export type PickupStatus = '0' | '1' | '2' | '3';

export interface PickupItem {
  name: string;
  /** The chosen weight band as a number (10) and as a text ("5-10kg"); both are 0 if none is chosen. */
  weight: string | number;
  section: string | number;
  /** The path of the picture. */
  images: string;
  /** The estimated price in yuan; 0 if it is to be agreed at the door. */
  price: string | number;
}

/** A resident's booking of a door-to-door pickup. The `receiver` fields are about the resident. */
export interface PickupBooking {
  receiverMobile: string;
  /** The name of the place on the map, such as the community. */
  receiverAddress: string;
  /** The full address with the door. */
  detailed: string;
  longitude: number;
  latitude: number;
  /** The resident's name. */
  receiverContact: string;
  recycleOrderitmEntities: PickupItem[];
  recycleImgEntities: { img: string }[];
  /** The start and the end of the booked time: "2026-12-24 08:00" */
  subscribeTime: string;
  subscribeendTime: string;
  /** For a series of pickups: `regular` is 1, and `subscribeend` the number of days between them. */
  regular?: 1;
  subscribeend?: string;
  remark: string;
}

/** A door-to-door pickup. */
export interface Pickup extends Omit<PickupBooking, 'regular' | 'subscribeend'> {
  id: number;
  orderStatus: PickupStatus;
  /** Set for a pickup of a series. Some servers tell the days between its pickups here, others in `subscribeend`. */
  regular?: string | null;
  subscribeend?: string | null;
  createTime: string;
  /** Sum of the estimates in yuan. */
  totalMoney: number;
  /** The final amount, set at the door. */
  payMoney: number | null;
  /** The id of the recycler who has taken the pickup, or has given it back. */
  deliveryId?: number | null;
  deliveryPhone?: string | null;
  /** The distance from the recycler, in metres. */
  distance?: number | null;
}

/** The steps of a pickup, with the statuses before and after each; the server refuses any other change. */
export const steps = {
  take: { from: ['0'], to: '2' },
  giveBack: { from: ['2'], to: '0' },
  cancel: { from: ['0', '2'], to: '3' },
  /** The pickup's day is over, and no recycler has come. */
  lapse: { from: ['0'], to: '3' },
  /** The final amount is agreed at the door. */
  price: { from: ['2'], to: '2' },
  pay: { from: ['2'], to: '1' },
} satisfies Record<string, { from: PickupStatus[]; to: PickupStatus }>;
export type Step = keyof typeof steps;

export const isStepAllowed = (step: Step, { orderStatus }: Pick<Pickup, 'orderStatus'>) =>
  (steps[step].from as PickupStatus[]).includes(orderStatus);

/** Whether a recycler sees the resident's phone number: only while this recycler has taken the pickup (status "2"). */
export const mayCallResident = (
  { orderStatus, deliveryId }: Pick<Pickup, 'orderStatus' | 'deliveryId'>,
  recycler: number,
) => orderStatus === '2' && deliveryId === recycler;

/** A pickup's status as its page shows it. */
export interface StatusView {
  text: string;
  /** The next step. */
  note?: string;
  tone: Tone;
  /** Picture at the foot of the status banner. */
  picture: string;
  /** The banner is grey. */
  cancelled: boolean;
}
const statusViews: Record<PickupStatus, Omit<StatusView, 'cancelled'>> = {
  0: { text: '待接单', tone: 'waiting', picture: 'wait-recycle' },
  1: { text: '已回收', tone: 'done', picture: 'suc-recycle' },
  2: { text: '回收中', tone: 'moving', picture: 'recycling' },
  3: { text: '已取消', tone: 'ended', picture: 'suc-recycle' },
};
const viewOf = (status: PickupStatus): StatusView => ({
  ...statusViews[status],
  cancelled: status === '3',
});

const isTimeOver = ({ subscribeendTime }: Pick<Pickup, 'subscribeendTime'>) =>
  timeOf(subscribeendTime) < Date.now();

/** The status as the resident sees it. */
export const residentStatus = (pickup: Pickup): StatusView => ({
  ...viewOf(pickup.orderStatus),
  ...(pickup.orderStatus === '0' && {
    note: isTimeOver(pickup) ? '预约的时间已过，还没有回收员接单' : '回收员接单后，会在预约的时间上门',
  }),
});

/**
 * The status as a recycler sees it, in the list of waiting pickups (`fromPool`) or in the recycler's own list. The own
 * list shows a pickup that the recycler has given back as cancelled.
 */
export function recyclerStatus(pickup: Pickup, fromPool: boolean) {
  const isGivenBack = pickup.orderStatus === '0' && !fromPool;
  return viewOf(isGivenBack ? '3' : pickup.orderStatus);
}

/** Also true for a missing value; false for a weight band such as "5-10kg". */
const isZero = (value: string | number | null | undefined) => Number(value ?? 0) === 0;

/** Tells a pickup from others by its resident and address: "林晓梅 滨江花园3号楼502室" */
export const pickupName = ({ receiverContact, detailed }: Pickup) => `${receiverContact} ${detailed}`.trim();

/** Whether the price is still to be agreed at the door. */
export const isOpenPrice = (price: string | number) => isZero(price);

/** The amount paid at the door; undefined until then. */
export const paidYuan = ({ orderStatus, payMoney }: Pickup) =>
  orderStatus === '1' ? (payMoney ?? undefined) : undefined;

/** "27.00", or "面议" if the price is agreed at the door. */
export const priceText = (price: string | number) => (isZero(price) ? '面议' : Number(price).toFixed(2));

/** The weight band after an item's name: "（5-10kg）"; empty if none is chosen. */
export const weightText = ({ section }: PickupItem) => (isZero(section) ? '' : `（${section}）`);

/**
 * The names of a pickup's items for the resident's list: "易拉罐、旧报纸". The item that was added last comes first, as
 * that list shows its picture.
 */
export const itemNames = ({ recycleOrderitmEntities: items }: Pickup) =>
  items
    .map(({ name }) => name)
    .reverse()
    .join('、');

/** The items with their weights, for the recycler: "易拉罐(1-5kg)、旧报纸(5-10kg)" */
export const itemList = ({ recycleOrderitmEntities: items }: Pickup) =>
  items.map(({ name, section }) => (isZero(section) ? name : `${name}(${section})`)).join('、');

/** The sum of the estimated prices, in yuan. */
export const totalOf = (items: PickupItem[]) =>
  items.reduce((cents, { price }) => cents + centsOf(price), 0) / 100;

/** An estimate for the average price `yuan`. Estimates are whole yuan, as nothing has been weighed yet. */
export const estimatedYuan = (yuan: number) => Math.trunc(yuan);

/** The estimated value of some items: "0.00" without items, undefined if it is to be agreed at the door. */
export function estimateOf(items: PickupItem[]) {
  const total = totalOf(items);
  return items.length && !total ? undefined : total.toFixed(2);
}

/** A price typed in yuan, in cents; undefined if it isn't valid. */
export const typedCents = (text: unknown) => parsePrice(String(text ?? ''));

/** The number that represents a weight band: 10 for "5-10kg", 20 for "20kg以上". */
export function bandWeight(kilo: string) {
  const text = kilo.split('k')[0]!;
  const ends = text.split('-');
  return ends.length < 2
    ? text
    : ends.reduce((one, other) => (parseInt(one) > parseInt(other) ? one : other));
}

/** The weight fields of an item; 0 if no band is chosen. */
export const weightFields = (band?: WeightBand) =>
  band ? { weight: bandWeight(band.kilo), section: band.kilo } : { weight: 0, section: 0 };

/** Whether a typed text is a valid number of days between the pickups of a series. */
export const isInterval = (days: string) => /^[1-9]\d{0,2}$/.test(days.trim());

export interface TimeSlot {
  startTime: string;
  endTime: string;
}

/** The local server's time slots start at these hours, and last `SLOT_HOURS`. */
const PICKUP_HOURS = [8, 10, 12, 14, 16, 18, 20];
const SLOT_HOURS = 2;

const hour = (value: number) => `${String(value).padStart(2, '0')}:00`;
/** The time slots of a day on the local server; the app loads them by `timeSlots`. */
export const pickupSlots = () =>
  PICKUP_HOURS.map((from): TimeSlot => ({ startTime: hour(from), endTime: hour(from + SLOT_HOURS) }));

/** The maximum number of photos in a booking, and the maximum length of its remark. */
export const PICKUP_PHOTOS = 3;
export const REMARK_LENGTH = 40;

/** How far ahead the server accepts a booking. The app itself only offers three days (`bookableDays`). */
export const MAX_BOOKING_AHEAD = 31 * DAY;

/** The weight bands of the local server; the app loads them by `weightBands`. */
export const WEIGHTS = ['1-5kg', '5-10kg', '10-20kg', '20-30kg', '30-50kg', '50kg以上'];

/** Today and the next two days, each with the slots that are still to come; days without slots are left out. */
export function bookableDays(slots: TimeSlot[], now = new Date()) {
  const clock = now.toTimeString().slice(0, 5);
  return ['今天', '明天', '后天']
    .map((label, offset) => ({
      label,
      date: dateText(new Date(now.getTime() + offset * DAY)),
      slots: offset ? slots : slots.filter(({ startTime }) => startTime > clock),
    }))
    .filter((day) => day.slots.length);
}

/** Parses a time such as "2026-12-24 08:00". */
export const parsePickupTime = (text: string) => new Date(timeOf(text));

/** The end of a pickup's day, as a timestamp: until then a recycler can take the pickup. */
export const endOfPickupDay = ({ subscribeTime }: Pick<Pickup, 'subscribeTime'>) =>
  timeOf(subscribeTime.slice(0, 10)) + DAY;

/**
 * Whether cancelling a pickup ends its series. Once the pickup's day is over, the next one is booked already, and the
 * series goes on.
 */
export const endsSeries = (pickup: Pick<Pickup, 'subscribeTime' | 'regular'>) =>
  Boolean(pickup.regular) && endOfPickupDay(pickup) > Date.now();

/** The next pickup of a series: the same hours, after as many whole intervals as it takes to lie in the future. */
export function nextWindow(
  pickup: Pick<Pickup, 'subscribeTime' | 'subscribeendTime' | 'subscribeend'>,
  now = new Date(),
) {
  const start = parsePickupTime(pickup.subscribeTime);
  do start.setDate(start.getDate() + Number(pickup.subscribeend));
  while (start <= now);
  const date = dateText(start);
  return {
    subscribeTime: date + pickup.subscribeTime.slice(10),
    subscribeendTime: date + pickup.subscribeendTime.slice(10),
  };
}

/** A weight band that a resident can choose, such as "5-10kg". */
export interface WeightBand {
  kilo: string;
}

export const weightBands = own<void, { list: WeightBand[] }>('/kilo/getKilo?page=1&size=100');
export const timeSlots = own<void, { list: TimeSlot[] }>('/recycle/getTime?page=1&size=100', {
  sends: 'form',
});

/** The average price, in yuan, of this weight (from `bandWeight`) in a category. */
export const averagePrice = own<{ classifyCode: string; kilo: string }, number>('/recycleClassify/priceAvg');

/** Books a pickup; some servers don't answer its id. */
export const bookPickup = own<PickupBooking, { id: number } | null>('/recycleOrder/addOrder', { once: true });

export const pickupById = own<{ id: string | number }, Pickup>('/recycleOrder/selectOrder', {
  gone: '订单不存在',
});

/** Changes a pickup's status, or sets the final amount. The status 2 is sent as a number, the others as texts. */
export const changePickup = own<{ id: string | number; orderStatus?: 2 | '0' | '3'; payMoney?: string }>(
  '/recycleOrder/upateOrder',
);

/** Pays the resident from the recycler's eco-fund (环保金), the purse for recyclables. */
export const payPickup = own<{ id: string | number }>('/recycleOrder/payMoneyOrder');

/** Filters by status, or with `regular` 1 for pickups of a series; empty ones don't apply. */
interface PickupFilter {
  orderStatus: number | string | null;
  regular: number | string | null;
}

/** A resident's own pickups, newest first. */
export const myPickups = own<PickupFilter & PageAsked, Found<Pickup>>('/recycleOrder/order/:page/:size');

/** Pickups that the recycler has taken or given back, in pages of a hundred. */
export const takenPickups = own<PickupFilter & { page: number }, { list: Pickup[] }>(
  '/recycleOrder/recoveryOrder/:page/100',
);

/** Pickups that wait for a recycler, nearest first; some servers answer null if there are none. */
export const waitingPickups = own<{ longitude: number | string; latitude: number | string }, Pickup[] | null>(
  '/recycleOrder/recycleOrderDistance?longitude=:longitude&latitude=:latitude',
);
