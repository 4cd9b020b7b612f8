import { computed, onBeforeUnmount, ref, watch, type Ref } from 'vue';

const now = ref(0);
let readers = 0;
let timer: ReturnType<typeof setInterval> | undefined;

/**
 * The current time, updated each second. All components share one timer; it is right even after the phone has slept.
 */
export function useNow(): Readonly<Ref<number>> {
  const tick = () => (now.value = Date.now());
  if (!readers++) timer = setInterval(tick, 1000);
  tick();
  onBeforeUnmount(() => --readers || clearInterval(timer));
  return now;
}

/** Counts milliseconds down; `end` runs when they are over. */
export function useCountdown(end?: () => unknown) {
  const time = useNow();
  const until = ref(0);
  const left = computed(() => Math.max(0, until.value - time.value));
  watch(left, (now, before) => {
    if (now || !before || !until.value) return;
    until.value = 0;
    void end?.();
  });
  return {
    left,
    /** Starts the countdown; 0 stops it. */
    start: (milliseconds: number) => (until.value = milliseconds > 0 ? Date.now() + milliseconds : 0),
  };
}
