import { computed, reactive, shallowRef } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { showLoading } from '@/core/dialogs';
import { askPage } from '@/core/pages';
import type { Community } from '@/resources/community/community';
import { store } from '@/store';

/** The map with the communities around. It begins with the one that is chosen, or else with the person's own. */
export const chooseOnMap = (chosen?: Community) =>
  askPage<Community>('pages/map/index/index', {}, { record: chosen });

/** The same for whoever has to be located first; `asksLocation` where the phone can't say where it is. */
export function useMapHere() {
  const { userLocal } = store;
  const map = reactive({
    asksLocation: false,
    async choose(chosen?: Community) {
      if (!userLocal.hasLocal) {
        const uncover = showLoading({ title: '定位中', mask: true });
        await userLocal.findLocal().finally(uncover);
      }
      if (userLocal.hasLocal) return chooseOnMap(chosen);
      map.asksLocation = true;
    },
  });
  return map;
}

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
    chosen.value = (await chooseOnMap(chosen.value)) ?? chosen.value;
  });
  return { community, choose };
}
