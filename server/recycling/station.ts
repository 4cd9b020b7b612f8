import { accountByPhone, demo, onJoin } from '../base/accounts';
import { catalogue } from './catalogue';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { open, own, Refusal, type Call } from '../base/own';
import { pageOf } from '../base/paging';
import { kilometres, readPosition } from '../town/places';
import { addressAt, positionOf, type Point } from '../town/town';
import { phoneReg } from '@/core/utils';
import { DAYS, NAME_LENGTH, yuanOf, type Station, type StationPrice } from '@/resources/recycling/station';

table(
  `CREATE TABLE stations (
    id INTEGER PRIMARY KEY, userId INTEGER NOT NULL, recycleName TEXT NOT NULL, recycleUser TEXT NOT NULL,
    phone TEXT NOT NULL, address TEXT NOT NULL, detailedAddress TEXT NOT NULL,
    longitude TEXT NOT NULL, latitude TEXT NOT NULL, state TEXT NOT NULL DEFAULT '0',
    openDay TEXT NOT NULL DEFAULT '', closeDay TEXT NOT NULL DEFAULT '',
    openTime TEXT NOT NULL DEFAULT '', closeTime TEXT NOT NULL DEFAULT ''
  );
  CREATE TABLE station_prices (
    id INTEGER PRIMARY KEY, recyclebinId INTEGER NOT NULL, classify TEXT NOT NULL, price REAL NOT NULL DEFAULT 0,
    UNIQUE (recyclebinId, classify)
  );`,
  () => {
    const places: [name: string, at: Point, state: Station['state'], kinds: string, days: string][] = [
      ['滨江花园站', [0.7, 1.2], '1', '废纸 塑料 金属 衣物 家电 玻璃', '周一 周日 08:00 20:00'],
      ['和平里站', [-0.8, 0.3], '1', '废纸 塑料 金属', '周一 周六 08:30 18:00'],
      ['翠竹苑站', [0.4, -0.7], '1', '废纸 塑料 衣物 玻璃', '周一 周五 09:00 17:30'],
      ['金桂家园站', [1.6, 1.4], '1', '废纸 金属 家电 大件', '周二 周日 09:00 19:00'],
      ['江畔人家站', [2.5, 2.6], '0', '废纸 塑料 金属 玻璃', '周一 周日 08:00 18:00'],
      ['朝晖站', [3.4, -2.5], '1', '废纸 塑料 金属 衣物', '每周三 周三 09:00 16:00'],
    ];
    const people = { mine: accountByPhone(demo.owner)!, other: accountByPhone(demo.recycler)! };
    places.forEach(([recycleName, at, state, kinds, days], index) => {
      const { id: userId, name: recycleUser, phone } = index < 2 ? people.mine : people.other;
      const position = positionOf(at);
      const [openDay, closeDay, openTime, closeTime] = days.split(' ');
      const station = insert('stations', {
        ...{ userId, recycleName, recycleUser, phone, state },
        ...{ address: recycleName.replace('站', '回收站'), detailedAddress: addressAt(position) },
        ...{ longitude: String(position.longitude), latitude: String(position.latitude) },
        ...{ openDay: openDay!, closeDay: closeDay!, openTime: openTime!, closeTime: closeTime! },
      });
      for (const classify of kinds.split(' ')) {
        const usual = catalogue.find((kind) => kind.classify === classify)!.price;
        // Each station has its own idea of what things are worth.
        const price = Math.round(usual * (0.9 + 0.1 * (index % 3)) * 100) / 100;
        insert('station_prices', { recyclebinId: station, classify, price });
      }
    });
  },
);

onJoin((from, into) => run('UPDATE stations SET userId = ? WHERE userId = ?', into, from));

const pictureOf = new Map(catalogue.map(({ classify, img }) => [classify, img]));

type PriceRow = StationPrice & { id: number; recyclebinId: number };
const pricesOf = (station: number) =>
  rows<PriceRow>('SELECT * FROM station_prices WHERE recyclebinId = ? ORDER BY id', station).map((entry) => ({
    ...entry,
    img: pictureOf.get(entry.classify) ?? '',
  }));

type StationRow = Omit<Station, 'recycleClassifyPriceEntities'>;
const shownStation = (station: StationRow): Station => ({
  ...station,
  recycleClassifyPriceEntities: pricesOf(station.id),
});

/** The caller's own, in the order they were opened. */
own('/recycle/getRecycleBin', ({ me }) =>
  rows<StationRow>('SELECT * FROM stations WHERE userId = ? ORDER BY id', me.id).map(shownStation),
);

/** A station that its owner works on. */
function stationOf(owner: number, id: unknown) {
  const sql = 'SELECT * FROM stations WHERE userId = ? AND id = ?';
  const found = row<StationRow>(sql, owner, Number(id) || 0);
  if (!found) throw new Refusal('站点不存在', 404);
  return found;
}

/** It is there at once, resting until its owner opens it. */
own('/recycle/addRecycleBin', ({ me, body }) => {
  const text = (name: string, most = 200) => {
    const value = String(body[name] ?? '').trim();
    if (value.length > most) throw new Refusal('填写的内容过长');
    return value;
  };
  const recycleName = text('recycleName', NAME_LENGTH);
  const detailedAddress = text('detailedAddress');
  const phone = text('phone');
  if (!recycleName) throw new Refusal('请填写回收站名称');
  if (!detailedAddress) throw new Refusal('请填写站点地址');
  if (phone && !phoneReg(phone)) throw new Refusal('请输入正确的手机号');
  const position = readPosition(body);
  insert('stations', {
    ...{ userId: me.id, recycleName, recycleUser: text('recycleUser'), phone, detailedAddress },
    address: text('address'),
    longitude: position ? String(position.longitude) : '',
    latitude: position ? String(position.latitude) : '',
  });
});

const days = DAYS.join('|');
const time = /^([01]\d|2[0-3]):[0-5]\d$/;
const changeable: Record<string, RegExp> = {
  state: /^[01]$/,
  openDay: new RegExp(`^每?(${days})$`),
  closeDay: new RegExp(`^(${days})$`),
  openTime: time,
  closeTime: time,
};

own('/recycle/updateRecycleBin', ({ me, body }) => {
  const { id } = stationOf(me.id, body.id);
  const changes = Object.entries(changeable).filter(([name]) => body[name] !== undefined);
  if (changes.some(([name, shape]) => !shape.test(String(body[name])))) throw new Refusal('营业信息有误');
  transaction(() =>
    changes.forEach(([name]) => run(`UPDATE stations SET ${name} = ? WHERE id = ?`, String(body[name]), id)),
  );
});

open('/recycle/getDetails', ({ query }) =>
  rows<StationRow>('SELECT * FROM stations WHERE id = ?', Number(query.id) || 0).map(shownStation),
);

/** Stations around a phone, nearest first; one that never said where it is can't be found. */
open('/recycle/recycleDistance', ({ query }) => {
  const phone = readPosition(query);
  const stations = rows<StationRow>("SELECT * FROM stations WHERE longitude <> '' ORDER BY id").map(
    (station) => ({
      ...shownStation(station),
      distance: phone && Math.round(kilometres(phone, readPosition({ ...station })!) * 1000),
    }),
  );
  return phone ? stations.sort((one, other) => one.distance! - other.distance!) : stations;
});

open('/recycle/getRecycleBinByName', ({ body, query }) => {
  const name = String(body.recycleName ?? '');
  const stations = rows<StationRow>('SELECT * FROM stations ORDER BY id');
  return pageOf(stations.filter(({ recycleName }) => recycleName.includes(name)).map(shownStation), query);
});

open('/recycle/getRecycleClassifyByName', () =>
  catalogue.map(({ classifyCode: id, classify, img }) => ({ id, classify, img })),
);

own('/recycleClassify/getRecycleClassifyPrice', ({ me, body }) => ({
  list: pricesOf(stationOf(me.id, body.recyclebinId).id),
}));

/** A list of prices is taken whole or not at all. Each is known by its station and category. */
function eachPrice(path: string, keep: (station: number, classify: string, price: number) => unknown) {
  own(path, ({ me, body }) =>
    transaction(() => {
      for (const entry of Object.values(body)) {
        const { recyclebinId, classify, price } = Object(entry) as Call['body'];
        const station = stationOf(me.id, recyclebinId).id;
        const yuan = yuanOf(price);
        if (!pictureOf.has(classify)) throw new Refusal('暂不支持该回收类型');
        if (Number.isNaN(yuan)) throw new Refusal(`请输入正确的${classify}价格`);
        keep(station, classify, Math.round(yuan * 100) / 100);
      }
    }),
  );
}

eachPrice('/recycleClassify/addRecycleClassifyPrice', (recyclebinId, classify, price) =>
  run(
    'INSERT OR IGNORE INTO station_prices (recyclebinId, classify, price) VALUES (?, ?, ?)',
    ...[recyclebinId, classify, price],
  ),
);
eachPrice('/recycleClassify/updateRecycleClassifyPrice', (station, classify, price) =>
  run(
    'UPDATE station_prices SET price = ? WHERE recyclebinId = ? AND classify = ?',
    price,
    station,
    classify,
  ),
);
eachPrice('/recycleClassify/delRecycleClassifyPrice', (station, classify) =>
  run('DELETE FROM station_prices WHERE recyclebinId = ? AND classify = ?', station, classify),
);

/** What a kilogram of each category brings on average; stations that pay by agreement don't count. */
const averages = () =>
  new Map(
    rows<{ classify: string; price: number }>(
      'SELECT classify, AVG(price) AS price FROM station_prices WHERE price > 0 GROUP BY classify',
    ).map(({ classify, price }) => [classify, price]),
  );

open('/recycleClassify/priceDay', () => {
  const prices = averages();
  return catalogue
    .filter(({ classify }) => prices.has(classify))
    .map(({ classify, img }) => ({ classify, img, price: prices.get(classify)!.toFixed(2) }));
});

open('/recycleClassify/priceAvg', ({ body }) => {
  const kind = catalogue.find(({ classifyCode }) => classifyCode === String(body.classifyCode));
  const price = averages().get(kind?.classify ?? '') ?? 0;
  return Math.round(price * (Number(body.kilo) || 0) * 100) / 100;
});
