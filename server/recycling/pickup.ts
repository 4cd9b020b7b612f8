import * as v from 'valibot';
import { pictureOfItem } from './recyclables';
import { ecoFund, addPastChange } from './ecoFund';
import { recyclerOf } from './recycler';
import { accountByPhone, demo, type AccountRow } from '../base/accountRecords';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction, update } from '../base/database';
import { limitAndOffset, pageOfRows } from '../base/paging';
import { scheduleJob, onJob } from '../base/due';
import { id, list, maybe, number, paging, sizedPaging, text } from '../base/shapes';
import { uploadedPath } from '../base/upload';
import { notify, noticeHtml } from '../community/notice';
import { communities, kilometres, readPosition } from '../town/places';
import { phoneHide, phoneReg } from '@/resources/base/checks';
import { centsOf, centsText, dayName, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { pickupRecords, pickupsThisMonth, pickupsTaken } from '@/resources/recycling/ecoFund';
import {
  isStepAllowed,
  MAX_BOOKING_AHEAD,
  bookPickup,
  changePickup,
  isInterval,
  endOfPickupDay,
  weightFields,
  mayCallResident,
  myPickups,
  nextWindow,
  payPickup,
  PICKUP_PHOTOS,
  pickupById,
  pickupSlots,
  REMARK_LENGTH,
  steps,
  takenPickups,
  timeSlots,
  totalOf,
  typedCents,
  waitingPickups,
  weightBands,
  WEIGHTS,
  parsePickupTime,
  type Pickup,
  type PickupItem,
  type PickupStatus,
  type Step,
} from '@/resources/recycling/pickup';

// Values of a pickup's `orderStatus`.
/** No recycler has taken the pickup yet, or the one who had taken it gave it back. */
const WAITING = '0';
/** The recycler has collected the items, and paid for them. */
const PAID = '1';
/** A recycler is going to come. */
const TAKEN = '2';
/** The resident has cancelled the pickup, or no recycler has taken it in time. */
const CANCELLED = '3';

/**
 * A pickup as it is stored: money in cents, lists as JSON, all other fields as the app gets them.
 *
 * - `subscribeTime`, `subscribeendTime`: the start and the end of the booked time
 * - `receiver…`, `detailed`: the resident, and the full address
 * - `regular`, `subscribeend`: only set for a series; `subscribeend` is the number of days between its pickups
 * - `deliveryId`, `deliveryPhone`: the recycler
 */
interface PickupRow extends Omit<
  Pickup,
  'recycleOrderitmEntities' | 'recycleImgEntities' | 'totalMoney' | 'payMoney' | 'distance'
> {
  /** The resident. */
  account: number;
  items: string;
  photos: string;
  /** The sum of the estimated prices. */
  total: number;
  /** The final amount; null until the recycler has entered it. */
  pay: number | null;
  takenTime: string | null;
  paidTime: string | null;
  /** 1 once the next pickup of the series is booked. */
  followed: 0 | 1;
}

table(
  `CREATE TABLE pickups (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, orderStatus TEXT NOT NULL DEFAULT '0',
    regular TEXT, subscribeend TEXT, createTime TEXT NOT NULL, subscribeTime TEXT NOT NULL,
    subscribeendTime TEXT NOT NULL, receiverContact TEXT NOT NULL, receiverMobile TEXT NOT NULL,
    receiverAddress TEXT NOT NULL, detailed TEXT NOT NULL, longitude REAL NOT NULL, latitude REAL NOT NULL,
    remark TEXT NOT NULL, items TEXT NOT NULL, photos TEXT NOT NULL, total INTEGER NOT NULL,
    pay INTEGER CHECK (pay >= 0), deliveryId INTEGER REFERENCES accounts, deliveryPhone TEXT, takenTime TEXT, paidTime TEXT,
    followed INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX pickups_of ON pickups (account);`,
  seed,
);

/** Adds made-up pickups in all states. */
function seed() {
  // The neighbour also owns a station, but books here as a resident.
  const [resident, recycler, neighbour] = [demo.resident, demo.recycler, demo.owner].map((phone) =>
    accountByPhone(phone)!,
  ) as [AccountRow, AccountRow, AccountRow];
  const timeIn = (days: number) => timeChange(Date.now() + days * DAY);
  /**
   * Adds a pickup that was booked `days` from now, a number below 0. `itemTexts` has the items to collect, each with
   * its weight band and estimated price: "旧报纸/5-10kg/9.00". "沙发/0/0" has no weight, and its price is agreed at the
   * door. `home` is the index of the resident's community.
   */
  const book = (
    bookedBy: AccountRow,
    days: number,
    itemTexts: string,
    change: Partial<PickupRow> & { home?: number; detailed?: string } = {},
  ) => {
    const { home = 0, detailed = '3号楼2单元1102室', ...changedColumns } = change;
    const { housingName, longitude, latitude } = communities[home]!;
    const items = itemTexts.split(' ').map((itemText) => {
      const [name = '', weightBand = '', price] = itemText.split('/');
      return itemOf({ name, section: weightBand, price: price ?? '', images: pictureOfItem(name) });
    });
    const createTime = timeIn(days);
    // Past pickups were on the day after the booking; recent ones are for tomorrow.
    const day = timeIn(days < -1 ? days + 1 : 1).slice(0, 10);
    const id = insert('pickups', {
      id: newId(createTime),
      account: bookedBy.id,
      createTime,
      remark: '',
      subscribeTime: `${day} 10:00`,
      subscribeendTime: `${day} 12:00`,
      receiverContact: bookedBy.name,
      receiverMobile: bookedBy.phone,
      receiverAddress: housingName,
      detailed: `${housingName}${detailed}`,
      longitude,
      latitude,
      items: JSON.stringify(items),
      photos: '[]',
      total: centsOf(totalOf(items)),
      ...(changedColumns as Record<string, string>),
    });
    const pickup = find(id)!;
    if (pickup.paidTime) payOut(pickup, pickup.paidTime);
    else scheduleLapse(pickup);
  };
  /** The fields of a pickup that the demo recycler took `days` from now. */
  const taken = (days: number) => ({
    deliveryId: recycler.id,
    deliveryPhone: recycler.phone,
    takenTime: timeIn(days),
  });
  /** The fields of a pickup that was paid with `cents`, 0.1 days after the recycler took it. */
  const paid = (days: number, cents: number) => {
    return { ...taken(days), orderStatus: PAID, pay: cents, paidTime: timeIn(days + 0.1) } as const;
  };
  // The tests open screens with this fixed id (`*.example.json`); all other ids depend on the day of the first start.
  book(resident, -50, '纸箱/10-20kg/18.00', { ...paid(-49, 24_10), id: 20260101001 });
  book(resident, -34, '电视机/0/0', { orderStatus: CANCELLED });
  book(resident, -22, '牛仔裤/1-5kg/3.00 外套/5-10kg/6.00 洗衣机/0/0', paid(-21, 88_00));
  book(resident, -8, '旧报纸/5-10kg/9.00 纸箱/10-20kg/18.00 塑料瓶/1-5kg/6.00', paid(-7, 36_50));
  // The resident withdrew 20 yuan four days ago. The number of that withdrawal ends with 12.
  addPastChange(resident.id, -20_00, 4, 12);
  book(resident, -0.6, '沙发/0/0');
  book(neighbour, -0.4, '旧书本/20-30kg/27.00 纸箱/5-10kg/9.00', { home: 1, detailed: '5号楼1单元301室' });
  book(neighbour, -0.3, '塑料瓶/5-10kg/12.00', {
    home: 3,
    detailed: '1号楼3单元502室',
    // A series: the next pickup is seven days later.
    regular: '1',
    subscribeend: '7',
  });
  book(resident, -0.1, '旧报纸/5-10kg/9.00 易拉罐/1-5kg/18.00', {
    ...taken(-0.05),
    orderStatus: TAKEN,
    remark: '到了请按门铃',
  });
}

/**
 * A pickup as the app gets it. The resident's phone number is complete only for the resident, and for a recycler who
 * may call.
 */
function shownPickup(
  { account, followed: _followed, items, photos, total, pay, ...pickup }: PickupRow,
  { id: reader }: AccountRow,
): Pickup {
  const { receiverMobile } = pickup;
  const maySeeNumber = account === reader || mayCallResident(pickup, reader);
  return {
    ...pickup,
    receiverMobile: maySeeNumber ? receiverMobile : phoneHide(receiverMobile),
    recycleOrderitmEntities: JSON.parse(items),
    recycleImgEntities: JSON.parse(photos),
    totalMoney: total / 100,
    payMoney: pay === null ? null : pay / 100,
  };
}

/** The id of a new pickup: its date, and a count of the day's pickups in three digits (20261224001). */
function newId(time: string) {
  const dayStart = Number(time.slice(0, 10).replaceAll('-', '')) * 1000;
  const latestId = row<{ id: number | null }>('SELECT MAX(id) AS id FROM pickups')!.id ?? 0;
  return Math.max(dayStart, latestId) + 1;
}

const bands = WEIGHTS.map((kilo) => ({ kilo }));
answerAll(weightBands, () => ({ list: bands }));

answerAll(timeSlots, () => ({ list: pickupSlots() }));

/**
 * Converts a booked item for storing: `section` is its weight band, `price` the estimate that the resident has seen.
 */
function itemOf({
  name,
  images,
  section,
  price,
}: Record<'name' | 'images' | 'section' | 'price', string>): PickupItem {
  const weight = weightFields(bands.find(({ kilo }) => kilo === section));
  const estimate = (typedCents(price) ?? 0) / 100;
  return { name, images, ...weight, price: estimate.toFixed(2) };
}

/** Refuses a booked time that isn't valid, is over, or is too far ahead. */
function checkWindow(start: string, end: string) {
  // A valid time is still the same after it was parsed and written again.
  const areValidTimes = [start, end].every((time) => timeChange(parsePickupTime(time)).slice(0, 16) === time);
  const isSameDay = start.slice(0, 10) === end.slice(0, 10);
  if (!areValidTimes || !isSameDay || start >= end) throw new Refusal('请选择回收时间');
  if (parsePickupTime(end) <= new Date()) throw new Refusal('预约时间已过，请重新选择');
  if (parsePickupTime(end).getTime() > Date.now() + MAX_BOOKING_AHEAD)
    throw new Refusal('请选择一个月内的时间');
}

const item = v.object({
  name: text(40, '请选择回收物品'),
  images: text(),
  section: text(20),
  price: text(20),
});
const photo = v.object({ img: text() });

const booking = v.object({
  receiverContact: text(40),
  receiverMobile: v.pipe(text(20, '请添加地址'), v.check(phoneReg, '手机号有误，请检查地址')),
  receiverAddress: text(),
  detailed: text(200, '请添加地址'),
  longitude: number(),
  latitude: number(),
  remark: text(REMARK_LENGTH),
  subscribeTime: text(16),
  subscribeendTime: text(16),
  // 1 books a series, with a pickup every `subscribeend` days.
  regular: maybe(id()),
  subscribeend: maybe(text(10)),
  recycleOrderitmEntities: list(item, 50),
  recycleImgEntities: list(photo, PICKUP_PHOTOS),
});

answer(bookPickup, booking, ({ asked, user }) => {
  const isSeries = asked.regular === 1;
  const {
    recycleOrderitmEntities: bookedItems,
    recycleImgEntities,
    regular: _regular,
    subscribeend,
    ...rest
  } = asked;
  if (!bookedItems.length) throw new Refusal('请选择回收物品');
  if (isSeries && !isInterval(subscribeend)) throw new Refusal('定期天数须为1以上的整数');
  checkWindow(rest.subscribeTime, rest.subscribeendTime);
  const items = bookedItems.map(itemOf);
  // Only photos that were uploaded to this server.
  const photos = recycleImgEntities.filter(({ img }) => uploadedPath(img));
  const createTime = timeChange(new Date());
  return transaction(() => {
    const id = insert('pickups', {
      id: newId(createTime),
      account: user.id,
      createTime,
      ...rest,
      ...(isSeries ? { regular: '1', subscribeend } : {}),
      items: JSON.stringify(items),
      photos: JSON.stringify(photos),
      total: centsOf(totalOf(items)),
    });
    scheduleLapse({ id, ...rest });
    return { id };
  });
});

/** Filters of a list; an empty one matches all pickups. Any value of `regular` selects the pickups of series. */
const filter = { orderStatus: text(2), regular: text(2) };

answer(
  myPickups,
  v.object({ ...filter, ...sizedPaging }),
  ({ asked: { orderStatus, regular, page, size }, user }) => {
    const { list, lastPage } = pageOfRows<PickupRow>(
      { page, size },
      `SELECT * FROM pickups WHERE account = ? ${regular && 'AND regular IS NOT NULL'}
         AND (? = '' OR orderStatus = ?) ORDER BY createTime DESC, id DESC`,
      user.id,
      orderStatus,
      orderStatus,
    );
    return { list: list.map((pickup) => shownPickup(pickup, user)), lastPage };
  },
);

/**
 * SQL: the status by which recyclers filter the list of their own pickups. With `WAITING` they find those that they
 * gave back, which have no `deliveryPhone`, even if these were cancelled since.
 */
const statusForRecycler = `iif(orderStatus = '${CANCELLED}' AND deliveryPhone IS NULL, '${WAITING}', orderStatus)`;

/** The page size that the calls have in their paths. */
const PAGE_SIZE = 100;

/** The pickups that a recycler has taken or given back: first those still to be collected, by their time. */
answer(
  takenPickups,
  v.object({ ...filter, page: paging.page }),
  ({ asked: { orderStatus, regular, page }, user }) => ({
    list: rows<PickupRow>(
      `SELECT * FROM pickups WHERE deliveryId = ? AND (? = '' OR ${statusForRecycler} = ?)
     AND (? = '' OR regular IS NOT NULL)
     ORDER BY orderStatus = '${TAKEN}' DESC, iif(orderStatus = '${TAKEN}', subscribeTime, ''), takenTime DESC, id DESC LIMIT ? OFFSET ?`,
      user.id,
      orderStatus,
      orderStatus,
      regular,
      ...limitAndOffset({ page, size: PAGE_SIZE }),
    ).map((pickup) => shownPickup(pickup, user)),
  }),
);

function mustBeRecycler(user: AccountRow) {
  const recycler = recyclerOf(user);
  if (!recycler) throw new Refusal('您还不是回收员', 403);
  return recycler;
}

/** The pickups that a recycler can take, nearest first. */
answer(waitingPickups, v.object({ longitude: text(24), latitude: text(24) }), ({ asked, user }) => {
  mustBeRecycler(user);
  const phonePosition = readPosition(asked);
  const waiting = rows<PickupRow>(
    `SELECT * FROM pickups WHERE orderStatus = '${WAITING}' ORDER BY subscribeTime, id`,
  ).map((pickup) => {
    const door = readPosition(pickup);
    // In metres; undefined if one of the positions is unknown.
    const distance = phonePosition && door && Math.round(kilometres(phonePosition, door) * 1000);
    return { ...shownPickup(pickup, user), distance };
  });
  return phonePosition
    ? waiting.sort((one, other) => (one.distance ?? Infinity) - (other.distance ?? Infinity))
    : waiting;
});

const find = (id: number) => row<PickupRow>('SELECT * FROM pickups WHERE id = ?', id);

/** Messages for a step that a pickup with this status doesn't allow. */
const refusals: Record<PickupStatus, string> = {
  [WAITING]: '订单已退回，请重新接单',
  [PAID]: '订单已完成',
  [TAKEN]: '订单已被接单',
  [CANCELLED]: '订单已取消',
};

answer(pickupById, v.object({ id: id() }), ({ asked, user }) => {
  const pickup = find(asked.id);
  if (pickup && [pickup.account, pickup.deliveryId].includes(user.id)) return shownPickup(pickup, user);
  if (!pickup || !recyclerOf(user)) throw new Refusal('订单不存在', 404);
  // A recycler opens the pickup from the list of waiting ones. If another recycler was faster, the message says that
  // the pickup is taken, even if it is paid already.
  if (pickup.orderStatus !== WAITING)
    throw new Refusal(refusals[pickup.orderStatus === CANCELLED ? CANCELLED : TAKEN], 409);
  return shownPickup(pickup, user);
});

/**
 * Takes a step of a pickup, such as `cancel`: stores its new status and the `changes`. It does so only if the pickup's
 * status allows the step, and if the columns in `required` have these values, such as the recycler's id. Of two
 * recyclers at the same moment only one succeeds.
 *
 * Answers false if the same step was taken before, as the app sends a request again if its answer was lost. To
 * recognise this, the pickup is compared with the new status, `required` and `changes`. `times` are stored, too, but
 * not compared, as they differ each time. Any other step that isn't allowed is refused.
 */
function applyStep(
  step: Step,
  id: number,
  required: Partial<PickupRow>,
  changes: Partial<PickupRow> = {},
  times = {},
) {
  const { from, to } = steps[step];
  const record = { orderStatus: to, ...changes, ...times };
  const requiredSql = Object.keys(required).map((column) => `AND ${column} = ?`);
  const where = `id = ? AND orderStatus IN ('${from.join("', '")}') ${requiredSql.join(' ')}`;
  if (update('pickups', record, where, id, ...Object.values(required))) return true;

  const current = find(id);
  if (!current) throw new Refusal('订单不存在');
  // Setting the price doesn't change the status, which may be "paid" by now.
  const expected = { orderStatus: step === 'price' ? current.orderStatus : to, ...required, ...changes };
  const isDone = Object.entries(expected).every(
    ([name, value]) => current[name as keyof PickupRow] === value,
  );
  // If a recycler gives a pickup back twice, the second request is refused with the message that it was given back.
  if (isDone && current.orderStatus !== WAITING) return false;
  // If another recycler has taken the pickup and even paid for it, the message says that it was taken.
  const isTakenByOther = step === 'take' && current.orderStatus === PAID;
  throw new Refusal(refusals[isTakenByOther ? TAKEN : current.orderStatus]);
}

const statusChange = v.object({ id: id(), orderStatus: maybe(text(2)), payMoney: maybe(text(20)) });

/** Takes the step that leads to the new status. Without a status, sets the final amount (`payMoney`). */
answer(changePickup, statusChange, ({ asked: { id, orderStatus, payMoney }, user }) => {
  switch (orderStatus) {
    case '': {
      const pay = typedCents(payMoney);
      if (pay === undefined) throw new Refusal('请输入正确的金额');
      return void applyStep('price', id, { deliveryId: user.id }, { pay });
    }
    case TAKEN: {
      const { phone: deliveryPhone } = mustBeRecycler(user);
      return void applyStep(
        'take',
        id,
        {},
        { deliveryId: user.id, deliveryPhone },
        { takenTime: timeChange(new Date()) },
      );
    }
    case WAITING:
      // `deliveryId` stays, so that the pickup is on this recycler's list until another recycler takes it.
      return transaction(() => {
        if (!applyStep('giveBack', id, { deliveryId: user.id }, { deliveryPhone: null, pay: null })) return;
        const pickup = find(id)!;
        scheduleLapse(pickup);
        // If the pickup's day is over, the job `LAPSE` notifies the resident at once.
        if (endOfPickupDay(pickup) < Date.now()) return;
        const content = `回收员来不了${dayOf(pickup)}的上门回收了，正在等其他回收员接单。`;
        notify(pickup.account, 'recycling', content);
      });
    case CANCELLED:
      return transaction(() => {
        const before = find(id);
        if (!applyStep('cancel', id, { account: user.id }) || before?.orderStatus !== TAKEN) return;
        const content = noticeHtml`${dayOf(before)}到${before.detailed}的上门回收已被住户取消，不用再去了。`;
        notify(before.deliveryId!, 'recycling', content);
      });
    default:
      throw new Refusal('无法修改订单状态');
  }
});

/** The recycler pays the final amount, which completes the pickup. */
answer(payPickup, v.object({ id: id() }), ({ asked, user }) =>
  transaction(() => {
    const paidTime = timeChange(new Date());
    if (!applyStep('pay', asked.id, { deliveryId: user.id }, {}, { paidTime })) return;
    const pickup = find(asked.id)!;
    // This refusal also undoes the step.
    if (pickup.pay === null) throw new Refusal('请输入正确的金额');
    payOut(pickup, paidTime);
    bookNext(pickup);
  }),
);

/** Moves the final amount from the recycler's eco-fund to the resident's. */
function payOut({ id, account, deliveryId, pay }: PickupRow, at: string) {
  ecoFund.change(deliveryId!, -pay!, 'pickup paid', String(id), at);
  ecoFund.change(account, pay!, 'pickup received', String(id), at);
  const amountText = pay ? `，${centsText(pay)}元环保金已到账` : '';
  notify(account, 'recycling', `上门回收已完成${amountText}。`, undefined, at);
}

/** The day of a pickup in words, for notices. */
const dayOf = ({ subscribeTime }: Pick<PickupRow, 'subscribeTime'>) => dayName(subscribeTime.slice(0, 10));

/** The job that cancels a pickup at the end of its day, if no recycler has taken it. */
const LAPSE = 'pickup lapses';

const scheduleLapse = (pickup: Pick<PickupRow, 'id' | 'subscribeTime'>) =>
  scheduleJob(endOfPickupDay(pickup) - Date.now(), LAPSE, pickup.id);

onJob(LAPSE, (id) => {
  const pickup = find(Number(id))!;
  // A pickup that was taken stays as it is, as the recycler may still have to pay for it; only the next one of its
  // series is booked.
  if (pickup.orderStatus === TAKEN) return void bookNext(pickup);
  if (!isStepAllowed('lapse', pickup)) return;
  applyStep('lapse', pickup.id, {});
  const next = bookNext(pickup);
  // If a recycler gave the pickup back after its day, the next one of the series was booked before: `next` is
  // undefined.
  let nextText = pickup.regular ? '' : '<a href="/pages/recycled-goods/index/index">重新预约</a>';
  if (next) nextText = `下一次定期回收是${dayOf(next)}。`;
  notify(
    pickup.account,
    'recycling',
    `很抱歉，${dayOf(pickup)}的上门回收没有回收员能来，已取消。${nextText}`,
  );
});

/**
 * Books the next pickup of a series, and answers it; undefined if there is no series, or the next one is booked
 * already.
 */
function bookNext(pickup: PickupRow) {
  if (!pickup.regular || pickup.followed) return undefined;
  run('UPDATE pickups SET followed = 1 WHERE id = ?', pickup.id);
  const createTime = timeChange(new Date());
  const initialState = {
    orderStatus: WAITING,
    pay: null,
    deliveryId: null,
    deliveryPhone: null,
    takenTime: null,
    paidTime: null,
  };
  const next = { ...pickup, ...initialState, ...nextWindow(pickup), id: newId(createTime), createTime };
  insert('pickups', next);
  scheduleLapse(next);
  return next;
}

/** The paid pickups of a month (`time`: "2026-12"), which the user has paid for as a recycler, or was paid for. */
answer(pickupRecords, v.object({ time: text(7), page: paging.page }), ({ asked, user }) => {
  const paid = rows<PickupRow>(
    `SELECT * FROM pickups WHERE paidTime LIKE ? || '%' AND (account = ? OR deliveryId = ?)
     ORDER BY paidTime DESC LIMIT ? OFFSET ?`,
    asked.time,
    user.id,
    user.id,
    ...limitAndOffset({ page: asked.page, size: PAGE_SIZE }),
  );
  return {
    list: paid.map(({ pay, paidTime, account }) => {
      // `kilo` is 0, as the weight isn't recorded. `paid`: the user has paid for the pickup, as its recycler.
      return { kilo: 0, money: pay! / 100, time: paidTime!, paid: account !== user.id };
    }),
  };
});

/**
 * The number of pickups that a recycler has taken since a month ("2026-12"), or ever. Those that were given back have
 * no `deliveryPhone`, and don't count.
 */
const takenCount = (user: AccountRow, since = '') =>
  row<{ count: number }>(
    'SELECT COUNT(*) AS count FROM pickups WHERE deliveryId = ? AND deliveryPhone IS NOT NULL AND takenTime >= ?',
    user.id,
    since,
  )!.count;

answer(pickupsTaken, ({ user }) => takenCount(user));
answer(pickupsThisMonth, ({ user }) => takenCount(user, timeChange(new Date()).slice(0, 7)));
