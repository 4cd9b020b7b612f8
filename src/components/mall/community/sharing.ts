import type { Shared } from '@/core/ownPage';
import type { CommunityActivity } from '@/resources/mall/community/activity';

/**
 * The shared link to an activity: neighbours who open it buy in the group of the captain `middleman_id`. With 0 that is
 * the user who shares the link.
 */
export const activityLink = (
  { id, title }: Pick<CommunityActivity, 'id' | 'title'>,
  middleman_id = 0,
): Shared => ({
  title,
  path: '/plugins/community/activity/activity',
  params: { id, middleman_id },
  ...(!middleman_id && { sharerAs: 'middleman_id' }),
});
