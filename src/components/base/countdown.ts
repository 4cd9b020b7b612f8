import { computed, onBeforeUnmount, ref, watch, type Ref } from 'vue';

const now = ref(0);
let readers = 0;
let ticking: ReturnType<typeof setInterval> | undefined;

/** The time, anew each second. One clock ticks for all who read it, and goes right after the phone has slept. */
export function useNow(): Readonly<Ref<number>> {
  const tick = () => (now.value = Date.now());
  if (!readers++) ticking = setInterval(tick, 1000);
  tick();
  onBeforeUnmount(() => --readers || clearInterval(ticking));
  return now;
}

/** The milliseconds that are left until something; `end` runs once they are over. */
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
    /** Begins with so many milliseconds to go; 0 stops it. */
    start: (milliseconds: number) => (until.value = milliseconds > 0 ? Date.now() + milliseconds : 0),
  };
}
