import * as v from 'valibot';
import { findActivity, shownActivity } from './activities';
import { captainOf, ownCaptain, shownCaptain } from './groupCaptains';
import { goodsInGroup } from './dashboard';
import { communityPictures } from '../pages/config';
import { posterOf } from '../posters/keep';
import { sharerCode, posterColours, sharerOf } from '../posters/poster';
import { answer, Refusal } from '../../base/answer';
import { id, oneOf, whole } from '../../base/shapes';
import { centsText } from '@/resources/base/format';
import {
  activityDrawing,
  activityPoster,
  drawnActivityPoster,
  type ActivityPoster,
} from '@/resources/mall/community/poster';

/**
 * The content of the poster by which a captain invites neighbours to an activity. `middleman_id` is the captain's
 * account, or 0 if the user is the captain. `root` is the address of this server, for the QR code.
 */
function posterFor({ activity_id, middleman_id }: Group, root: string, userId: number): ActivityPoster {
  const activity = findActivity(activity_id);
  const captain = middleman_id ? captainOf(middleman_id) : ownCaptain({ id: userId });
  if (!captain) throw new Refusal('该团长不存在', 404);
  const { account } = captain;
  return {
    config: {
      color: posterColours,
      activity_poster_style: ['1', '2', '3', '4'],
      image_bg: '/images/mall/community/ground.png',
    },
    info: {
      avatar: sharerOf(captain).avatar,
      qrcode_url: sharerCode({ id: userId }, root, {
        path: 'plugins/community/activity/activity',
        data: { id: activity_id, middleman_id: account },
      }),
    },
    middleman: shownCaptain(captain),
    activity: {
      ...shownActivity(activity, account),
      goods_list: goodsInGroup(activity_id, account)
        // Without those that the captain has switched off.
        .filter((goods) => goods.switch)
        .map(({ id, name, cover_pic, minPrice }) => ({
          id,
          name,
          cover_pic,
          min_price: centsText(minPrice),
        })),
    },
  };
}

/** The parameters that name a captain's group in an activity. */
const groupFields = { activity_id: id(), middleman_id: id() };
type Group = Record<keyof typeof groupFields, number>;

answer(activityPoster, v.object(groupFields), ({ asked, user, root }) => posterFor(asked, root, user.id));

answer(
  drawnActivityPoster,
  v.object({
    ...groupFields,
    color: oneOf(posterColours, '请选择海报颜色'),
    style: whole('请选择海报样式', 1, 4),
    // The background: 1 the colour, 3 the mall's picture. There is no 2.
    type: v.pipe(whole('请选择背景类型'), v.picklist([1, 3], '请选择背景类型')),
  }),
  ({ asked: { color, style, type, ...group }, user, root }) => {
    // Each style has a picture as its frame.
    const frame = communityPictures[`style${style}`]!;
    // Answers the address of the finished picture.
    return posterOf(root, activityDrawing(posterFor(group, root, user.id), { color, style, type }, frame));
  },
);
