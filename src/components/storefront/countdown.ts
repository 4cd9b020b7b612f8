import { onBeforeUnmount, ref } from 'vue';
import { clockOf } from '@/resources/storefront/seckill';

const DAY = 24 * 3600_000;

/**
 * Counts down to a moment by the clock, so that a phone that slept shows the right time. `end` runs once it has
 * come.
 */
export function useCountdown(end: () => unknown) {
  const days = ref(0);
  const [hours, minutes, seconds] = [ref('00'), ref('00'), ref('00')];
  let until = 0;
  let ticking: ReturnType<typeof setInterval> | undefined;
  const stop = () => clearInterval(ticking);
  function tick() {
    const left = until - Date.now();
    days.value = Math.max(0, Math.floor(left / DAY));
    if (left > 0)
      return void ([hours.value, minutes.value, seconds.value] = clockOf(left) as [string, string, string]);
    stop();
    void end();
  }
  /** Begins with so many milliseconds to go. */
  function start(left: number) {
    stop();
    until = Date.now() + left;
    if (left <= 0) return;
    tick();
    ticking = setInterval(tick, 1000);
  }
  onBeforeUnmount(stop);
  return { days, hours, minutes, seconds, start, stop };
}
