import { isOn } from '@/resources/mall/pages/config';
import { yuanText } from '@/resources/mall/goods/price';
import { store } from '@/store';

/**
 * The text of the list price `original`, to be struck through beside a lower `price`. Undefined if the list price isn't
 * higher, or if the mall hides list prices.
 */
export const listPrice = (original: string | number | undefined, price: string | number) =>
  isOn(store.mallConfig.mall.setting.is_underline_price) && Number(original) > Number(price)
    ? yuanText(original)
    : undefined;
