import { pictureUrl } from '@/core/settings';
import { isOn } from '@/resources/mall/pages/config';
import { store } from '@/store';

/**
 * The picture that covers sold-out goods: the operator's own (`sell_out_pic`), or the mall's usual one if there is none
 * or if `is_use_stock` is on.
 */
export function soldOutPicture() {
  const { mall, __wxapp_img } = store.mallConfig;
  const { is_use_stock, sell_out_pic } = mall.setting;
  const picture = (!isOn(is_use_stock) && sell_out_pic) || __wxapp_img.mall?.plugins_out;
  return picture && pictureUrl(picture);
}
