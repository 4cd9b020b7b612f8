/** A made-up change of the demo resident's balance or points; `daysAgo` counts back from the first start. */
export type PastChange = [daysAgo: number, time: string, amount: number, reason: string];

/**
 * Money added to the demo resident's balance at the mall, in cents. The purchases paid from it are made up together
 * with the orders.
 */
export const pastRecharges: PastChange[] = [
  [78, '09:31', 200_00, '余额充值'],
  [78, '09:31', 4_00, '充值赠送'],
  [48, '20:05', 500_00, '余额充值'],
  [6, '09:31', 200_00, '余额充值'],
  [6, '09:31', 4_00, '充值赠送'],
];

/** Changes of the demo resident's points at the mall. Those for purchases belong to no stored order. */
export const pastPointChanges: PastChange[] = [
  [80, '08:20', 1000, '新会员注册赠送'],
  [48, '20:05', 100, '充值赠送'],
  [44, '19:12', 300, '购物赠送'],
  [12, '18:47', 250, '购物赠送'],
  [9, '15:30', 50, '表单赠送'],
  [3, '20:14', -500, '商城订单抵扣'],
  [2, '11:20', -200, '商城订单抵扣'],
];
