import * as v from 'valibot';
import { catalogue, pointsCatalogue } from './goodsSeeds';
import { answerAll, ownServer, Refusal } from '../base/answer';
import { qrCodePng } from '../base/qrCode';
import { insert, rows, run, table } from '../base/database';
import { paragraphs } from '../base/markup';
import { pageOfRows } from '../base/paging';
import { file, id, maybe, oneOf, sizedPaging, text, unread } from '../base/shapes';
import { nameOfType, addTypes, subtypeIds } from '../base/type';
import { savePicture } from '../base/upload';
import { centsOf, dateText, timeChange } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';
import { categorySets } from '@/resources/base/type';
import {
  goodsDetails,
  goodsQr,
  homeTypes,
  uploadPoster,
  storefrontGoods,
  recommendSlides,
  type GoodsDetails,
  type StorefrontGoods,
  type Property,
  type Sku,
  type SpecGroup,
} from '@/resources/storefront/goods';
import { NEXT_DOOR } from '@/resources/storefront/order';
import { isInSlot, hasSeckill, nextSlot, currentSlot } from '@/resources/storefront/seckill';

/** The names of the two shops by their ids: the estate's own shop, and the one next door. */
export const shops: Record<number, string> = { 1: `${appName}商城自营`, [NEXT_DOOR]: '江畔邻里小铺' };

/**
 * The promotions that goods can be part of, such as recommended goods or offers for new users: 1 or 0 in each column.
 */
const promotions = ['choiceness', 'recommend', 'brand', 'goodRecommend', 'newUser', 'hotSold'] as const;

export interface GoodsRow extends Record<(typeof promotions)[number], 0 | 1> {
  id: number;
  title: string;
  /** A JSON list of paths. */
  imgs: string;
  /** '1': paid with money, '2': with points. */
  payWay: '1' | '2';
  /** The id of the type of goods: a department (101), or a part of it (10101). */
  type: number;
  /** The id of the shop, see `shops`. */
  shop: number;
  /**
   * The struck-through price, in cents. `activity` is the usual price and `kill` the price in a seckill: in cents, or
   * in points if `payWay` is '2'.
   */
  price: number;
  activity: number;
  kill: number;
  unit: string;
  /** The pieces that were really sold, and a made-up number that is added to them. */
  trueSold: number;
  falseSold: number;
  /** The spec groups, such as sizes and colours, as JSON. */
  other: string;
  /** The description, as rich text. */
  details: string;
  onShelf: 0 | 1;
}

/** A variant of goods: one value of each spec group, such as size and colour. */
export interface SkuRow {
  id: number;
  goods: number;
  /** The chosen specs as JSON. */
  properties: string;
  /** The stock. */
  count: number;
  /** The usual price and the price in a seckill, in the same units as those of the goods. */
  activity: number;
  kill: number;
}

// `footprints` has the goods that users have viewed, by day.
table(
  `CREATE TABLE goods (
    id INTEGER PRIMARY KEY, title TEXT NOT NULL, imgs TEXT NOT NULL, payWay TEXT NOT NULL, type INTEGER NOT NULL,
    shop INTEGER NOT NULL, price INTEGER NOT NULL, activity INTEGER NOT NULL, kill INTEGER NOT NULL, unit TEXT NOT NULL,
    trueSold INTEGER NOT NULL DEFAULT 0, falseSold INTEGER NOT NULL, other TEXT NOT NULL, details TEXT NOT NULL,
    onShelf INTEGER NOT NULL DEFAULT 1, ${promotions.map((name) => `${name} INTEGER NOT NULL`).join(', ')}
  );
  CREATE INDEX goods_of ON goods (type, id);
  CREATE TABLE skus (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES goods, properties TEXT NOT NULL,
    count INTEGER NOT NULL CHECK (count >= 0), activity INTEGER NOT NULL, kill INTEGER NOT NULL
  );
  CREATE INDEX skus_of ON skus (goods);
  CREATE TABLE footprints (
    account INTEGER NOT NULL REFERENCES accounts, day TEXT NOT NULL, goods INTEGER NOT NULL REFERENCES goods,
    PRIMARY KEY (account, day, goods)
  );`,
  () => {
    seedGoods('1', catalogue, departments);
    seedGoods('2', pointsCatalogue, pointsDepartments);
  },
);

const picture = (name: string) => `/images/types/${name}.png`;
/** The ids of the departments, which are the top types of goods. Each of the demo's goods has a subtype of its own. */
const departments = addTypes(
  categorySets.goods,
  ...catalogue.map(({ name, picture: icon, goods }) => ({
    typeName: name,
    imgUrl: picture(icon),
    below: goods.map(({ kind, icon }) => ({ typeName: kind, imgUrl: picture(icon) })),
  })),
);
const pointsDepartments = addTypes(categorySets.pointsGoods, ...pointsCatalogue.map(({ name }) => name));

/** Every way to choose one value of each spec group. */
const combinations = (groups: [string, string[]][]): Property[][] =>
  groups.reduce<Property[][]>(
    (all, [name, values]) => all.flatMap((chosen) => values.map((value) => [...chosen, { name, value }])),
    [[]],
  );

/** Adds the goods of these departments, whose types have the ids `types`. */
function seedGoods(payWay: '1' | '2', from: typeof catalogue, types: number[]) {
  /** The number of goods so far. Formulas with it (`n`) vary the sales, the stock and the promotions. */
  let goodsCount = 0;
  // Prices in yuan are stored in cents.
  const unitOfPrice = payWay === '1' ? 100 : 1;
  from.forEach((department, departmentIndex) =>
    department.goods.forEach(({ title, picture, price, old, unit, specs = {}, nextDoor }, index) => {
      const n = goodsCount++;
      const groups = Object.entries(specs);
      const activity = Math.round(price * unitOfPrice);
      // Goods for money cost 30 % less in a seckill, in whole tenths of a yuan. Goods for points have no seckills.
      const kill = payWay === '1' ? Math.round((activity * 0.7) / 10) * 10 : activity;
      const goods = insert('goods', {
        title,
        payWay,
        activity,
        kill,
        unit,
        shop: nextDoor ? NEXT_DOOR : 1,
        price: centsOf(old),
        imgs: JSON.stringify([picture, 'pickup', 'promise'].map((name) => `/images/goods/${name}.png`)),
        // Departments of goods for points have no subtypes.
        type: subtypeIds(types[departmentIndex]!)[index] ?? types[departmentIndex]!,
        falseSold: 40 + ((n * 137) % 560),
        trueSold: (n * 53) % 90,
        other: JSON.stringify(
          groups.map(([typename, values]): SpecGroup => ({
            typename,
            typevalues: values.map((name) => ({ name })),
          })),
        ),
        details: detailsOf(title, groups),
        // Each promotion gets some of the goods, and any two promotions share a few.
        choiceness: Number(n % 2 === 1 || n % 3 === 0),
        recommend: Number(n % 3 === 1),
        brand: Number(n % 4 === 1),
        goodRecommend: Number(n % 4 === 2),
        newUser: Number(n % 5 === 3),
        hotSold: Number(n % 3 === 2),
      });
      // If there is only one spec group, such as sizes, each further option costs 40 % more.
      const surcharge = groups.length === 1 ? 0.4 : 0;
      combinations(groups).forEach((properties, option) =>
        insert('skus', {
          goods,
          properties: JSON.stringify(properties),
          activity: activity + Math.round((activity * surcharge * option) / 100) * 100,
          kill: kill + Math.round((kill * surcharge * option) / 100) * 100,
          // Some options are sold out.
          count: groups.length && (n + option) % 5 === 4 ? 0 : 12 + ((n * 31 + option * 7) % 60),
        }),
      );
    }),
  );
}

const detailsOf = (title: string, groups: [string, string[]][]) =>
  paragraphs(`${title.replace(' ', '，')}。
${groups.length ? groups.map(([name, values]) => `${name}可选${values.join('、')}。`).join('') : '只有一种规格，直接下单就好。'}
下单后由小区门店备货，当天送到楼下自提点；收到不满意，七天内可以退换。`);

/** The current price of one piece of a SKU, in cents or in points: lower during a seckill. */
export const currentPrice = (
  goods: Pick<GoodsRow, 'id' | 'payWay'>,
  sku: Pick<SkuRow, 'activity' | 'kill'>,
) => (isInSlot(goods, currentSlot()) ? sku.kill : sku.activity);

/** Converts a stored price, in cents or points, to the yuan or points that the app gets. */
const sentPrice = ({ payWay }: Pick<GoodsRow, 'payWay'>, price: number) =>
  payWay === '1' ? price / 100 : price;

/** SQL: a column with the stock of all SKUs together. */
const inventory = '(SELECT coalesce(sum(count), 0) FROM skus WHERE skus.goods = goods.id) AS inventory';
type GoodsWithInventory = GoodsRow & { inventory: number };

/** Goods as the app's lists get them: at their usual price, or at that of their seckill. */
export function shownGoods(goods: GoodsWithInventory, { atSeckillPrice = false } = {}): StorefrontGoods {
  const { id, title, payWay, unit, trueSold, falseSold, inventory } = goods;
  return {
    id,
    title,
    payWay,
    unit,
    trueSold,
    falseSold,
    inventory,
    imgs: JSON.parse(goods.imgs),
    // The struck-through price is in yuan even for goods paid with points: it says what they are worth.
    price: goods.price / 100,
    killPrice: sentPrice(goods, goods.kill),
    activityPrice: sentPrice(goods, atSeckillPrice ? goods.kill : goods.activity),
  };
}

/** The goods on the shelf that match the SQL condition `where`. */
export const findGoods = (where: string, ...values: (string | number)[]) =>
  rows<GoodsWithInventory>(`SELECT *, ${inventory} FROM goods WHERE onShelf = 1 AND ${where}`, ...values);

/** "1" selects the goods of a promotion. */
const promotion = text(1);
/** A filter that isn't set comes as "", null or not at all. */
const filter = v.object({
  ...sizedPaging,
  typeId: maybe(id()),
  title: maybe(text()),
  payWay: maybe(oneOf(['', '1', '2'])),
  // How the list is sorted, see `sortSql`.
  likeName: maybe(oneOf(['', '1', '2', '-2', '3', '-3'])),
  choiceness: maybe(promotion),
  recommend: maybe(promotion),
  brand: maybe(promotion),
  goodRecommend: maybe(promotion),
  newUser: maybe(promotion),
  hotSold: maybe(promotion),
});

const sold = 'trueSold + falseSold';
/**
 * SQL: how a list is sorted, by `likeName`. 1: newest first, 2: by sales, 3: by price; with a minus the lowest first.
 */
const sortSql: Record<string, string> = {
  '': 'id',
  1: 'id DESC',
  2: `${sold} DESC, id`,
  '-2': `${sold}, id`,
  // Points and yuan can't be compared: goods for points follow the others.
  3: 'payWay, activity DESC, id',
  '-3': 'payWay, activity, id',
};

answerAll(storefrontGoods, filter, ({ asked }) => {
  const { typeId, title, payWay, likeName } = asked;
  const types = typeId ? [typeId, ...subtypeIds(typeId)] : [];
  const chosenPromotions = promotions.filter((name) => asked[name]);
  const where = [
    types.length ? `type IN (${types.join()})` : '1',
    ...chosenPromotions.map((name) => `${name} = 1`),
    // Goods for points are left out, unless the request asks for a way to pay, for a type, a title or new users'
    // offers.
    payWay || typeId || title || chosenPromotions.includes('newUser') ? '1' : `payWay = '1'`,
    `(? = '' OR payWay = ?) AND instr(title, ?)`,
  ].join(' AND ');
  const orderBy = `ORDER BY ${sortSql[likeName]}`;
  const { list, lastPage } = pageOfRows<{ id: number }>(
    asked,
    `SELECT id FROM goods WHERE onShelf = 1 AND ${where} ${orderBy}`,
    payWay,
    payWay,
    title,
  );
  // Reads the full records only of the goods on this page.
  const found = findGoods(
    `id IN (SELECT value FROM json_each(?)) ${orderBy}`,
    JSON.stringify(list.map(({ id }) => id)),
  );
  return { list: found.map((goods) => shownGoods(goods)), lastPage };
});

/**
 * Records that a user has viewed the goods. On each day the same goods count once, at the time of the latest view:
 * REPLACE moves their row to the end, and lists have the last row first.
 */
export const addFootprint = (account: number, goods: number, day = dateText(new Date())) =>
  run('INSERT OR REPLACE INTO footprints VALUES (?, ?, ?)', account, day, goods);

answerAll(goodsDetails, v.object({ id: id() }), ({ asked, user }): GoodsDetails => {
  const [goods] = findGoods('id = ?', asked.id);
  if (!goods) throw new Refusal('该商品已下架', 404);
  if (user) addFootprint(user.id, goods.id);
  const slot = hasSeckill(goods) ? nextSlot(goods) : undefined;
  const hasBegun = slot && slot.start <= timeChange(Date.now());
  // "0": no seckill, "1": one is to come, "2": one is running.
  const seckillState = slot ? (hasBegun ? '2' : '1') : '0';
  const skus = rows<SkuRow>('SELECT * FROM skus WHERE goods = ? ORDER BY id', goods.id);
  return {
    ...shownGoods(goods),
    isActivity: seckillState,
    // The running seckill, or else the next one.
    recentTime: slot ?? null,
    other: goods.other,
    details: goods.details,
    shopId: goods.shop,
    // The id of the shop's owner: the shops have none here, so their own id stands for it.
    shopUser: goods.shop,
    typeName: nameOfType(goods.type),
    skuEntityList: skus.map(({ id, properties, count, activity, kill }): Sku => ({
      id,
      properties,
      count,
      img: '',
      activityPrice: sentPrice(goods, activity),
      killPrice: sentPrice(goods, kill),
    })),
  };
});

/**
 * The departments on the home tab. With `other` 1 these are its shortcuts, the first five; with 2 its tabs, all of
 * them.
 */
answerAll(homeTypes, v.object({ other: id(), propertyId: unread }), ({ asked }) =>
  departments.slice(0, asked.other === 1 ? 5 : undefined).map((id, index) => ({
    id,
    typeName: catalogue[index]!.name,
    imgUrl: picture(catalogue[index]!.picture),
  })),
);

/** Slides for recommended goods, with their price (`price1`) and the struck-through one (`price2`). */
answerAll(recommendSlides, () => ({
  list: findGoods(`payWay = '1' AND goodRecommend = 1 ORDER BY id DESC LIMIT 5`).map((goods) => {
    const { id: goodsId, title: content, imgs, activityPrice: price1, price: price2 } = shownGoods(goods);
    return { goodsId, content, img1: imgs[0]!, img2: imgs[0]!, price1, price2 };
  }),
}));

/** A page of the app (`path`), and the value of its parameter `scene`. */
const link = v.object({ path: v.pipe(text(100), v.regex(/^[\w/-]+$/)), scene: text(20) });
/** Answers the address of a QR code, which the handler below draws. */
answerAll(goodsQr, link, ({ asked, root }) => `${root}/local/qr/${asked.path}?scene=${asked.scene}`);

/** A QR code that opens a page of the app, as a PNG. */
ownServer.get('/local/qr/*', (c) => {
  const { pathname, search, origin } = new URL(c.req.url);
  return qrCodePng(`${origin}/#${pathname.replace('/local/qr', '')}${search}`);
});

/**
 * Saves a poster that the app has drawn, and answers its path without the leading "/", which the app adds. The type of
 * the call has the file's path on the phone, but the server gets the file itself (`img`): hence the casts.
 */
answerAll(uploadPoster, v.object({ img: file }) as never, async ({ asked }) =>
  (await savePicture((asked as { img: File }).img)).slice(1),
);
