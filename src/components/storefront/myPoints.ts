import { useData } from '@/core/data';
import { ask } from '@/core/request';
import { pointsSummary } from '@/resources/recycling/points';
import { store } from '@/store';

/** The points that a person can spend here; without a login there are none to tell of. */
export const useMyPoints = () =>
  useData(async () => {
    const { hasLogin, userInfo } = store.user;
    if (!hasLogin) return;
    const asked = { page: 1, size: 10, id: userInfo.id!, getType: null, sort: 0 } as const;
    return (await ask(pointsSummary, asked, { quiet: true })).list[0]?.userPoint ?? 0;
  });
