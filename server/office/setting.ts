import * as v from 'valibot';
import { answerOffice } from './login';
import { shopOf } from '../mall/goods/shops';
import { storeProfileOf } from '../mall/pages/storePage';
import { Refusal } from '../base/answer';
import { run } from '../base/database';
import { list, text } from '../base/shapes';
import { uploadedPicturePath } from '../base/upload';
import { dateText } from '@/resources/base/format';
import type { Opening } from '@/resources/mall/pages/shop';
import {
  changeOpenTime,
  changeSetting,
  hoursFault,
  MAX_LENGTHS,
  openTime,
  settingFaults,
  shopSetting,
  type ShopSetting,
} from '@/resources/office/setting';

const setOpening = (mch: number, opening: Opening) =>
  run('UPDATE mall_shops SET opening = ? WHERE id = ?', JSON.stringify(opening), mch);
/** The opening hours of a day, each as its start and end: `{ value: ['08:00:00', '12:00:00'] }`. */
const rangesOf = (mch: number) => shopOf(mch).opening.hours.map((value) => ({ value }));

/** The settings of a shop as its office edits them. */
function settingOf(mch: number): ShopSetting {
  const { name, cover_url, description, wechat, mobile: service_mobile } = storeProfileOf(shopOf(mch));
  const { closed_until } = shopOf(mch).opening;
  return {
    name,
    cover_url,
    description,
    wechat,
    service_mobile,
    // The day on which the shop reopens; a past one doesn't matter any more.
    closed_until: closed_until > dateText(new Date()) ? closed_until : '',
  };
}

/** Stores the settings that were sent; all others stay as they are. */
function changeShop(mch: number, asked: Partial<ShopSetting>) {
  const before = settingOf(mch);
  // The mall's own shop (0) can only change these two settings.
  const { service_mobile = before.service_mobile, closed_until = before.closed_until } = asked;
  const changed = { ...before, ...(mch ? asked : {}), service_mobile, closed_until };
  const fault = Object.values(settingFaults(changed, before)).find(Boolean);
  if (fault) throw new Refusal(fault);
  const { name, cover_url, description, wechat } = changed;
  // A new cover has to be a picture that was uploaded to this server.
  const isNewCover = cover_url && cover_url !== before.cover_url;
  const cover = isNewCover ? uploadedPicturePath(cover_url) : cover_url;
  if (cover === undefined) throw new Refusal('请重新上传店铺头像');
  // `face`: how the shop describes itself to shoppers.
  const face = { ...shopOf(mch).face, cover_url: cover, description, wechat, service_mobile };
  run('UPDATE mall_shops SET name = ?, face = ? WHERE id = ?', name, JSON.stringify(face), mch);
  setOpening(mch, { ...shopOf(mch).opening, closed_until });
}

answerOffice(shopSetting, ({ user: { mch } }) => ({ config: settingOf(mch), list: rangesOf(mch) }));
const setting = v.object({
  cover_url: v.optional(text()),
  closed_until: v.optional(text(10)),
  name: v.optional(text(MAX_LENGTHS.name)),
  description: v.optional(text(MAX_LENGTHS.description)),
  wechat: v.optional(text(MAX_LENGTHS.wechat)),
  service_mobile: v.optional(text(MAX_LENGTHS.service_mobile)),
});
answerOffice(changeSetting, setting, ({ asked, user: { mch } }) => changeShop(mch, asked));

answerOffice(openTime, ({ user: { mch } }) => ({ list: rangesOf(mch) }));
const hours = v.object({ list: list(v.object({ value: v.tuple([text(8), text(8)]) })) });
answerOffice(changeOpenTime, hours, ({ asked: { list }, user: { mch } }) => {
  const fault = hoursFault(list);
  if (fault) throw new Refusal(fault);
  setOpening(mch, { ...shopOf(mch).opening, hours: list.map(({ value }) => value).sort() });
});
