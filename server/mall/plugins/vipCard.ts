import type { AccountRow } from '../../base/accounts';
import { answerAll } from '../../base/answer';
import { memberCardOf } from '../people/memberCard';
import { join } from '../plugins';
import { numbered } from '../pages/rules';
import { mall } from '@/resources/base/call';

const holds = (user?: AccountRow) => (user && memberCardOf(user.id) ? 1 : 0);

join({
  config: {
    vip_card: {
      permission: 1,
      setting: { form: { background: '#ffffff', top_bottom_padding: 20, buy_bg: '', renew_bg: '' } },
    },
  },
  person: (user) => ({ is_vip_card_user: holds(user) }),
  ownPrice: (user, { vip }) =>
    vip && holds(user)
      ? { name: '会员卡折扣', pays: (cents) => Math.round((cents * Number(vip)) / 10) }
      : undefined,
  marks(user) {
    const is_vip_card_user = holds(user);
    return ({ vip: discount }) => ({ vip_card_appoint: { discount, is_vip_card_user } });
  },
});

const agreement = `<h3>超级会员卡能做什么</h3>
  <p>持卡期间，您在Vorn商城购买带会员标记的商品可以享受会员价，还能领取卡片附带的优惠券和积分。</p>
  <h3>购买和生效</h3>${numbered(
    '会员卡付款成功后立即生效，有效期从当天算起。',
    '到期前续费，新的有效期接在原来的后面。',
    '一个账号同一时间只能使用一张会员卡。',
  )}
  <h3>使用和退款</h3>${numbered(
    '会员折扣可以和优惠券一起使用，活动页面另有说明的除外。',
    '会员卡只供本人使用，不能转让。',
    '购买后七天内没有使用过任何权益，可以联系在线客服全额退款。',
  )}`;

answerAll(mall<void, { agreement_content: string }>('vip_card.setting'), () => ({
  agreement_content: agreement,
}));
