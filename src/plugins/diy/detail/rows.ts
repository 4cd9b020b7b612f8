import type { FormEntry } from '@/resources/mall/pages/form';
import { multiplyPrice } from '@/resources/mall/pages/formPrice';
import type { FormSubmission } from '@/resources/mall/pages/submission';
import { centsText, moneyText } from '@/resources/base/format';

/**
 * The answers of a submitted form. The last entry is that of the submit button: it becomes a line about the payment, or
 * is left out if the form was free.
 */
export const sentEntries = ({ form_data, pay_price, is_paid = 1 }: FormSubmission): FormEntry[] =>
  form_data.flatMap((entry) => {
    // Both keys are those of submit buttons, but only a "button" can ask for a payment.
    if (entry.key === 'form-button') return [];
    if (entry.key !== 'button') return entry;
    // `title` and `num`: what was bought, and how many pieces. `is_pay` 1: the form costs money. `Object` turns a
    // missing value into an empty record.
    const {
      title,
      is_pay,
      num = 1,
    } = Object(entry.value) as { title?: string; is_pay?: number; num?: number };
    if (!Number(is_pay)) return [];
    const boughtText = title && `${title}${num > 1 ? `×${num}` : ''}`;
    const value = is_paid
      ? `${boughtText ? `感谢您购买${boughtText}\n` : ''}已成功支付${moneyText(pay_price)}元`
      : `${boughtText ?? ''} 待付款`;
    return { key: 'text', label: '支付信息', value };
  });

/** The rewards for the form, a row each, without empty ones. */
export function earnedRows({ extra_attributes }: FormSubmission) {
  const rewards = extra_attributes?.new_send_data;
  if (!rewards) return [];
  const rows: [label: string, text: string | false][] = [
    ['赠送金额', Number(rewards.send_balance) > 0 && `${rewards.send_balance}元`],
    ['赠送积分', rewards.send_integral > 0 && `${rewards.send_integral}积分`],
    ['赠送会员', rewards.send_member_name || false],
    ['赠送优惠券', rewards.send_coupon_list.map(({ send_num, name }) => `${send_num}张${name}`).join('\n')],
    ['赠送卡券', rewards.send_card_list.map(({ num, name }) => `${num}张${name}`).join('\n')],
    ['赠送抽奖机会', rewards.send_scratch > 0 && `刮刮卡抽奖机会${rewards.send_scratch}次`],
    ['赠送抽奖机会', rewards.send_pond > 0 && `九宫格抽奖机会${rewards.send_pond}次`],
  ];
  return rows.flatMap(([label, text]) => (text ? { label, text } : []));
}

/** A price times `count`, without fractions of a cent: "59.70" */
export const calcPrice = (price: string | number, count: number) => centsText(multiplyPrice(price, count));
