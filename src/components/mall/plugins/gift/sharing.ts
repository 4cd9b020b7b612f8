import { mallAddress } from '@/core/mallAddress';
import { giftPoster, pictureOf, type GiftLine } from '@/resources/mall/plugins/gift';
import { store } from '@/store';

interface GiftToShare {
  gift_id: number | string;
  /** The code of goods that the user has received, and now passes on; missing for a new gift. */
  turn_no?: string;
  /** The greeting. */
  bless_word?: string;
  /** 1: the gift has several goods. */
  is_big_gift: 0 | 1;
  detail: Partial<GiftLine>[];
}

/** The picture of a gift: that of the goods, or a gift box if there are several. */
export const giftPicture = ({ is_big_gift, detail }: Pick<GiftToShare, 'is_big_gift' | 'detail'>) =>
  is_big_gift ? store.gift.big_gift_pic : pictureOf(detail[0] ?? {});

/** The props of the share sheet for a gift. */
export function giftSharing({ gift_id, turn_no, bless_word, ...contents }: GiftToShare) {
  const params = { gift_id, ...(turn_no && { turn_no }) };
  return {
    title: '送给朋友',
    // The call that answers the poster with the gift's QR code.
    url: mallAddress(giftPoster, params),
    shared: {
      title: bless_word,
      imageUrl: giftPicture(contents),
      path: '/plugins/gift/index/index',
      params,
    },
  };
}
