import * as v from 'valibot';
import { answerOffice, answerShop, type Officer } from './login';
import { cardsGiven, couponsGiven } from './reward';
import { findGoods, goodsOf, type GoodsRow, type PageText } from '../mall/goods/goods';
import { description } from '../mall/goods/description';
import { setCategories } from '../mall/goods/shelves';
import { chosenWays, shopOf } from '../mall/goods/shops';
import { recordOrJson } from '../mall/orders/checkoutLines';
import { simulatedStepForAll } from '../mall/simulatedOffice';
import type { Reward } from '../mall/people/rewards';
import { ordinaryGoodsCondition, runningSalesOf, reportDeletedGoods } from '../mall/plugins';
import { Refusal } from '../base/answer';
import { insert, row, rows, run, transaction, update } from '../base/database';
import { limitAndOffset } from '../base/paging';
import { id, list, oneOf, sizedPaging, text, whole } from '../base/shapes';
import { localPicturePath } from '../base/upload';
import { centsText } from '@/resources/base/format';
import { sendTypes, type SendType } from '@/resources/mall/orders/checkout';
import { approvals, type AttrGroup } from '@/resources/mall/goods/goods';
import type { OfficeCall } from '@/resources/office/call';
import type { CatNode } from '@/resources/office/category';
import {
  applyForGoods,
  destroyGoods,
  goodsSwitch,
  newGoods,
  officeGoods,
  saveGoods,
  type GoodsForm,
  type OfficeGoods,
  type SentGoods,
} from '@/resources/office/goods';
import {
  parseCents,
  countVariants,
  groupsFault,
  MOST_KINDS,
  oldPriceFault,
  priceFault,
  valuesFault,
  type EditedKind,
} from '@/resources/office/kinds';

const pageOf = ({ page }: Pick<GoodsRow, 'page'>) => JSON.parse(page) as PageText;

/**
 * SQL condition for the goods that an office sees, whether they are for sale or not. It leaves out deleted goods
 * (`gone`), and those that only exist so that something else can be ordered, such as a payment at the counter.
 */
const officeGoodsSql = () => `mch = ? AND gone = 0 AND ${ordinaryGoodsCondition()}`;

/** Goods of the officer's own shop by their id; those of other shops are refused as missing. */
function ownGoods({ mch }: Officer, id: number) {
  const [goods] = findGoods(`id = ? AND ${officeGoodsSql()}`, id, mch);
  if (!goods) throw new Refusal('商品不存在', 404);
  return goods;
}

/** Whether goods have a description. */
const hasDescription = (goods: Pick<GoodsRow, 'page'>) =>
  pageOf(goods).detail.some(({ text, pic_url }) => text || pic_url);

/** The state of the mall's approval. A refusal has its reason, until the merchant has added the missing description. */
const approvalOf = ({ approval: status, page }: Pick<GoodsRow, 'approval' | 'page'>) => ({
  status,
  ...(status === approvals.refused && !hasDescription({ page }) && { reason: '还没有商品描述，请补充' }),
});

/** The `status` is "1" for goods on sale, "0" for all others, and empty for both. */
const search = v.object({ ...sizedPaging, status: oneOf(['', '0', '1']), keyword: text() });
answerOffice(officeGoods, search, ({ asked: { status, keyword, page, size }, user: { mch } }) => {
  const words = keyword.split(/\s+/).filter(Boolean);
  const found = findGoods(
    `${officeGoodsSql()} AND ${status ? `onShelf = ${status}` : 'TRUE'}
     ${words.map(() => 'AND instr(lower(name), lower(?))').join(' ')} ORDER BY id DESC LIMIT ? OFFSET ?`,
    mch,
    ...words,
    ...limitAndOffset({ page, size }),
  );
  return {
    // 1: the mall has to approve the shop's goods before they are sold.
    is_goods_audit: shopOf(mch).is_goods_audit,
    list: found.map(({ id, name, cheapest, stock, cover: cover_pic, ...goods }): OfficeGoods => ({
      id,
      name,
      price: centsText(cheapest),
      goods_stock: stock,
      // The two offices expect different fields.
      ...(mch
        ? { cover_pic, status: goods.onShelf, mch_goods: approvalOf(goods) }
        : { goodsWarehouse: { cover_pic } }),
    })),
  };
});

/** The goods' categories: those in the merchant's own shop, or those in the mall. */
const categoriesOfGoods = (goods: number, inOwnShop: boolean) =>
  rows<CatNode>(
    `SELECT id AS value, name AS label FROM mall_categories JOIN mall_goods_categories ON category = id
     WHERE goods = ? AND (mch > 0) = ? ORDER BY id`,
    goods,
    Number(inOwnShop),
  );

interface KindRow {
  id: number;
  /** The ids of the chosen options, one of each group, as JSON. */
  options: string;
  stock: number;
  /** In cents. */
  price: number;
}
/** The present kinds of goods. A removed kind has a text in `gone`: see `saveKinds`. */
const kindsOf = (goods: number) =>
  rows<KindRow>('SELECT * FROM mall_attrs WHERE goods = ? AND gone IS NULL ORDER BY id', goods);

/** Sorts the kinds (combinations of options) by the order of their groups and options, not by when each was added. */
function sortKinds(kinds: KindRow[], groups: AttrGroup[]) {
  /** The index of a kind in the list of all possible combinations. */
  const indexOf = ({ options }: KindRow) =>
    (JSON.parse(options) as number[]).reduce((index, option, groupIndex) => {
      const { attr_list } = groups[groupIndex]!;
      return index * attr_list.length + attr_list.findIndex(({ attr_id }) => attr_id === option);
    }, 0);
  return kinds.sort((one, other) => indexOf(one) - indexOf(other));
}

/** The highest id of the goods' groups and options, including removed options, which may still be in carts. */
const lastIdOf = (goods: number, groups: AttrGroup[]) =>
  Math.max(
    ...groups.map(({ attr_group_id }) => attr_group_id),
    row<{ last: number | null }>(
      'SELECT max(value) AS last FROM mall_attrs, json_each(options) WHERE goods = ?',
      goods,
    )!.last ?? 0,
  );

/** The options of a kind, one of each group, with their names. */
const namedOptions = (groups: AttrGroup[], options: number[]): EditedKind['attr_list'] =>
  groups.map(({ attr_group_id, attr_group_name, attr_list }, groupIndex) => {
    const { attr_id, attr_name } = attr_list.find((option) => option.attr_id === options[groupIndex])!;
    return { attr_group_id, attr_group_name, attr_id, attr_name };
  });

/** The delivery methods that a shop offers. */
const waysAt = (mch: number) => Object.keys(shopOf(mch).ways) as SendType[];

/** The form in which the office edits some goods; with the `id` 0 that for new ones. */
function formFor(user: Officer, id: number): GoodsForm {
  if (!id) return { ...newGoods(), ways: waysAt(user.mch), all_ways: waysAt(user.mch) };
  const goods = ownGoods(user, id);
  const groups = JSON.parse(goods.groups) as AttrGroup[];
  const { subtitle, pic_url, detail } = pageOf(goods);
  const { cards, coupons } = JSON.parse(goods.award) as Reward;
  // Codes and bookings aren't delivered.
  const isDelivered = goods.type === 'goods';
  return {
    id,
    edition: goods.edition,
    name: goods.name,
    subtitle,
    unit: goods.unit,
    detail,
    pic_url: pic_url.map((one) => one.pic_url),
    // The old price, which is shown crossed out. If there is none, `original` is the lowest price.
    original_price: goods.original > goods.cheapest ? centsText(goods.original) : '',
    ways: isDelivered ? chosenWays(goods) : [],
    all_ways: isDelivered ? waysAt(goods.mch) : [],
    attr_groups: groups,
    last_id: lastIdOf(id, groups),
    attr: sortKinds(kindsOf(id), groups).map(({ id, options, stock, price }) => ({
      id,
      attr_list: namedOptions(groups, JSON.parse(options)),
      price: centsText(price),
      stock: String(stock),
      // The form sends only the difference to this number.
      had: stock,
      // Only a kind that was free may keep the price 0.
      free: !price,
    })),
    cats: categoriesOfGoods(id, false),
    mch_cats: categoriesOfGoods(id, true),
    cards: cardsGiven(cards),
    coupons: couponsGiven(coupons),
    running: runningSalesOf(id), // the office is asked before it removes all kinds of such a sale
  };
}

const MAX_PICTURES = 9;
const MAX_GROUPS = 10;

/** Cards or coupons that buyers get with the goods. */
const reward = v.object({ id: id(), num: whole('数量有误', 1, 99) });
/** The form as the office sends it. In `attr`, the kinds, `change` is what is added to the stock or taken from it. */
const sentForm = v.object({
  edition: id(),
  name: text(100, '请输入商品名称'),
  subtitle: text(100),
  unit: text(10),
  pic_url: list(text(500), MAX_PICTURES),
  original_price: text(20),
  ways: list(oneOf(Object.keys(sendTypes) as SendType[])),
  cats: list(id()),
  mch_cats: list(id()),
  detail: description,
  cards: list(reward),
  coupons: list(reward),
  attr_groups: list(
    v.object({
      attr_group_id: id(),
      attr_group_name: text(20),
      attr_list: list(v.object({ attr_id: id(), attr_name: text(50) }), MOST_KINDS),
    }),
    MAX_GROUPS,
  ),
  attr: list(
    v.object({ id: id(), options: list(id()), price: text(20), change: whole('库存应为整数', -1e6, 1e6) }),
    MOST_KINDS,
  ),
});
type SentForm = v.InferOutput<typeof sentForm>;

const INCONSISTENT = '商品规格有误，请重新打开再修改';

/**
 * Checks the groups of options in the form, and adds the pictures that known options have. There must be exactly one
 * kind for each combination of options. New groups and options have ids above `lastId`, the highest id used so far.
 */
function readGroups({ attr_groups, attr }: SentForm, groupsBefore: AttrGroup[], lastId: number) {
  const fault =
    groupsFault(attr_groups) ?? attr_groups.map(({ attr_list }) => valuesFault(attr_list)).find(Boolean);
  if (fault) throw new Refusal(fault);
  const optionIds = new Set<number>();
  const isNew = (id: number) => id > lastId;
  const groups = attr_groups.map(({ attr_list, ...group }): AttrGroup => {
    const knownGroup = groupsBefore.find(({ attr_group_id }) => attr_group_id === group.attr_group_id);
    if (!knownGroup && !isNew(group.attr_group_id)) throw new Refusal(INCONSISTENT);
    return {
      ...group,
      attr_list: attr_list.map((option) => {
        const knownOption = knownGroup?.attr_list.find(({ attr_id }) => attr_id === option.attr_id);
        const isTwice = optionIds.has(option.attr_id);
        if (isTwice || !(knownOption || isNew(option.attr_id))) throw new Refusal(INCONSISTENT);
        optionIds.add(option.attr_id);
        return { ...option, pic_url: knownOption?.pic_url ?? '' };
      }),
    };
  });
  const hasOptionOfEachGroup = ({ options }: SentForm['attr'][number]) =>
    options.length === groups.length &&
    groups.every(({ attr_list }, index) => attr_list.some(({ attr_id }) => attr_id === options[index]));
  const combinations = new Set(attr.map(({ options }) => options.join()));
  if (
    combinations.size !== countVariants(groups) ||
    attr.length !== countVariants(groups) ||
    !attr.every(hasOptionOfEachGroup)
  )
    throw new Refusal(INCONSISTENT);
  return groups;
}

/**
 * Stores the kinds of goods. A removed kind keeps the names of its options in `gone`, for the carts that still have it.
 */
function saveKinds(goods: number, { attr }: SentForm, groupsBefore: AttrGroup[]) {
  // First all kinds; those that the form still has are taken out below.
  const removed = new Map(kindsOf(goods).map((kind) => [kind.id, kind]));
  // A price of 0 is only valid for kinds that were free before, and for new ones if all were free.
  const wereAllFree = removed.size > 0 && [...removed.values()].every(({ price }) => !price);
  for (const { id, options, price, change } of attr) {
    const known = removed.get(id);
    if (id && !known) throw new Refusal(INCONSISTENT);
    removed.delete(id);
    const fault = priceFault(price, known ? !known.price : wereAllFree);
    if (fault) throw new Refusal(fault);
    const [optionsJson, cents] = [JSON.stringify(options), parseCents(price)!];
    if (known)
      run(
        'UPDATE mall_attrs SET options = ?, price = ?, stock = max(0, stock + ?) WHERE id = ?',
        optionsJson,
        cents,
        change,
        id,
      );
    else insert('mall_attrs', { goods, options: optionsJson, price: cents, stock: Math.max(0, change) });
  }
  for (const { id, options } of removed.values()) {
    const names = namedOptions(groupsBefore, JSON.parse(options));
    run('UPDATE mall_attrs SET gone = ? WHERE id = ?', JSON.stringify(names), id);
  }
  // Sales of the removed kinds may have to end.
  if (removed.size) reportDeletedGoods(goodsOf(goods));
}

/** The ids of rewards that exist, each as many times as it is given. */
const idsOf = (rewards: SentForm['cards'], exists: (id: number) => unknown) =>
  rewards.flatMap(({ id, num }) => (exists(id) ? Array<number>(num).fill(id) : []));

/** The texts of the page of new goods. The form fills in three of them: `subtitle`, `pic_url` and `detail`. */
const emptyPage: PageText = {
  subtitle: '',
  newtime: 0, // 1: marked as new
  pic_url: [],
  services: [],
  guarantee_title: '',
  guarantee_pic: '',
  detail: [],
  param_name: '',
  param_content: [],
  express: '',
  limit: '',
};

/** Saves a form for `goods`, or for new ones if these are undefined. */
function save(user: Officer, goods: GoodsRow | undefined, form: SentForm) {
  const { mch } = user;
  // `edition` counts how often the goods were saved.
  if (goods && goods.edition !== form.edition) throw new Refusal('商品刚刚在别处改过，请重新打开再修改');
  const groupsBefore = goods ? (JSON.parse(goods.groups) as AttrGroup[]) : [];
  const lastId = goods ? lastIdOf(goods.id, groupsBefore) : 0;
  // Goods that were stored without any options never get some.
  const hasNoOptions = goods && !groupsBefore.length;
  const groups = hasNoOptions ? [] : readGroups(form, groupsBefore, lastId);
  const pageBefore = goods ? pageOf(goods) : emptyPage;
  // Only pictures on this server are allowed.
  const pictures = form.pic_url.flatMap((address) => localPicturePath(address) ?? []);
  if (pictures.length < form.pic_url.length) throw new Refusal('图片有误，请重新上传');
  if (!pictures.length) throw new Refusal('请上传商品图片');
  const ways = waysAt(mch).filter((way) => form.ways.includes(way));
  const isDelivered = (goods?.type ?? 'goods') === 'goods';
  if (isDelivered && !ways.length) throw new Refusal('请选择配送方式');

  // Invalid prices count as 0 here; `saveKinds` refuses them below.
  const prices = form.attr.map(({ price }) => parseCents(price) ?? 0);
  const fault = oldPriceFault(
    form.original_price,
    form.attr.map(({ price }) => price),
  );
  if (fault) throw new Refusal(fault);
  const original = parseCents(form.original_price) ?? Math.min(...prices);
  const award = JSON.parse(goods?.award ?? '{}') as Reward;
  // Only the mall gives cards and coupons; a merchant's form can't change the goods' rewards.
  if (!mch) {
    award.cards = idsOf(form.cards, (card) => row('SELECT 1 FROM mall_cards WHERE id = ?', card));
    award.coupons = idsOf(form.coupons, (coupon) => row('SELECT 1 FROM mall_coupons WHERE id = ?', coupon));
  }
  const page: PageText = {
    ...pageBefore,
    subtitle: form.subtitle,
    pic_url: pictures.map((pic_url) => ({ pic_url })),
    detail: form.detail,
  };
  const savedColumns = {
    name: form.name,
    unit: form.unit || '件',
    cover: pictures[0]!,
    original,
    groups: JSON.stringify(groups),
    award: JSON.stringify(award),
    page: JSON.stringify(page),
    // Null stands for all delivery methods of the shop, also those that it offers later.
    ...(isDelivered && { ways: ways.length < waysAt(mch).length ? ways.join() : null }),
  };
  if (goods) update('mall_goods', { ...savedColumns, edition: goods.edition + 1 }, 'id = ?', goods.id);
  // New goods are for sale at once, unless the mall has to approve them first.
  const savedId =
    goods?.id ?? insert('mall_goods', { mch, shelved: 1 - shopOf(mch).is_goods_audit, ...savedColumns });
  saveKinds(savedId, form, groupsBefore);
  setCategories(savedId, { mall: form.cats, own: form.mch_cats }, mch);
}

/**
 * The same address loads and saves the form: without `form` a request loads it. The `id` 0 stands for new goods. The
 * form may be sent as JSON text, which `recordOrJson` parses.
 */
const loadOrSave = v.object({ id: id(), form: v.optional(recordOrJson(sentForm)) });
answerOffice(
  saveGoods as OfficeCall<{ id: number; form?: SentGoods }, null>,
  loadOrSave,
  ({ asked: { id, form }, user }) =>
    form ? transaction(() => save(user, id ? ownGoods(user, id) : undefined, form)) : formFor(user, id),
);

/**
 * Puts goods on sale (`shelved` 1) or takes them off, and stores the state of the mall's approval. The column `onShelf`
 * follows from `shelved`; it is 0 as well while the mall has closed the shop.
 */
const setSaleAndApproval = (id: number, shelved: 0 | 1, approval: GoodsRow['approval']) =>
  run('UPDATE mall_goods SET shelved = ?, approval = ? WHERE id = ?', shelved, approval, id);

/** Puts goods on sale (`status` 1), or takes them off (0). */
answerOffice(goodsSwitch, v.object({ id: id(), status: id() }), ({ asked: { id, status }, user }) => {
  const goods = ownGoods(user, id);
  if (status && !goods.onShelf && shopOf(user.mch).is_goods_audit) throw new Refusal('请先申请上架');
  // Goods that are taken off need a new approval before they can be sold again.
  setSaleAndApproval(goods.id, status ? 1 : 0, status ? goods.approval : approvals.notRequested);
});

answerOffice(destroyGoods, v.object({ id: id() }), ({ asked, user }) =>
  transaction(() => {
    const { id } = ownGoods(user, asked.id);
    run('UPDATE mall_goods SET gone = 1 WHERE id = ?', id);
    reportDeletedGoods(goodsOf(id));
  }),
);

/** Asks the mall's office, which is simulated, to approve goods. The office refuses goods without a description. */
export const requestApproval = simulatedStepForAll('goods applied for', (id) => {
  const goods = goodsOf(id);
  if (goods.gone || goods.onShelf || goods.approval !== approvals.pending) return;
  if (hasDescription(goods)) setSaleAndApproval(id, 1, approvals.approved);
  else setSaleAndApproval(id, 0, approvals.refused);
});

// Only merchants' offices send this call: the mall's own goods need no approval.
answerShop(applyForGoods, v.object({ id: id() }), ({ asked, user }) => {
  const { id, onShelf, approval } = ownGoods(user, asked.id);
  if (onShelf) throw new Refusal('商品已上架');
  if (approval === approvals.pending) throw new Refusal('正在审核，请耐心等待');
  setSaleAndApproval(id, 0, approvals.pending);
  requestApproval(id);
});
