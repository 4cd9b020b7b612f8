import { useList } from '@/core/data';
import { ask } from '@/core/request';
import { onlineActivities } from '@/resources/community/activity';

/** The online activities, page by page, but at most `most` of them. */
export const useOnlineActivities = ({ size = 10, most = Infinity } = {}) =>
  useList(
    async (page, size) => {
      const { list, total } = await ask(onlineActivities, { page, size });
      return { list, lastPage: Math.ceil(Math.min(total, most) / size) };
    },
    { size },
  );
