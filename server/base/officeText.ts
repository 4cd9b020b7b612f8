import * as v from 'valibot';
import { answerAll, Refusal } from './answer';
import { text } from './shapes';
import { anyOfficeRecord, INVESTMENT_POSTER, type Poster } from '@/resources/base/officeText';

const numberedList = (...lines: string[]) => `<ol>${lines.map((line) => `<li>${line}</li>`).join('')}</ol>`;

/**
 * Texts and posters of the back office by their `typeId`: 1 is advice on pickups, 3 are the rules for spending points.
 * The poster is the background of the form for companies that want to run this service in their city.
 */
const records: Record<string, { content: string } | Poster> = {
  1: {
    content: numberedList(
      '请在预约的时间段内留人在家，并保持手机畅通。回收员出发前会给您打电话。',
      '页面上的预估是您大约能收到的钱，您不用付款。价格以当天的回收价和上门称得的重量为准。',
      '纸箱请拆平捆好，瓶罐请倒空，衣物请洗净晾干并装袋。',
      '大件物品和家电请提前腾出搬运的通道；需要拆卸的，请写在备注里。',
      '回收款以环保金支付，成交后立即到账。',
      '临时有事，请在回收员上门之前取消订单，方便他安排下一位邻居；想换时间，取消后再重新预约。',
    ),
  },
  3: {
    content: numberedList(
      '兑换时扣除积分，不另收费；邮费由商城承担。',
      '选好规格和数量，确认收货地址后提交订单，积分随即扣除。',
      '积分不足时无法兑换。分类投放垃圾可以得到积分。',
      '礼品由小区门店备货，送到楼下自提点，到货后会通知您。',
      '积分不能转让，也不能兑换现金。',
    ),
  },
  // `height` is the least height of the poster. The phone number and the form are `phoneHeight` and `formHeight` below
  // its upper edge: so they start below the picture's scene, on phones of any width. All three are in px.
  [INVESTMENT_POSTER]: {
    img: '/images/investment/poster.png',
    button: '/images/investment/button.png',
    height: 900,
    phoneHeight: 262,
    formHeight: 322,
    phone: '010-01234567',
  },
};

answerAll(anyOfficeRecord, v.object({ typeId: text() }), ({ asked }) => {
  if (!Object.hasOwn(records, asked.typeId)) throw new Refusal('内容不存在', 404);
  return records[asked.typeId]!;
});
