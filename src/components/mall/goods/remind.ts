import { computed, reactive, watch } from 'vue';
import { useCountdown } from '@/components/base/countdown';
import { useAction } from '@/core/actions';
import { listen } from '@/core/events';
import { goodsRemind } from '@/links/share';
import { isOn } from '@/resources/mall/pages/config';
import type { GoodsToPick } from '@/resources/mall/goods/goods';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

/** The goods of whose start this person has asked to be reminded since their records came. */
const reminded = reactive(new Set<number>());
listen('loggedOut', () => reminded.clear());

/** Some goods may not be on sale yet: how long that takes, and the button that stands in place of buying until then. */
export function useSellStart(
  goods: () => Pick<GoodsToPick, 'id' | 'sell_time' | 'is_remind' | 'template_message_list'> | undefined,
) {
  const { left, start } = useCountdown();
  watch(goods, (now) => start((now?.sell_time ?? 0) * 1000), { immediate: true });

  const reminder = useAction(async () => {
    const { id, template_message_list = [] } = goods()!;
    await getInfo();
    await goodsRemind(template_message_list, id);
    reminded.add(id);
  });

  const isSet = computed(() => goods()?.is_remind === 1 || reminded.has(goods()?.id ?? 0));
  return reactive({
    /** Seconds until they can be bought; 0 once they can. */
    left: computed(() => Math.ceil(left.value / 1000)),
    /** Whether the mall reminds people; without that nothing stands in place of buying. */
    canRemind: computed(() => isOn(store.mallConfig.mall.setting.is_remind_sell_time)),
    isSet,
    text: computed(() => (isSet.value ? '已设置提醒' : '开售提醒')),
    remind: reminder.run,
  });
}
