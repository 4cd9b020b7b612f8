import { isOn } from '@/resources/mall/pages/config';
import { yuanText } from '@/resources/mall/goods/price';
import { store } from '@/store';

/** What is struck through beside a price: the list price, where that is higher and the mall wants it to be seen. */
export const listPrice = (original: string | number | undefined, price: string | number) =>
  isOn(store.mallConfig.mall.setting.is_underline_price) && Number(original) > Number(price)
    ? yuanText(original)
    : undefined;
