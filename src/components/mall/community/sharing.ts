import type { LinkToShare } from '@/core/ownPage';
import type { CommunityActivity } from '@/resources/mall/community/activity';

/**
 * The link to share a group buy (an "activity"). Neighbours who open it buy in the group of the captain with the user
 * id `middleman_id`. With 0 the captain is the user who shares the link.
 */
export const activityLink = (
  { id, title }: Pick<CommunityActivity, 'id' | 'title'>,
  middleman_id = 0,
): LinkToShare => ({
  title,
  path: '/plugins/community/activity/activity',
  params: { id, middleman_id },
  // Has the app fill in the id of the user who shares the link.
  ...(!middleman_id && { sharerAs: 'middleman_id' }),
});
