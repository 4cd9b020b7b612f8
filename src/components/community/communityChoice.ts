import { computed, onScopeDispose, reactive, ref, shallowRef, watch, watchEffect } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { useChoice } from '@/core/choice';
import { showLoading } from '@/core/dialogs';
import { usePage } from '@/core/ownPage';
import { keepDraft } from '@/core/drafts';
import type { Community } from '@/resources/community/community';
import { store } from '@/store';

const MAP = 'pages/map/index/index';
type Take = (chosen: Community) => unknown;

/**
 * The map with the communities around. It begins with the one that is chosen, which a form may know by its `placeText`
 * alone, or else with the person's own.
 */
export function useMap(take: Take) {
  const choose = useChoice(({ route }) => route === MAP, take);
  return (chosen?: Community | string) => choose(MAP, {}, { record: chosen });
}

/**
 * The same for whoever has to be located first; `asksLocation` where the phone may not say where it is. Once it may, the map
 * follows. The person's own community is known as soon as the phone is located.
 */
export function useMapHere(take: Take) {
  const { userLocal } = store;
  const page = usePage();
  const chooseOnMap = useMap(take);
  watch(
    () => userLocal.hasLocal && !userLocal.residentialList.length,
    (unknown) => unknown && userLocal.setViliage().catch(() => {}),
    { immediate: true },
  );
  const map = reactive({
    asksLocation: false,
    async choose(chosen?: Community | string) {
      /** A phone that finds nothing, as at home, keeps nobody from searching for a community. */
      const mayLook = () => userLocal.hasLocal || userLocal.isLost;
      const looks = userLocal.findLocal();
      if (!mayLook()) {
        const uncover = showLoading({ title: '定位中', mask: true });
        await looks.finally(uncover);
      }
      if (!mayLook() && page.shown) {
        map.asksLocation = true;
        await new Promise((answered) => watch(() => map.asksLocation, answered, { once: true }));
      }
      // Whoever has gone on meanwhile does something else.
      if (mayLook() && page.shown) await chooseOnMap(chosen);
    },
  });
  // Who leaves the page has answered, too.
  onScopeDispose(() => (map.asksLocation = false));
  return map;
}

/**
 * The community that a form names: the one in which the phone is, until the person chooses another on the map. Once
 * something else is `written` there, it stays: a phone that is located only then would change what its person has read.
 */
export function useCommunityChoice(written: () => unknown) {
  const { userLocal } = store;
  userLocal.setViliage().catch(() => {});
  const chosen = shallowRef<Community>();
  keepDraft({ community: chosen });
  const chooseOnMap = useMap((one) => (chosen.value = one));
  const community = computed(() => chosen.value ?? userLocal.viliage ?? undefined);
  const isWritten = ref(false);
  watch(written, () => (isWritten.value = true), { deep: true, once: true });
  watchEffect(() => {
    if (isWritten.value) chosen.value ??= community.value;
  });
  const choose = useAction(async () => {
    // Whoever is faster than the network.
    if (!userLocal.residentialList.length) await userLocal.setViliage();
    if (!userLocal.residentialList.length) refuse('暂无小区数据，请稍后重试');
    await chooseOnMap(chosen.value);
  });
  return { community, choose };
}
