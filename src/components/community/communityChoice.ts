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
 * Lets the user choose a community on the map, and passes it to `take`. Returns a function that opens the map. The map
 * first selects the community `chosen`: a record, or its text (`placeText`). Without `chosen` it selects the user's own
 * community.
 */
export function useCommunityMap(take: TakeCommunity) {
  const choose = useChoice(({ route }) => route === MAP, take);
  return (chosen?: Community | string) => choose(MAP, {}, { record: chosen });
}

/**
 * Like `useCommunityMap`, but `choose` locates the phone before it opens the map. If the app isn't allowed to locate
 * the phone, `asksLocation` turns true, and the page shows a prompt. The map opens once the user has allowed it.
 */
export function useLocatedMap(take: TakeCommunity) {
  const { userLocal } = store;
  const page = usePage();
  const chooseOnMap = useCommunityMap(take);
  // Loads the communities nearby as soon as the phone is located: the nearest becomes the user's own, unless they have
  // chosen one before.
  watch(
    () => userLocal.hasLocal && !userLocal.residentialList.length,
    (isMissing) => isMissing && userLocal.setViliage().catch(() => {}),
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
        // The prompt sets this back to false when the user closes or answers it.
        await new Promise((resolve) => watch(() => map.asksLocation, resolve, { once: true }));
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
 * The community of a form: at first the user's own, until they choose another on the map. Once the user has entered
 * anything in the form (`input` changes), the community stays as it is, even if the phone is located only after that.
 */
export function useCommunityChoice(input: () => unknown) {
  const { userLocal } = store;
  // Loads the communities nearby: the nearest becomes the user's own, unless they have chosen one before.
  userLocal.setViliage().catch(() => {});
  const chosen = shallowRef<Community>();
  keepDraft({ community: chosen });
  const chooseOnMap = useCommunityMap((selected) => (chosen.value = selected));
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
