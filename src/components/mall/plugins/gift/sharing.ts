import { mallAddress } from '@/core/mallAddress';
import { giftPoster, pictureOf, type GiftLine } from '@/resources/mall/plugins/gift';
import { store } from '@/store';

interface Given {
  gift_id: number | string;
  /** Of what is sent on. */
  turn_no?: string;
  bless_word?: string;
  is_big_gift: 0 | 1;
  detail: Partial<GiftLine>[];
}

/** What stands for a gift: the thing, or the box where it is several. */
export const giftPicture = ({ is_big_gift, detail }: Pick<Given, 'is_big_gift' | 'detail'>) =>
  is_big_gift ? store.gift.big_gift_pic : pictureOf(detail[0] ?? {});

/** What the share sheet has to know of a gift. */
export function giftSharing({ gift_id, turn_no, bless_word, ...what }: Given) {
  const asked = { gift_id, ...(turn_no && { turn_no }) };
  return {
    title: '送给朋友',
    url: mallAddress(giftPoster, asked),
    shared: {
      title: bless_word,
      imageUrl: giftPicture(what),
      path: '/plugins/gift/index/index',
      params: asked,
    },
  };
}
