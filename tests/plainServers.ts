import type { BrowserContext, Request } from '@playwright/test';

/**
 * Simulates real servers, which lack some calls and fields of the local ones. In the test projects with these names,
 * the calls and fields below are missing. docs/real-servers.md says what users miss without them.
 */
export const ways = [
  // These fields are left out.
  'less',
  // These fields are null, and so are all empty texts, lists and records.
  'nulls',
  // These fields are left out, and numbers are sent as texts.
  'texts',
] as const;
export type Way = (typeof ways)[number];

/** Calls that are answered with 404. */
const missingCalls = [
  '/sent /phone/logout passport.logout mch.logout payment.state clerk.stand goods.hot share.config',
  'app_admin.clerk_affirm_pay mch.clerk_affirm_pay mch.order_clerk mch.upload mch.add_form_id',
].flatMap((calls) => calls.split(' '));

/** Fields that are missing in the answers of each call: "a.b" only within the field `a`, others everywhere. */
const missingFields = {
  '/attestation/personal /room': 'housingId',
  '/attestation/member': 'rid userpower',
  '/notice/InformDetails': 'headline time',
  '/facility//query': 'repairs',
  '/activity/getActivity /activity/getXSActivity /activity/getAll': 'left joined num endTime',
  '/recyclelog/logmonth': 'paid',
  '/recycleClassify/getRecycleClassifyPrice': 'changedToday',
  '/car/getCar': 'shopName',
  '/coupon/getGoodsCoupon /coupon/getCurrentGoodsCoupon /coupon/getOrderAllGoodsCoupon': 'appointText',
  '/pointOrder/addOrders': 'payAble',
  '/pointOrder/getOrderh': 'paid commented',

  'goods.attr': 'buy_goods_auth min_number limit_buy',
  'goods.detail goods.attr': 'is_remind',
  'order.preview *.order_preview': 'data.integral data.total_price data.total_integral data.city',
  'order.preview *.order_preview *.form_order_preview':
    'coupon_text full_reduce_price prepaid_price express_text store store_ids',
  'order.list order.detail': 'goods_info.custom_currency cancel_data.merchant_remark plugin_data.community',
  'order.detail order.apply_refund': 'refund_points',
  'coupon.detail member.index': 'level_name',
  'card.index card.detail': 'status',
  'card.qrcode': 'until',
  'exchange.detail': 'rewards mode',
  'exchange.me_detail': 'end_time is_mine status',

  'advance.detail': 'pay_limit end_prepayment_time',
  'bargain.goods_list': 'cutters id page_url sign',
  'bargain.goods_detail': 'limit_buy people bargain_info.now_price bargain_info.order_id',
  // Its `status` stays: a flow that runs with both servers looks at how a bargain ends.
  'bargain.activity': 'is_mine has_cut why_not data.order_id',
  'bargain.list': 'order_id order_no is_pay is_closed price attr_name why_not',
  'fxhb.detail': 'coupon_status',
  'fission.activity': 'child_user rewards.name rewards.cover_pic first_rewards.name first_rewards.cover_pic',
  'gift.gift': 'is_join is_mine is_over is_share turn_no user bless_music refund_day',
  'gift.goods integral_mall.goods_detail': 'goods_num',
  'gift.cancel': 'is_pay',
  'gift.send_list': 'status_num',
  'gift.send_detail': 'user refund_price created_at is_share',
  'gift.win_detail gift.join_detail': 'status status_num giftLog sendUser order created_at',
  'gift.my_win gift.my_join': 'sendUser.avatar giver bless_music goods_info',
  'lottery.detail lottery.prize':
    'status goods.name goods.cover_pic end_at surplus_date_time lucky_code order_id is_closed deplete_integral_num',
  'lottery.detail lottery.code': 'pagination',
  'lottery.setting': 'contact',
  'lottery.code': 'own.code award.code parent.code',
  'integral_mall.goods integral_mall.goods_detail': 'integral',
  'pick.list': 'rule_price',
  'weekly_buy.index': 'page_url sign',
  'book.detail':
    'store.score store.mobile store.latitude store.longitude store.cover_url store.pic_url store.distance',

  'share.new_apply_status': 'share',
  'share.index': 'all_bonus stock_setting region_setting',
  'share.brokerage': 'total_money order_money_un cash_money',
  'share.team': 'join_at order_count share_money goods',
  'bonus.order': 'is_finished',
  'bonus.status stock.status region.status': 'level_name is_share name mobile apply_at answer_at reason',
  'region.status': 'region.region next_region taken_region level_up_log.region level_up_log.reason',
  'bonus.status stock.status region.info': 'bonus_un cash_bonus total_cash',
  'region.info': 'all_bonus order_num order_price total_bonus',
  'community.index': 'application total_bonus bonus_un cash_bonus total_cash store_id',
  'community.setting': 'recruit_content agreement_title agreement_content',
  'community.goods_detail': 'setting',
  'community.middleman_list': 'id location',
  'community.poster': 'info.avatar info.qrcode_url',
  'community.middle_list': 'plugin_data.community',

  'mch.detail': 'store.pic_url store.hours description',
  'mch.store_reflection': 'mch.hours',
  'mch.weitao_list mch.weitao_detail': 'goods_list',
  'mch.weitao_detail': 'detail.detail',
  'mch.diy_nav': 'navs.name navs.icon',
  'vip_card.setting': 'vip_icon_list.name',
  'vip_card.card': 'coupons.name coupons.note cards.name cards.note',
  'mch.cash_log': 'content',
  'mch.manage_index': 'detail.name cover_url is_open',
  'app_admin.manage_index': 'waiting',
  'app_admin.card app_admin.coupon': 'text',
  'app_admin.cat_edit mch.mch_cat_edit': 'level',
  'app_admin.order_list mch.order_list':
    'is_over max_refund_price is_back refund_data pic_list list.merchant_remark reality_refund_price list.mch_id',
  'app_admin.order_list mch.order_list app_admin.detail mch.order_detail': 'why_not refund_id',
  'app_admin.review_detail': 'review_status applied_at detail.name',
  'app_admin.comments app_admin.comments_reply': 'goods_name goods_pic',
  'clerk.orders clerk.detail order.detail': 'why_not',
  'clerk.orders clerk.detail': 'goods_info',
  'clerk.detail clerk.card_detail': 'clerk_history',
  'clerk.card_detail': 'is_store_permission',
  'teller.code': 'left',
  'teller.search': 'price shop_name pay_time order_id is_refund',
  'scan_code_pay.qr_code': 'place qr_code.name',
  'scan_code_pay.coupons': 'coupon_list.name',
};

/** The name of a call, as in the lists above: "goods.attr" in the mall, else the path without page numbers. */
function callName(address: string) {
  const { pathname, searchParams } = new URL(address);
  const route = searchParams.get('r');
  return route ? route.replace('api/', '').replace('/', '.') : pathname.replace(/(\/\d+)+$/, '');
}

/** The fields that are missing in the answers of a call. */
function missingFieldsOf(name: string) {
  const names = [name, name.replace(/^\w+/, '*')];
  return Object.entries(missingFields).flatMap(([calls, fields]) =>
    calls.split(' ').some((call) => names.includes(call)) ? fields.split(' ') : [],
  );
}

const isEmpty = (value: unknown) =>
  value === '' || (typeof value === 'object' && value !== null && !Object.keys(value).length);

/** Changes an answer into that of a real server; `parent` is the name of the field that holds `value`. */
function reduceAnswer(way: Way, value: unknown, missing: string[], parent = ''): unknown {
  if (Array.isArray(value) && value.length)
    return value.map((one) => reduceAnswer(way, one, missing, parent));
  if (way === 'texts' && typeof value === 'number') return String(value);
  if (way === 'nulls' && isEmpty(value)) return null;
  if (value === null || typeof value !== 'object' || Array.isArray(value)) return value;
  const isMissing = (name: string) => missing.includes(name) || missing.includes(`${parent}.${name}`);
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name]) => way === 'nulls' || !isMissing(name))
      .map(([name, field]) => [name, isMissing(name) ? null : reduceAnswer(way, field, missing, name)]),
  );
}

/** Whether a field is an idempotency key; a few calls have other fields named `key`. */
const isIdempotencyKey = (name: string, value: unknown) =>
  name === 'key' && /^[0-9a-z]{16,}$/.test(String(value));

const withoutKey = (json: string) =>
  JSON.stringify(JSON.parse(json, (name, value) => (isIdempotencyKey(name, value) ? undefined : value)));

/** Removes fields that real servers don't know. */
function reduceParams(values: URLSearchParams, ofMall: boolean) {
  for (const [name, value] of [...values])
    if (isIdempotencyKey(name, value) || (ofMall && name === 'size')) values.delete(name);
    else if (/^[{[]/.test(value)) values.set(name, withoutKey(value));
  return values;
}

function reduceRequest(request: Request) {
  const url = new URL(request.url());
  const ofMall = url.searchParams.has('r');
  reduceParams(url.searchParams, ofMall);
  const body = request.postData();
  const isJson = request.headers()['content-type']?.includes('json');
  const postData =
    body && (isJson ? withoutKey(body) : String(reduceParams(new URLSearchParams(body), ofMall)));
  return { url: String(url), ...(postData && { postData }) };
}

/** Whether a request is a call to a server, not an upload, and not to a simulated facility of the phone (`/local/`). */
const isCall = (request: Request) =>
  request.resourceType() === 'fetch' &&
  !request.url().includes('/local/') &&
  !request.headers()['content-type']?.includes('multipart');

const reducedContexts = new WeakSet<BrowserContext>();

/**
 * From now on, all pages in this context talk to simulated real servers. Requests that a flow itself sends don't
 * change.
 */
export async function meetPlainServers(context: BrowserContext, way: Way) {
  if (reducedContexts.has(context)) return;
  reducedContexts.add(context);
  await context.route('**/*', async (route, request) => {
    const name = callName(request.url());
    if (missingCalls.includes(name)) return route.fulfill({ status: 404, json: { message: '接口不存在' } });
    if (!isCall(request)) return route.fallback();
    try {
      const response = await route.fetch(reduceRequest(request));
      const isJson = response.headers()['content-type']?.includes('json');
      const reduced = isJson && { json: reduceAnswer(way, await response.json(), missingFieldsOf(name)) };
      await route.fulfill({ response, ...reduced });
    } catch {
      // The page was closed before its answer came.
      await route.abort().catch(() => {});
    }
  });
}
