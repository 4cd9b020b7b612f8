import { mall, type Call } from '../base/call';

/** A call that both offices have: the mall's for its admin, and a merchant's, which is opened by the shop's own login. */
export interface OfficeCall<Asked, Told> {
  mall: Call<Asked, Told>;
  shop: Call<Asked & { mch_id: number }, Told>;
}

type Manner = NonNullable<Parameters<typeof mall>[1]>;

/** A call of a merchant's office alone. */
export const shopCall = <Asked = void, Told = null>(key: string, manner: Manner = {}) =>
  mall<Asked & { mch_id: number }, Told>(`mch.${key}`, { ...manner, merchant: true });

/** The same by its key, and by another in the merchants' group where that has one of its own. */
export const officeCall = <Asked = void, Told = null>(
  key: string,
  manner: Manner = {},
  shopKey = key,
): OfficeCall<Asked, Told> => ({
  mall: mall(`app_admin.${key}`, manner),
  shop: shopCall(shopKey, manner),
});

/** A call that has one key for both offices; each sends its own login. */
export const eitherCall = <Asked = void, Told = null>(
  key: string,
  manner: Manner = {},
): OfficeCall<Asked, Told> => ({
  mall: mall(key, manner),
  shop: mall(key, { ...manner, merchant: true }),
});
