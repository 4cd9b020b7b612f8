import { useData } from '@/core/data';
import { ask } from '@/core/request';
import { pointsSummary } from '@/resources/recycling/points';
import { store } from '@/store';

/** The points that the user can spend in the storefront; undefined for visitors. */
export const useMyPoints = () =>
  useData(async () => {
    const { hasLogin, userInfo } = store.user;
    if (!hasLogin) return;
    // The server needs all of these values; only `id` makes a difference.
    const filter = { page: 1, size: 10, id: userInfo.id!, getType: null, sort: 0 } as const;
    // The list has one entry, for this user.
    return (await ask(pointsSummary, filter, { quiet: true })).list[0]?.userPoint ?? 0;
  });
