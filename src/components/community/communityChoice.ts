import { computed, shallowRef } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { askPage } from '@/core/pages';
import type { Community } from '@/resources/community/community';
import { store } from '@/store';

/** The community that a form names: the one in which the phone is, until the person chooses another on the map. */
export function useCommunityChoice() {
  const { userLocal } = store;
  userLocal.setViliage().catch(() => {});
  const chosen = shallowRef<Community>();
  const community = computed(() => chosen.value ?? userLocal.viliage ?? undefined);
  const choose = useAction(async () => {
    // Whoever is faster than the network.
    if (!userLocal.residentialList.length) await userLocal.setViliage();
    if (!userLocal.residentialList.length) refuse('暂无小区数据，请稍后重试');
    chosen.value = (await askPage<Community>('pages/map/index/index')) ?? chosen.value;
  });
  return { community, choose };
}
