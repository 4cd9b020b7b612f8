import { oneUrl } from './settings';

/** What the app asks of the mall server, by group. Each key reaches the operation of that name. */
const operations = {
  index: ['config', 'status'],
  passport: ['loginr'],
  user: ['user_info', 'config'],
  payment: ['get_payments', 'pay_data', 'pay_buy_balance', 'pay_buy_huodao'],
  member: ['set_password', 'verfiy_password'],
  customer: ['url'],
  goods: ['remind'],
  article: ['list', 'detail'],
  integral_mall: ['goods'],
  mch: ['mch_status'],
} as const;

type Operations = typeof operations;
export type MallApi = { [G in keyof Operations]: { [K in Operations[G][number]]: string } };

/** The mall server's address book: whole addresses by group and key. */
export const mallApi = Object.fromEntries(
  Object.entries(operations).map(([group, keys]) => [
    group,
    Object.fromEntries(keys.map((key) => [key, `${oneUrl}&r=api/${group}/${key}`])),
  ]),
) as MallApi;
