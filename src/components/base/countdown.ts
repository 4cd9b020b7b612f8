import { computed, onBeforeUnmount, ref, watch, type Ref } from 'vue';

const now = ref(0);
/** The number of mounted components that use `now`. */
let subscribers = 0;
let timer: ReturnType<typeof setInterval> | undefined;

/**
 * The current time in ms, updated each second. All components share one timer. The time comes from the phone's clock,
 * so it is right even after the phone has slept.
 */
export function useNow(): Readonly<Ref<number>> {
  const tick = () => (now.value = Date.now());
  if (!subscribers) timer = setInterval(tick, 1000);
  subscribers++;
  tick();
  onBeforeUnmount(() => {
    subscribers--;
    if (!subscribers) clearInterval(timer);
  });
  return now;
}

/** Counts the milliseconds in `left` down to 0, each second, and then calls `end`. */
export function useCountdown(end?: () => unknown) {
  const time = useNow();
  /** When the countdown ends; 0 while none is running. */
  const until = ref(0);
  const left = computed(() => Math.max(0, until.value - time.value));
  watch(left, (remaining, before) => {
    // `until` is 0 if the countdown was stopped, which also sets `left` to 0.
    if (remaining || !before || !until.value) return;
    until.value = 0;
    void end?.();
  });
  return {
    left,
    /** Starts the countdown; 0 stops it. */
    start: (milliseconds: number) => (until.value = milliseconds > 0 ? Date.now() + milliseconds : 0),
  };
}
