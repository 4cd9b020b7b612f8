import type { Shared } from '@/core/ownPage';
import type { CommunityActivity } from '@/resources/mall/community/activity';

/** What leads neighbours into a captain's group; 0 is that of whoever shares it. */
export const activityShared = (
  { id, title }: Pick<CommunityActivity, 'id' | 'title'>,
  middleman_id = 0,
): Shared => ({
  title,
  path: '/plugins/community/activity/activity',
  params: { id, middleman_id },
  ...(!middleman_id && { sharerAs: 'middleman_id' }),
});
