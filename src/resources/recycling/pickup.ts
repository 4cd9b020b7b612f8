import { own, type Found, type PageAsked } from '../base/call';
import { amountOf, centsOf, dateText, timeOf } from '../base/format';
import { DAY } from '../base/time';
import type { Tone } from '../base/status';

/** "0" waits for a recycler, "2" has one, "1" is collected and paid, "3" was cancelled, or taken by nobody. */
export type PickupStatus = '0' | '1' | '2' | '3';

export interface PickupItem {
  name: string;
  /** The band's weight and text; 0 when there is no band. */
  weight: string | number;
  section: string | number;
  images: string;
  /** The estimate in yuan; 0 is to be agreed at the door. */
  price: string | number;
}

/** What a resident sends to have recyclables collected at the door. */
export interface PickupBooking {
  receiverMobile: string;
  receiverAddress: string;
  detailed: string;
  longitude: number;
  latitude: number;
  receiverContact: string;
  recycleOrderitmEntities: PickupItem[];
  recycleImgEntities: { img: string }[];
  subscribeTime: string;
  subscribeendTime: string;
  /** A periodic pickup: 1, and the days from one to the next. */
  regular?: 1;
  subscribeend?: string;
  remark: string;
}

/** A door-to-door pickup. */
export interface Pickup extends Omit<PickupBooking, 'regular' | 'subscribeend'> {
  id: number;
  orderStatus: PickupStatus;
  /** One of a series. Some servers write the days between its pickups here, others in `subscribeend`. */
  regular?: string | null;
  subscribeend?: string | null;
  createTime: string;
  /** Sum of the estimates in yuan. */
  totalMoney: number;
  /** The final amount, set at the door. */
  payMoney: number | null;
  /** The recycler who has the pickup, or had it last. */
  deliveryId?: number | null;
  deliveryPhone?: string | null;
  /** Metres from the recycler who asks. */
  distance?: number | null;
}

/** Which status each step leads from and to; everything else is refused. */
export const steps = {
  take: { from: ['0'], to: '2' },
  giveBack: { from: ['2'], to: '0' },
  cancel: { from: ['0', '2'], to: '3' },
  /** Its day is over, and nobody has come. */
  lapse: { from: ['0'], to: '3' },
  /** The final amount is agreed at the door. */
  price: { from: ['2'], to: '2' },
  pay: { from: ['2'], to: '1' },
} satisfies Record<string, { from: PickupStatus[]; to: PickupStatus }>;
export type Step = keyof typeof steps;

export const allows = (step: Step, { orderStatus }: Pick<Pickup, 'orderStatus'>) =>
  (steps[step].from as PickupStatus[]).includes(orderStatus);

/** A recycler needs a resident's number only to call, while the pickup is under way and theirs. */
export const mayCallResident = (
  { orderStatus, deliveryId }: Pick<Pickup, 'orderStatus' | 'deliveryId'>,
  recycler: number,
) => orderStatus === '2' && deliveryId === recycler;

export interface Face {
  text: string;
  /** What comes next. */
  note?: string;
  tone: Tone;
  /** Picture at the foot of the status banner. */
  picture: string;
  /** The banner is grey. */
  cancelled: boolean;
}
const faces: Record<PickupStatus, Omit<Face, 'cancelled'>> = {
  0: { text: '待接单', tone: 'waiting', picture: 'wait-recycle' },
  1: { text: '已回收', tone: 'done', picture: 'suc-recycle' },
  2: { text: '回收中', tone: 'moving', picture: 'recycling' },
  3: { text: '已取消', tone: 'ended', picture: 'suc-recycle' },
};
const faceOf = (status: PickupStatus): Face => ({
  ...faces[status],
  cancelled: status === '3',
});

const isOver = ({ subscribeendTime }: Pick<Pickup, 'subscribeendTime'>) =>
  timeOf(subscribeendTime) < Date.now();

/** How a pickup stands, as its resident reads it. */
export const residentFace = (pickup: Pickup): Face => ({
  ...faceOf(pickup.orderStatus),
  ...(pickup.orderStatus === '0' && {
    note: isOver(pickup) ? '预约的时间已过，还没有回收员接单' : '回收员接单后，会在预约的时间上门',
  }),
});

/** As a recycler reads it: on the recycler's own list, what was given back counts as cancelled. */
export function recyclerFace(pickup: Pickup, fromPool: boolean) {
  const givenBack = pickup.orderStatus === '0' && !fromPool;
  return faceOf(givenBack ? '3' : pickup.orderStatus);
}

const nothing = (value: string | number | null | undefined) => Number(value ?? 0) === 0;

/** Tells a pickup from others by its resident and address: "林晓梅 滨江花园3号楼502室" */
export const pickupName = ({ receiverContact, detailed }: Pickup) => `${receiverContact} ${detailed}`.trim();

/** Nobody can say yet what it is worth. */
export const isOpenPrice = (price: string | number) => nothing(price);

/** What was paid at the door; undefined until then. */
export const paidYuan = ({ orderStatus, payMoney }: Pickup) =>
  orderStatus === '1' ? (payMoney ?? undefined) : undefined;

/** "27.00", or that the price is agreed at the door. */
export const priceText = (price: string | number) => (nothing(price) ? '面议' : Number(price).toFixed(2));

export const sectionText = ({ section }: PickupItem) => (nothing(section) ? '' : `（${section}）`);

/** "易拉罐、旧报纸": the last one added comes first. */
export const itemNames = ({ recycleOrderitmEntities: items }: Pickup) =>
  items
    .map(({ name }) => name)
    .reverse()
    .join('、');

/** "易拉罐(1-5kg)、旧报纸(5-10kg)", as a recycler reads what there is to carry. */
export const itemList = ({ recycleOrderitmEntities: items }: Pickup) =>
  items.map(({ name, section }) => (nothing(section) ? name : `${name}(${section})`)).join('、');

export const totalOf = (items: PickupItem[]) =>
  items.reduce((cents, { price }) => cents + centsOf(price), 0) / 100;

/** An estimate has no cents: nobody has weighed anything yet. */
export const estimatedYuan = (worth: number) => Math.trunc(worth);

/** What things are worth, about; undefined where it is agreed at the door. */
export function estimateOf(items: PickupItem[]) {
  const total = totalOf(items);
  return items.length && !total ? undefined : total.toFixed(2);
}

/** The amount in cents that a person has typed in yuan; undefined when it is none. */
export const typedCents = (text: unknown) => amountOf(String(text ?? ''));

/** The weight that stands for a band: "5-10kg" is 10, "20kg以上" is 20. */
export function bandWeight(kilo: string) {
  const text = kilo.split('k')[0]!;
  const ends = text.split('-');
  return ends.length < 2
    ? text
    : ends.reduce((one, other) => (parseInt(one) > parseInt(other) ? one : other));
}

/** What an item says of its weight; without a band nobody knows. */
export const loadOf = (band?: WeightBand) =>
  band ? { weight: bandWeight(band.kilo), section: band.kilo } : { weight: 0, section: 0 };

/** Whether a typed number of days can lie between the pickups of a series. */
export const isInterval = (days: string) => /^[1-9]\d{0,2}$/.test(days.trim());

export interface TimeSlot {
  startTime: string;
  endTime: string;
}

/** From these hours on somebody can come, each time within so many hours. */
const PICKUP_HOURS = [8, 10, 12, 14, 16, 18, 20];
const WITHIN_HOURS = 2;

const hour = (value: number) => `${String(value).padStart(2, '0')}:00`;
/** When somebody can come on each day. */
export const pickupSlots = () =>
  PICKUP_HOURS.map((from): TimeSlot => ({ startTime: hour(from), endTime: hour(from + WITHIN_HOURS) }));

/** How many photos and letters a booking takes. */
export const PICKUP_PHOTOS = 3;
export const REMARK_LENGTH = 40;

/** How far ahead a pickup can be booked. */
export const BOOKED_AHEAD = 31 * DAY;

/** What somebody can say of how heavy something is. */
export const WEIGHTS = ['1-5kg', '5-10kg', '10-20kg', '20-30kg', '30-50kg', '50kg以上'];

/** The days on which somebody can come, each with the slots that still lie ahead. */
export function openDays(slots: TimeSlot[], now = new Date()) {
  const clock = now.toTimeString().slice(0, 5);
  return ['今天', '明天', '后天']
    .map((label, offset) => ({
      label,
      date: dateText(new Date(now.getTime() + offset * DAY)),
      slots: offset ? slots : slots.filter(({ startTime }) => startTime > clock),
    }))
    .filter((day) => day.slots.length);
}

/** "2026-12-24 08:00" as a time. */
export const windowTime = (text: string) => new Date(timeOf(text));

/** The end of a pickup's day, in milliseconds: until then a recycler can take it. */
export const lastsUntil = ({ subscribeTime }: Pick<Pickup, 'subscribeTime'>) =>
  timeOf(subscribeTime.slice(0, 10)) + DAY;

/** Whether a series ends with it where it is cancelled: once its day is over, the next one is booked already. */
export const endsSeries = (pickup: Pick<Pickup, 'subscribeTime' | 'regular'>) =>
  Boolean(pickup.regular) && lastsUntil(pickup) > Date.now();

/** When somebody comes next in a series: the same hours, moved on by whole intervals until they lie ahead. */
export function nextWindow(
  pickup: Pick<Pickup, 'subscribeTime' | 'subscribeendTime' | 'subscribeend'>,
  now = new Date(),
) {
  const start = windowTime(pickup.subscribeTime);
  do start.setDate(start.getDate() + Number(pickup.subscribeend));
  while (start <= now);
  const date = dateText(start);
  return {
    subscribeTime: date + pickup.subscribeTime.slice(10),
    subscribeendTime: date + pickup.subscribeendTime.slice(10),
  };
}

export interface WeightBand {
  kilo: string;
}

export const weightBands = own<void, { list: WeightBand[] }>('/kilo/getKilo?page=1&size=100');
export const timeSlots = own<void, { list: TimeSlot[] }>('/recycle/getTime?page=1&size=100', {
  sends: 'form',
});

/** What a weight of a category is worth on average. */
export const averagePrice = own<{ classifyCode: string; kilo: string }, number>('/recycleClassify/priceAvg');

/** Some servers only say that it is booked. */
export const bookPickup = own<PickupBooking, { id: number } | null>('/recycleOrder/addOrder', { once: true });

export const pickupById = own<{ id: string | number }, Pickup>('/recycleOrder/selectOrder', {
  gone: '订单不存在',
});

/** Takes a step, or sets the final amount. The code of a pickup that is taken travels as a number, others as texts. */
export const changePickup = own<{ id: string | number; orderStatus?: 2 | '0' | '3'; payMoney?: string }>(
  '/recycleOrder/upateOrder',
);

/** Pays the resident from the recycler's eco-fund. */
export const payPickup = own<{ id: string | number }>('/recycleOrder/payMoneyOrder');

interface PickupFilter {
  orderStatus: number | string | null;
  regular: number | string | null;
}

/** A resident's own pickups, newest first. */
export const myPickups = own<PickupFilter & PageAsked, Found<Pickup>>('/recycleOrder/order/:page/:size');

/** What the recycler has taken or given back, a hundred a page. */
export const takenPickups = own<PickupFilter & { page: number }, { list: Pickup[] }>(
  '/recycleOrder/recoveryOrder/:page/100',
);

/** What waits for a recycler, nearest first. */
export const waitingPickups = own<{ longitude: number | string; latitude: number | string }, Pickup[] | null>(
  '/recycleOrder/recycleOrderDistance?longitude=:longitude&latitude=:latitude',
);
