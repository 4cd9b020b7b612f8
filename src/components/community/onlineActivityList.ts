import { useList } from '@/core/data';
import { ask } from '@/core/request';
import { onlineActivities } from '@/resources/community/activity';

/** The online activities, in pages of `size`. The list ends with the page that reaches `most` activities. */
export const useOnlineActivities = ({ size = 10, most = Infinity } = {}) =>
  useList(
    async (page, size) => {
      const { list, total } = await ask(onlineActivities, { page, size });
      return { list, lastPage: Math.ceil(Math.min(total, most) / size) };
    },
    { size },
  );
