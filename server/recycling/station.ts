import * as v from 'valibot';
import { recyclableCategories } from './recyclables';
import { accountByPhone, demo } from '../base/accountRecords';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { id, list, number, oneOf, text, unread } from '../base/shapes';
import { kilometres, readPosition } from '../town/places';
import { addressAt, positionOf, type Point } from '../town/town';
import { phoneReg } from '@/resources/base/checks';
import { dateText } from '@/resources/base/format';
import { averagePrice } from '@/resources/recycling/pickup';
import {
  canChangePrices,
  changeStation,
  DAYS,
  removeCategories,
  findStations,
  maxCountedPrice,
  myStations,
  NAME_LENGTH,
  addStation,
  pricesAt,
  savePrices,
  stationCategories,
  stationDetails,
  stationsNear,
  addCategories,
  todayPrices,
  yuanOf,
  type Station,
  type StationPrice,
} from '@/resources/recycling/station';

// `stations`: `recycleName` is the name of the station, `recycleUser` the name of its owner, and `userId` the owner's
// account. `address` is the name of the place on the map, and `detailedAddress` its address. `state` is "1" for an open
// station, "0" for a closed one. `openDay` and `closeDay` are the first and the last open day of the week: "周一" and
// "周五". If a station opens on a single day of the week, they are "每周三" and "周三".
//
// `station_prices`: the categories that a station buys. `recyclebinId` is the station, `classify` the name of the
// category, and `price` the price per kilogram in yuan, or 0 if it is by agreement.
table(
  `CREATE TABLE stations (
    id INTEGER PRIMARY KEY, userId INTEGER NOT NULL REFERENCES accounts, recycleName TEXT NOT NULL, recycleUser TEXT NOT NULL,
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
    // `at` counts blocks east and south of the middle of the town. `openingTimes` has `openDay`, `closeDay`, and the
    // opening hours.
    const stationSeeds: [
      name: string,
      at: Point,
      state: Station['state'],
      categories: string,
      openingTimes: string,
    ][] = [
      ['滨江花园站', [0.7, 1.2], '1', '废纸 塑料 金属 衣物 家电 玻璃', '周一 周日 08:00 20:00'],
      ['和平里站', [-0.8, 0.3], '1', '废纸 塑料 金属', '周一 周六 08:30 18:00'],
      ['翠竹苑站', [0.4, -0.7], '1', '废纸 塑料 衣物 玻璃', '周一 周五 09:00 17:30'],
      ['金桂家园站', [1.6, 1.4], '1', '废纸 金属 家电 大件', '周二 周日 09:00 19:00'],
      ['江畔人家站', [2.5, 2.6], '0', '废纸 塑料 金属 玻璃', '周一 周日 08:00 18:00'],
      ['朝晖站', [3.4, -2.5], '1', '废纸 塑料 金属 衣物', '每周三 周三 09:00 16:00'],
    ];
    const [stationOwner, recycler] = [accountByPhone(demo.owner)!, accountByPhone(demo.recycler)!];
    stationSeeds.forEach(([recycleName, at, state, categories, openingTimes], index) => {
      // The first two stations belong to the demo station owner, the others to the demo recycler.
      const { id: userId, name: recycleUser, phone } = index < 2 ? stationOwner : recycler;
      const position = positionOf(at);
      const [openDay, closeDay, openTime, closeTime] = openingTimes.split(' ');
      const station = insert('stations', {
        userId,
        recycleName,
        recycleUser,
        phone,
        state,
        address: recycleName.replace('站', '回收站'),
        detailedAddress: addressAt(position),
        longitude: String(position.longitude),
        latitude: String(position.latitude),
        openDay: openDay!,
        closeDay: closeDay!,
        openTime: openTime!,
        closeTime: closeTime!,
      });
      for (const classify of categories.split(' ')) {
        const usualPrice = recyclableCategories.find((category) => category.classify === classify)!.price;
        // Stations pay 90, 100 or 110 % of the usual price.
        const price = Math.round(usualPrice * (0.9 + 0.1 * (index % 3)) * 100) / 100;
        insert('station_prices', { recyclebinId: station, classify, price });
      }
    });
  },
);

// The day on which a station last changed its prices: it may do so once a day.
table('CREATE TABLE station_price_days (station INTEGER PRIMARY KEY, day TEXT NOT NULL);');
const hasChangedPricesToday = (station: number) =>
  !canChangePrices(
    row<{ day: string }>('SELECT day FROM station_price_days WHERE station = ?', station)?.day,
  );

/** The pictures of the categories by their names. */
const pictureOf = new Map(recyclableCategories.map(({ classify, img }) => [classify, img]));

type PriceRow = StationPrice & { id: number; recyclebinId: number };
const pricesOf = (station: number) =>
  rows<PriceRow>('SELECT * FROM station_prices WHERE recyclebinId = ? ORDER BY id', station).map(
    (priceRow) => ({
      ...priceRow,
      img: pictureOf.get(priceRow.classify) ?? '',
    }),
  );

type StationRow = Omit<Station, 'recycleClassifyPriceEntities'>;
const shownStation = (station: StationRow): Station => ({
  ...station,
  recycleClassifyPriceEntities: pricesOf(station.id),
});

/** The user's own stations, in the order in which they were opened. */
answer(myStations, ({ user }) =>
  rows<StationRow>('SELECT * FROM stations WHERE userId = ? ORDER BY id', user.id).map(shownStation),
);

/** The station with this id; refuses the request if it doesn't belong to `owner`. */
function ownStation(owner: number, id: number) {
  const sql = 'SELECT * FROM stations WHERE userId = ? AND id = ?';
  const found = row<StationRow>(sql, owner, id);
  if (!found) throw new Refusal('站点不存在', 404);
  return found;
}

/** The form for a new station. */
const stationForm = v.object({
  recycleName: text(NAME_LENGTH, '请填写回收站名称'),
  detailedAddress: text(200, '请填写站点地址'),
  recycleUser: text(20),
  phone: v.pipe(
    text(20),
    v.check((phone) => !phone || phoneReg(phone), '请输入正确的手机号'),
  ),
  address: text(),
  longitude: text(24),
  latitude: text(24),
  // Ignored, as the login tells who opens the station.
  userId: unread,
});

/** A new station is closed until its owner opens it. */
answer(addStation, stationForm, ({ asked: { userId: _ignored, ...asked }, user }) => {
  // A station needs a position, as users look for stations on the map.
  if (!readPosition(asked)) throw new Refusal('请在地图上选择站点位置');
  insert('stations', { userId: user.id, ...asked });
});

/** A time of day: "08:30" */
const time = v.pipe(text(5), v.regex(/^([01]\d|2[0-3]):[0-5]\d$/, '营业信息有误'));
/** A station's id with the fields to change: whether it is open (`state`), its opening days and hours. */
const stationChange = v.object({
  id: id(),
  ...v.partial(
    v.object({
      state: oneOf(['0', '1'], '营业信息有误'),
      // "周一", or "每周三" if the station is open only on that day.
      openDay: v.pipe(text(4), v.regex(new RegExp(`^每?(${DAYS.join('|')})$`), '营业信息有误')),
      closeDay: oneOf(DAYS, '营业信息有误'),
      openTime: time,
      closeTime: time,
    }),
  ).entries,
});

answer(changeStation, stationChange, ({ asked: { id, ...changes }, user }) => {
  const station = ownStation(user.id, id);
  // `name` is safe in this SQL: the shape above lets only these columns through.
  for (const [name, value] of Object.entries(changes))
    if (value !== undefined) run(`UPDATE stations SET ${name} = ? WHERE id = ?`, value, station.id);
});

/** The station with this id, as the only one in a list; the list is empty if there is none. */
answerAll(stationDetails, v.object({ id: id() }), ({ asked }) =>
  rows<StationRow>('SELECT * FROM stations WHERE id = ?', asked.id).map(shownStation),
);

/**
 * Stations by their distance from the phone, nearest first. Leaves out records without a position: `addStation` didn't
 * always require one.
 */
answerAll(stationsNear, v.object({ longitude: text(24), latitude: text(24) }), ({ asked }) => {
  const phonePosition = readPosition(asked);
  const stations = rows<StationRow>("SELECT * FROM stations WHERE longitude <> '' ORDER BY id").map(
    (station) => ({
      ...shownStation(station),
      // In metres; undefined if the phone's position is unknown.
      distance: phonePosition && Math.round(kilometres(phonePosition, readPosition(station)!) * 1000),
    }),
  );
  return phonePosition ? stations.sort((one, other) => one.distance! - other.distance!) : stations;
});

answerAll(findStations, v.object({ recycleName: text() }), ({ asked }) => ({
  list: rows<StationRow>(
    'SELECT * FROM stations WHERE instr(recycleName, ?) ORDER BY id LIMIT 100',
    asked.recycleName,
  ).map(shownStation),
}));

answerAll(stationCategories, () =>
  recyclableCategories.map(({ classifyCode: id, classify, img }) => ({ id, classify, img })),
);

answer(pricesAt, v.object({ recyclebinId: id() }), ({ asked, user }) => {
  const station = ownStation(user.id, asked.recyclebinId).id;
  return { list: pricesOf(station), changedToday: hasChangedPricesToday(station) };
});

const newPrices = list(v.object({ recyclebinId: id(), classify: text(20), price: text(20) }));

/**
 * Answers a call that sends a list of prices: stores either all of them, or none. `storePrice` stores the price for a
 * station and a category. It answers true if this counts as a change of prices, which is allowed once a day.
 */
function answerPriceChange(
  call: typeof savePrices,
  storePrice: (station: number, classify: string, price: number) => boolean | void,
) {
  // The types of `answer` don't cover lists, so the schema and `asked` are cast.
  answer(call, newPrices as never, ({ asked, user }) =>
    transaction(() => {
      const changedStations = new Set<number>();
      for (const { recyclebinId, classify, price } of asked as v.InferOutput<typeof newPrices>) {
        const station = ownStation(user.id, recyclebinId).id;
        const yuan = yuanOf(price);
        if (!pictureOf.has(classify)) throw new Refusal('暂不支持该回收类型');
        if (Number.isNaN(yuan)) throw new Refusal(`请输入正确的${classify}价格`);
        if (storePrice(station, classify, yuan)) changedStations.add(station);
      }
      for (const station of changedStations) {
        if (hasChangedPricesToday(station)) throw new Refusal('价格每日只可修改一次，请明天再改');
        run('REPLACE INTO station_price_days VALUES (?, ?)', station, dateText(new Date()));
      }
    }),
  );
}

// Adding and removing categories ignores the prices that are sent. A new category begins without a price, which means
// "by agreement"; setting one later counts as a change of prices. So an owner can't evade the daily limit by removing a
// category and adding it again.
answerPriceChange(addCategories, (station, classify) => {
  run('INSERT OR IGNORE INTO station_prices (recyclebinId, classify) VALUES (?, ?)', station, classify);
});
answerPriceChange(
  savePrices,
  (station, classify, price) =>
    run(
      'UPDATE station_prices SET price = ? WHERE recyclebinId = ? AND classify = ? AND price <> ?',
      price,
      station,
      classify,
      price,
    ).changes > 0,
);
answerPriceChange(removeCategories, (station, classify) => {
  run('DELETE FROM station_prices WHERE recyclebinId = ? AND classify = ?', station, classify);
});

/**
 * The average price of a kilogram by category. It leaves out prices by agreement, and unrealistically high ones:
 * otherwise a single station could distort all estimates. Categories that no station has a price for are missing: with
 * `GROUP BY` the query then answers no row, in place of an empty average.
 */
const averagePrices = () =>
  new Map(
    recyclableCategories.flatMap(({ classify, price: usualPrice }) =>
      rows<{ price: number }>(
        `SELECT avg(price) AS price FROM station_prices
         WHERE classify = ? AND price > 0 AND price <= ? GROUP BY classify`,
        classify,
        maxCountedPrice(usualPrice),
      ).map(({ price }) => [classify, price] as const),
    ),
  );

answerAll(todayPrices, () => {
  const prices = averagePrices();
  return recyclableCategories
    .filter(({ classify }) => prices.has(classify))
    .map(({ classify, img }) => ({ classify, img, price: prices.get(classify)!.toFixed(2) }));
});

/** The estimated price of `kilo` kilograms in a category. */
answerAll(averagePrice, v.object({ classifyCode: text(40), kilo: number() }), ({ asked }) => {
  const category = recyclableCategories.find(({ classifyCode }) => classifyCode === asked.classifyCode);
  const kilogramPrice = averagePrices().get(category?.classify ?? '') ?? 0;
  return Math.round(kilogramPrice * asked.kilo * 100) / 100;
});
