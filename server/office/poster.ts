import * as v from 'valibot';
import { answerShop, type Officer } from './login';
import { findGoods } from '../mall/goods/goods';
import { IN_STOCK_SQL, shopOf } from '../mall/goods/shops';
import { sharedPoster, sharerOf } from '../mall/posters/poster';
import { Refusal } from '../base/answer';
import { text } from '../base/shapes';
import { saveSelfPoster, selfPoster } from '@/resources/office/home';

const MAX_PICTURES = 4;

/** The poster for a shop's counter, with its best-selling goods. It is drawn again when the shop has changed. */
async function posterOf(officer: Officer, root: string) {
  const { mch_id, name, face } = shopOf(officer.mch);
  const bestSellers = findGoods(
    `${IN_STOCK_SQL} AND mch = ? ORDER BY sold DESC, id LIMIT ${MAX_PICTURES}`,
    mch_id,
  );
  // With the id 0 the merchant doesn't count as having invited the customers at the counter.
  const sharer = { ...officer, id: 0, name, headerimg: face.cover_url };
  const { pic_url } = await sharedPoster(
    root,
    sharer,
    {
      says: '欢迎光临',
      goods_name: face.description || name,
      // `sharerOf` replaces a shop's picture that can't be drawn onto a poster.
      pics: bestSellers.length ? bestSellers.map(({ cover }) => cover) : [sharerOf(sharer).avatar],
      price: '手机下单',
      note: '到店自提或送到家',
      // The first three texts are about goods, and stay empty. The fourth is the hint beside the QR code. The usual
      // hint, to press and hold the code, is useless on paper.
      extra_mark: ['', '', '', '扫码进店'],
    },
    { path: 'plugins/mch/shop/shop', data: { mch_id } },
    // The layout, by its number of pictures: with fewer than four best-sellers only the first one is drawn.
    bestSellers.length < MAX_PICTURES ? 1 : MAX_PICTURES,
  );
  return { card_pic: pic_url, mch: { id: mch_id, name, cover_url: face.cover_url } };
}

answerShop(selfPoster, async ({ user, root }) => {
  const { card_pic, mch } = await posterOf(user, root);
  return { config: { card_pic }, mch };
});

/**
 * Called before the phone saves the poster's picture. Nothing is stored: the server only checks that the picture is
 * still up to date.
 */
answerShop(saveSelfPoster, v.object({ pic_url: text(500) }), async ({ asked: { pic_url }, user, root }) => {
  if (pic_url !== (await posterOf(user, root)).card_pic) throw new Refusal('海报已更新，请重新打开');
  return { pic_url };
});
