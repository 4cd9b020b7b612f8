import { mall, type Call } from '../base/call';

/**
 * A call that exists in both offices: the mall's, for its admin, and a merchant's, which needs the shop's own login.
 */
export interface OfficeCall<Asked, Told> {
  mall: Call<Asked, Told>;
  shop: Call<Asked & { mch_id: number }, Told>;
}

/** Settings of a call, such as `method`; `base/call.ts` explains them. */
type CallSettings = NonNullable<Parameters<typeof mall>[1]>;

/** A call that only exists in merchants' offices. `merchant`: the call is sent with the shop's own login. */
export const shopCall = <Asked = void, Told = null>(key: string, settings: CallSettings = {}) =>
  mall<Asked & { mch_id: number }, Told>(`mch.${key}`, { ...settings, merchant: true });

/**
 * A call of both offices: "app_admin.KEY" for the mall's, "mch.KEY" for merchants', or "mch.SHOPKEY" if that differs.
 */
export const officeCall = <Asked = void, Told = null>(
  key: string,
  settings: CallSettings = {},
  shopKey = key,
): OfficeCall<Asked, Told> => ({
  mall: mall(`app_admin.${key}`, settings),
  shop: shopCall(shopKey, settings),
});

/** A call whose whole key is the same in both offices. They only differ in the login that is sent. */
export const eitherCall = <Asked = void, Told = null>(
  key: string,
  settings: CallSettings = {},
): OfficeCall<Asked, Told> => ({
  mall: mall(key, settings),
  shop: mall(key, { ...settings, merchant: true }),
});
