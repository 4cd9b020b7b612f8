import { pictureUrl } from '@/core/settings';
import { isOn } from '@/resources/mall/pages/config';
import { store } from '@/store';

/**
 * The picture that covers sold-out goods. It is the mall's usual one (`plugins_out`) if the operator has chosen that by
 * `is_use_stock`, or has uploaded no picture (`sell_out_pic`).
 */
export function soldOutPicture() {
  const { mall, __wxapp_img } = store.mallConfig;
  const { is_use_stock, sell_out_pic } = mall.setting;
  const picture = (!isOn(is_use_stock) && sell_out_pic) || __wxapp_img.mall?.plugins_out;
  return picture && pictureUrl(picture);
}
