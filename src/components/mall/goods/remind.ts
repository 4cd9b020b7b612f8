import { computed, reactive, watch } from 'vue';
import { useCountdown } from '@/components/base/countdown';
import { useAction } from '@/core/actions';
import { listen } from '@/core/events';
import { goodsRemind } from '@/links/share';
import { isOn } from '@/resources/mall/pages/config';
import type { GoodsToPick } from '@/resources/mall/goods/goods';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

/** Ids of the goods for which the user has set a reminder since their records were loaded. */
const reminded = reactive(new Set<number>());
listen('loggedOut', () => reminded.clear());

/**
 * For goods that may not be on sale yet: the time until their sale starts, and the reminder button that replaces the
 * buy button until then.
 */
export function useSellStart(
  goods: () => Pick<GoodsToPick, 'id' | 'sell_time' | 'is_remind' | 'template_message_list'> | undefined,
) {
  const { left, start } = useCountdown();
  // `sell_time` is the number of seconds until the sale starts.
  watch(goods, (loadedGoods) => start((loadedGoods?.sell_time ?? 0) * 1000), { immediate: true });

  const reminder = useAction(async () => {
    const { id, template_message_list = [] } = goods()!;
    // Visitors are asked to log in.
    await getInfo();
    // Asks the user to allow the message, and has the mall send it before the sale.
    await goodsRemind(template_message_list, id);
    reminded.add(id);
  });

  const isSet = computed(() => goods()?.is_remind === 1 || reminded.has(goods()?.id ?? 0));
  return reactive({
    /** Seconds until the sale starts; 0 once it has. */
    left: computed(() => Math.ceil(left.value / 1000)),
    /** Whether the mall offers reminders. If not, there is no button at all in this place until the sale starts. */
    canRemind: computed(() => isOn(store.mallConfig.mall.setting.is_remind_sell_time)),
    isSet,
    text: computed(() => (isSet.value ? '已设置提醒' : '开售提醒')),
    remind: reminder.run,
  });
}
