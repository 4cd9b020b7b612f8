import { accountByPhone, demo, onJoin, type AccountRow } from '../base/accounts';
import { bands, pictureOfItem } from './catalogue';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { ecoFund, pastChange } from './ecoFund';
import { own, Refusal, type Call } from '../base/own';
import { pageOf } from '../base/paging';
import { communities, kilometres, readPosition } from '../town/places';
import { recyclerOf } from './recycler';
import { timeChange } from '@/core/utils';
import {
  isInterval,
  loadOf,
  nextWindow,
  steps,
  totalOf,
  typedCents,
  windowTime,
  type Pickup,
  type PickupItem,
  type PickupStatus,
  type Step,
} from '@/resources/recycling/pickup';
import type { PickupRecord } from '@/resources/recycling/ecoFund';

const DAY = 86_400_000;

/** Texts and ids as the app gets them; money in cents, lists as JSON. */
interface PickupRow extends Omit<
  Pickup,
  'recycleOrderitmEntities' | 'recycleImgEntities' | 'totalMoney' | 'payMoney' | 'distance'
> {
  account: number;
  items: string;
  photos: string;
  total: number;
  pay: number | null;
  takenTime: string | null;
  paidTime: string | null;
}

table(
  `CREATE TABLE pickups (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL, orderStatus TEXT NOT NULL DEFAULT '0',
    regular TEXT, subscribeend TEXT, createTime TEXT NOT NULL, subscribeTime TEXT NOT NULL,
    subscribeendTime TEXT NOT NULL, receiverContact TEXT NOT NULL, receiverMobile TEXT NOT NULL,
    receiverAddress TEXT NOT NULL, detailed TEXT NOT NULL, longitude TEXT NOT NULL, latitude TEXT NOT NULL,
    remark TEXT NOT NULL, items TEXT NOT NULL, photos TEXT NOT NULL, total INTEGER NOT NULL,
    pay INTEGER CHECK (pay >= 0), deliveryId INTEGER, deliveryPhone TEXT, takenTime TEXT, paidTime TEXT
  );
  CREATE INDEX pickups_of ON pickups (account);`,
  seed,
);

/** A neighbourhood in which things are already being collected. */
function seed() {
  const [resident, recycler, neighbour] = [demo.resident, demo.recycler, demo.owner].map((phone) =>
    accountByPhone(phone)!,
  ) as [AccountRow, AccountRow, AccountRow];
  const at = (days: number) => timeChange(Date.now() + days * DAY);
  const book = (
    who: AccountRow,
    days: number,
    things: string,
    change: Partial<PickupRow> & { home?: number; detailed?: string } = {},
  ) => {
    const { home = 0, detailed = '3号楼2单元1102室', ...rest } = change;
    const { housingName, longitude, latitude } = communities[home]!;
    const items = things.split(' ').map((thing) => {
      const [name = '', section, price] = thing.split('/');
      return itemOf({ name, section, price, images: pictureOfItem(name) });
    });
    const createTime = at(days);
    const day = at(days < -1 ? days + 1 : 1).slice(0, 10);
    const id = insert('pickups', {
      ...{ id: newId(createTime), account: who.id, createTime, remark: '' },
      ...{ subscribeTime: `${day} 10:00`, subscribeendTime: `${day} 12:00` },
      ...{ receiverContact: who.name, receiverMobile: who.phone, receiverAddress: housingName },
      ...{ detailed: `${housingName}${detailed}`, longitude: String(longitude), latitude: String(latitude) },
      ...{ items: JSON.stringify(items), photos: '[]', total: Math.round(totalOf(items) * 100) },
      ...(rest as Record<string, string>),
    });
    const pickup = find(id)!;
    if (pickup.paidTime) payOut(pickup, pickup.paidTime);
  };
  const taken = (days: number) => ({
    ...{ deliveryId: recycler.id, deliveryPhone: recycler.phone, takenTime: at(days) },
  });
  const paid = (days: number, pay: number) => {
    return { ...taken(days), orderStatus: '1' as const, pay, paidTime: at(days + 0.1) };
  };
  // The number by which examples know it; all others come from the day of the first start.
  book(resident, -50, '纸箱/10-20kg/18.00', { ...paid(-49, 24_10), id: 20260101001 });
  book(resident, -34, '电视机/0/0', { orderStatus: '3' });
  book(resident, -22, '牛仔裤/1-5kg/3.00 外套/5-10kg/6.00 洗衣机/0/0', paid(-21, 88_00));
  book(resident, -8, '旧报纸/5-10kg/9.00 纸箱/10-20kg/18.00 塑料瓶/1-5kg/6.00', paid(-7, 36_50));
  pastChange(resident.id, -20_00, 4, 12);
  book(resident, -0.6, '沙发/0/0');
  book(neighbour, -0.4, '旧书本/20-30kg/27.00 纸箱/5-10kg/9.00', { home: 1, detailed: '5号楼1单元301室' });
  book(neighbour, -0.3, '塑料瓶/5-10kg/12.00', {
    ...{ home: 3, detailed: '1号楼3单元502室', regular: '1', subscribeend: '7' },
  });
  book(resident, -0.1, '旧报纸/5-10kg/9.00 易拉罐/1-5kg/18.00', {
    ...{ ...taken(-0.05), orderStatus: '2', remark: '到了请按门铃' },
  });
}

onJoin((from, into) => {
  run('UPDATE pickups SET account = ? WHERE account = ?', into, from);
  run('UPDATE pickups SET deliveryId = ? WHERE deliveryId = ?', into, from);
});

function shownPickup({ account: _account, items, photos, total, pay, ...pickup }: PickupRow): Pickup {
  return {
    ...pickup,
    recycleOrderitmEntities: JSON.parse(items),
    recycleImgEntities: JSON.parse(photos),
    totalMoney: total / 100,
    payMoney: pay === null ? null : pay / 100,
  };
}

/** "20261224" and a number of three digits that counts the day's pickups; a very busy day goes on counting. */
function newId(time: string) {
  const first = Number(time.slice(0, 10).replaceAll('-', '')) * 1000;
  const last = row<{ id: number | null }>('SELECT MAX(id) AS id FROM pickups')!.id ?? 0;
  return Math.max(first, last) + 1;
}

const text = (value: unknown, most = 200) => String(value ?? '').slice(0, most);

/** A thing to be collected. Its estimate is the one that the resident has seen. */
function itemOf({ name, images, section, price }: Record<string, unknown>): PickupItem {
  const load = loadOf(bands.find(({ kilo }) => kilo === section));
  const estimate = (typedCents(price) ?? 0) / 100;
  return { name: text(name, 40), images: text(images), ...load, price: estimate.toFixed(2) };
}

function readItems(list: unknown) {
  const items = (Array.isArray(list) ? list : []).map((item) => itemOf(item ?? {}));
  if (!items.length || items.some(({ name }) => !name)) throw new Refusal('请选择回收物品');
  if (items.length > 50) throw new Refusal('物品太多，请分几次预约');
  return items;
}

function readWindow({ subscribeTime, subscribeendTime }: Call['body']) {
  const [start, end] = [text(subscribeTime, 16), text(subscribeendTime, 16)];
  const areTimes = [start, end].every((time) => timeChange(windowTime(time)).slice(0, 16) === time);
  const sameDay = start.slice(0, 10) === end.slice(0, 10);
  if (!areTimes || !sameDay || start >= end) throw new Refusal('请选择回收时间');
  if (windowTime(end) <= new Date()) throw new Refusal('预约时间已过，请重新选择');
  return { subscribeTime: start, subscribeendTime: end };
}

function readInterval(body: Call['body']) {
  if (Number(body.regular) !== 1) return { regular: null, subscribeend: null };
  const days = text(body.subscribeend).trim();
  if (!isInterval(days)) throw new Refusal('定期天数须为1以上的整数');
  return { regular: '1', subscribeend: days };
}

own('/recycleOrder/addOrder', ({ me, body }) => {
  const receiver = {
    receiverContact: text(body.receiverContact, 40),
    receiverMobile: text(body.receiverMobile, 20),
    receiverAddress: text(body.receiverAddress),
    detailed: text(body.detailed),
  };
  if (!receiver.receiverMobile || !receiver.detailed) throw new Refusal('请添加地址');
  const items = readItems(body.recycleOrderitmEntities);
  const photos = (Array.isArray(body.recycleImgEntities) ? body.recycleImgEntities : [])
    .map((photo: { img?: unknown }) => ({ img: text(photo?.img) }))
    .filter(({ img }) => /^\/uploads\/[\w-]+\.\w+$/.test(img))
    .slice(0, 3);
  return transaction(() => {
    const createTime = timeChange(new Date());
    const id = insert('pickups', {
      ...{ id: newId(createTime), account: me.id, createTime, ...receiver },
      ...{ ...readWindow(body), ...readInterval(body), remark: text(body.remark, 40) },
      ...{ longitude: text(body.longitude, 24), latitude: text(body.latitude, 24) },
      ...{
        items: JSON.stringify(items),
        photos: JSON.stringify(photos),
        total: Math.round(totalOf(items) * 100),
      },
    });
    return { id };
  });
});

/** A filter as the app sends it: a number, a text, or nothing for any. */
const wanted = (value: unknown) =>
  value === null || value === undefined || value === '' ? null : String(value);

own('/recycleOrder/order/:page/:size', ({ me, body, path }) => {
  const found = rows<PickupRow>(
    `SELECT * FROM pickups WHERE account = ? AND regular IS ${wanted(body.regular) ? 'NOT NULL' : 'NULL'}
     AND orderStatus = COALESCE(?, orderStatus) ORDER BY createTime DESC, id DESC`,
    ...[me.id, wanted(body.orderStatus)],
  );
  return pageOf(found.map(shownPickup), path);
});

own('/recycleOrder/recoveryOrder/:page/:size', ({ me, body, path }) => {
  const found = rows<PickupRow>(
    `SELECT * FROM pickups WHERE deliveryId = ? AND orderStatus = COALESCE(?, orderStatus)
     AND (? IS NULL OR regular IS NOT NULL) ORDER BY takenTime DESC, id DESC`,
    ...[me.id, wanted(body.orderStatus), wanted(body.regular)],
  );
  return pageOf(found.map(shownPickup), path);
});

function mustBeRecycler(me: AccountRow) {
  const recycler = recyclerOf(me);
  if (!recycler) throw new Refusal('您还不是回收员', 403);
  return recycler;
}

own('/recycleOrder/recycleOrderDistance', ({ me, query }) => {
  mustBeRecycler(me);
  const phone = readPosition(query);
  const waiting = rows<PickupRow>(
    "SELECT * FROM pickups WHERE orderStatus = '0' ORDER BY subscribeTime, id",
  ).map((pickup) => {
    const door = readPosition({ ...pickup });
    const distance = phone && door && Math.round(kilometres(phone, door) * 1000);
    return { ...shownPickup(pickup), distance };
  });
  return phone
    ? waiting.sort((one, other) => (one.distance ?? Infinity) - (other.distance ?? Infinity))
    : waiting;
});

const find = (id: unknown) => row<PickupRow>('SELECT * FROM pickups WHERE id = ?', Number(id) || 0);

own('/recycleOrder/selectOrder', ({ me, body }) => {
  const pickup = find(body.id);
  const mine = pickup && [pickup.account, pickup.deliveryId].includes(me.id);
  if (!pickup || !(mine || (pickup.orderStatus === '0' && recyclerOf(me))))
    throw new Refusal('订单不存在', 404);
  return shownPickup(pickup);
});

const standing: Record<PickupStatus, string> = {
  0: '订单已退回，请重新接单',
  1: '订单已完成',
  2: '订单已被接单',
  3: '订单已取消',
};

/**
 * Moves a pickup on, if it still stands where the step begins and, but for taking it, is the caller's: of two
 * people at the same moment one gets it, and a step sent twice counts once.
 */
function move(step: Step, id: unknown, owner: Partial<PickupRow>, changes: Partial<PickupRow> = {}) {
  const { from, to } = steps[step];
  const record = { orderStatus: to, ...changes };
  const set = Object.keys(record).map((column) => `${column} = ?`);
  const whose = Object.keys(owner).map((column) => `AND ${column} = ?`);
  const sql = `UPDATE pickups SET ${set.join(', ')} WHERE id = ? AND orderStatus IN ('${from.join("', '")}')`;
  const values = [...Object.values(record), Number(id) || 0, ...Object.values(owner)];
  if (run(`${sql} ${whose.join(' ')}`, ...values).changes) return;
  const now = find(id)?.orderStatus;
  const taken = step === 'take' && now === '1';
  throw new Refusal(now ? standing[taken ? '2' : now] : '订单不存在');
}

own('/recycleOrder/upateOrder', ({ me, body: { id, orderStatus, payMoney } }) => {
  if (orderStatus === undefined) {
    const pay = typedCents(payMoney);
    if (pay === undefined) throw new Refusal('请输入正确的金额');
    return move('price', id, { deliveryId: me.id }, { pay });
  }
  switch (String(orderStatus)) {
    case '2': {
      const { phone: deliveryPhone } = mustBeRecycler(me);
      return move('take', id, {}, { deliveryId: me.id, deliveryPhone, takenTime: timeChange(new Date()) });
    }
    case '0':
      // It stays on this recycler's own list until somebody else takes it.
      return move('giveBack', id, { deliveryId: me.id }, { deliveryPhone: null, pay: null });
    case '3':
      return move('cancel', id, { account: me.id });
    default:
      throw new Refusal('无法修改订单状态');
  }
});

own('/recycleOrder/payMoneyOrder', ({ me, body }) =>
  transaction(() => {
    const paidTime = timeChange(new Date());
    move('pay', body.id, { deliveryId: me.id }, { paidTime });
    const pickup = find(body.id)!;
    if (pickup.pay === null) throw new Refusal('请输入正确的金额');
    payOut(pickup, paidTime);
    if (pickup.regular) bookNext(pickup);
  }),
);

function payOut({ id, account, deliveryId, pay }: PickupRow, at: string) {
  ecoFund.change(deliveryId!, -pay!, 'pickup paid', String(id), at);
  ecoFund.change(account, pay!, 'pickup received', String(id), at);
}

/** A series goes on until it is cancelled. */
function bookNext(pickup: PickupRow) {
  const createTime = timeChange(new Date());
  const fresh = {
    orderStatus: '0',
    pay: null,
    deliveryId: null,
    deliveryPhone: null,
    takenTime: null,
    paidTime: null,
  };
  insert('pickups', { ...pickup, ...fresh, ...nextWindow(pickup), id: newId(createTime), createTime });
}

own('/recyclelog/logmonth/:page/:size', ({ me, body, path }) => {
  const paid = rows<PickupRow>(
    `SELECT * FROM pickups WHERE paidTime LIKE ? || '%' AND (account = ? OR deliveryId = ?)
     ORDER BY paidTime DESC`,
    ...[text(body.time, 7), me.id, me.id],
  );
  const records = paid.map(({ items, pay, paidTime, account }): PickupRecord => {
    const weights = (JSON.parse(items) as PickupItem[]).map(({ weight }) => Number(weight));
    const kilo = weights.reduce((sum, weight) => sum + weight, 0);
    return { kilo, money: pay! / 100, time: paidTime!, paid: account !== me.id };
  });
  return pageOf(records, path);
});

/** Pickups that the caller has taken and not given back: only then is there a phone to call. */
const takenCount = (me: AccountRow, since = '') =>
  row<{ count: number }>(
    'SELECT COUNT(*) AS count FROM pickups WHERE deliveryId = ? AND deliveryPhone IS NOT NULL AND takenTime >= ?',
    ...[me.id, since],
  )!.count;

own('/recycleOrder/ordersize', ({ me }) => takenCount(me));
own('/recycleOrder/orderdate', ({ me }) => takenCount(me, timeChange(new Date()).slice(0, 7)));
