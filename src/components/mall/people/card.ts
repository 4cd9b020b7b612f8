import type { LinkToShare } from '@/core/ownPage';
import { ask } from '@/core/request';
import { cardCode, type MallCard } from '@/resources/mall/people/card';
import { store } from '@/store';

/** The link by which the user gives a card away: the first friend who opens it can take the card. */
export const cardShare = (card: MallCard): LinkToShare => ({
  title: card.app_share_title || '送你一张卡券，赶快来领取吧',
  imageUrl: card.app_share_pic || store.mallConfig.__wxapp_img.card?.img_card_2,
  path: '/pages/card/give/give',
  params: { card_id: card.id },
});

/** The code of a card (卡券), which a clerk scans in the store to redeem a use. */
export interface CardCode {
  cardId: number;
  /** The uses that are left. */
  left: number;
  picture: string;
  /** The time at which the code expires: "18:05" */
  until?: string;
}

/** Loads the code of a card. `quiet`: without a message if the network fails. */
export async function loadCardCode(cardId: number, left: number, quiet = false): Promise<CardCode> {
  const { file_path: picture, until } = await ask(cardCode, { cardId }, { quiet });
  return { cardId, left, picture, until: until?.slice(11, 16) };
}
