/**
 * All sales, by the sign that is in their goods, orders and links. (Pages that an operator has configured write it with
 * hyphens: "flash-sale".) The comments tell the name on the screens, and the folder in `src/plugins` if it has a
 * different name.
 */
export { advance } from './advance'; // 预售, with a deposit
export { bargain } from './bargain'; // 砍价
export { booking } from './booking'; // 预约, in `book`
export { community } from './community'; // 社区团购
export { composition } from './composition'; // 套餐组合
export { diy } from './diy'; // forms that cost money
export { exchange, exchangeClaim as exchange_claim } from './exchange'; // 礼品卡, and the goods that users get for its codes
export { fission } from './fission'; // 邀请有礼, for friends who come by a link
export { flashSale as flash_sale } from './flashSale'; // 限时抢购, for a day
export { fullReduce as full_reduce } from './fullReduce'; // 满减, in `src/pages`
export { gift } from './gift'; // 邻里送礼
export { integralMall as integral_mall } from './integralMall'; // 积分商城, for the mall's points
export { lottery } from './lottery'; // 抽奖
export { miaosha } from './miaosha'; // 秒杀, for an hour
export { pick } from './pick'; // N元任选; its cart is the page `pick/pond`
export { pintuan } from './pintuan'; // 拼团, in `pt`
export { step } from './step'; // 步数宝: goods that are paid with steps
export { scanCodePay as scan_code_pay, teller } from './teller'; // 扫码付款 in `scan_code`, and 付款码
export { vipCard as vip_card } from './vipCard'; // 超级会员卡
export { weeklyBuy as weekly_buy } from './weeklyBuy'; // 周期购
export { wholesale } from './wholesale'; // 商品批发

// The other folders in `src/plugins` aren't sales:
// - `pond` 九宫格 and `scratch` 刮刮卡 are prize games.
// - `fxhb` 拆红包 is a red packet that several users open together.
// - `quick_share` 素材 has texts and pictures for sharing goods.
// - `stock` is for shareholders, `bonus` for captains of teams (队长), `region` for agents.
// - `mch` is for merchants and their office, `clerk` for the staff at a store's counter.
//
// Two of the mall's widgets have misleading names: `appGoodsShop` draws shops, and `appShopProduct` the goods of one
// shop in the cart.
