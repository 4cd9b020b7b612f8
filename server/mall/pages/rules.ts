import { answerAll } from '../../base/answer';
import { mall } from '@/resources/base/call';

/** Rules, one a line. */
export const numbered = (...rules: string[]) =>
  `<ol>${rules.map((rule) => `<li>${rule}</li>`).join('')}</ol>`;

/** The explanations that the mall's activities and cards link to, by operation and field. */
const rules: Record<string, Record<string, unknown>> = {
  'integral_mall.index': {
    setting: {
      rule: numbered(
        '在商城购买带“赠送”标记的商品，付款后就能得到积分。',
        '用积分可以兑换商品和优惠券。有的商品还需要补一点差价，页面上会写明。',
        '下单时也可以用积分抵扣货款，每100积分抵1元，运费不能抵扣。',
        '兑换成功后积分立即扣除。取消订单或者退货，积分会退回账户。',
        '积分不能提现，也不能转给别人。',
      ),
    },
  },
  'weekly_buy.config': {
    rule: numbered(
      '一次付款，分几期送货。每期送什么、隔多久送一次，以商品页面为准。',
      '第一期的日期由您选择，后面的日期依次顺延。',
      '有一周不在家，可以在送货前两天把这一期往后推。',
      '还没有送出的部分可以申请退款。',
    ),
  },
};

for (const [key, rule] of Object.entries(rules)) answerAll(mall<void, object>(key), () => rule);
