import { computed, onScopeDispose, reactive, ref, shallowRef, watch, watchEffect } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { useChoice } from '@/core/choice';
import { showLoading } from '@/core/dialogs';
import { usePage } from '@/core/ownPage';
import { keepDraft } from '@/core/drafts';
import type { Community } from '@/resources/community/community';
import { store } from '@/store';

const MAP = 'pages/map/index/index';
type TakeCommunity = (chosen: Community) => unknown;

/**
 * Lets the user choose a community on the map, and passes it to `take`. At first the map shows the community `chosen`,
 * as a record or only by its `placeText`, or else the user's own.
 */
export function useCommunityMap(take: TakeCommunity) {
  const choose = useChoice(({ route }) => route === MAP, take);
  return (chosen?: Community | string) => choose(MAP, {}, { record: chosen });
}

/**
 * Like `useMap`, but locates the phone first. If the app isn't allowed to, `asksLocation` turns true and the page shows
 * a prompt; once the user has allowed it, the map opens. The user's own community is known as soon as the phone is
 * located.
 */
export function useLocatedMap(take: TakeCommunity) {
  const { userLocal } = store;
  const page = usePage();
  const chooseOnMap = useCommunityMap(take);
  watch(
    () => userLocal.hasLocal && !userLocal.residentialList.length,
    (unknown) => unknown && userLocal.setViliage().catch(() => {}),
    { immediate: true },
  );
  const map = reactive({
    asksLocation: false,
    async choose(chosen?: Community | string) {
      /** Also true if the phone finds no position, as indoors: the user can still search for a community. */
      const mayOpenMap = () => userLocal.hasLocal || userLocal.isLost;
      const locating = userLocal.findLocal();
      if (!mayOpenMap()) {
        const uncover = showLoading({ title: '定位中', mask: true });
        await locating.finally(uncover);
      }
      if (!mayOpenMap() && page.shown) {
        map.asksLocation = true;
        await new Promise((answered) => watch(() => map.asksLocation, answered, { once: true }));
      }
      // The user may have left the page meanwhile.
      if (mayOpenMap() && page.shown) await chooseOnMap(chosen);
    },
  });
  // Leaving the page closes the prompt, too.
  onScopeDispose(() => (map.asksLocation = false));
  return map;
}

/**
 * The community of a form: the one where the phone is, until the user chooses another on the map. Once the user has
 * entered anything in the form (`input` changes), the community stays as it is, even if the phone is located only then.
 */
export function useCommunityChoice(input: () => unknown) {
  const { userLocal } = store;
  userLocal.setViliage().catch(() => {});
  const chosen = shallowRef<Community>();
  keepDraft({ community: chosen });
  const chooseOnMap = useCommunityMap((one) => (chosen.value = one));
  const community = computed(() => chosen.value ?? userLocal.viliage ?? undefined);
  const hasInput = ref(false);
  watch(input, () => (hasInput.value = true), { deep: true, once: true });
  watchEffect(() => {
    if (hasInput.value) chosen.value ??= community.value;
  });
  const choose = useAction(async () => {
    // The communities may still be loading.
    if (!userLocal.residentialList.length) await userLocal.setViliage();
    if (!userLocal.residentialList.length) refuse('暂无小区数据，请稍后重试');
    await chooseOnMap(chosen.value);
  });
  return { community, choose };
}
