import { ref, watch } from 'vue';
import { useAction } from '@/core/actions';

/**
 * What is on or off, like a heart: it turns at once, and the server is told until it knows what the last tap meant.
 * `known` says how it stands for the server, `renewed` changes with each answer.
 */
export function useOnOff(known: () => boolean, renewed: () => unknown, tell: (on: boolean) => unknown) {
  const on = ref(known());
  let telling = false;
  const turn = useAction(async (wanted: boolean) => {
    let told = wanted;
    on.value = wanted;
    telling = true;
    try {
      do {
        told = on.value;
        await tell(told);
      } while (told !== on.value);
    } catch (error) {
      on.value = !told;
      throw error;
    } finally {
      telling = false;
    }
  });
  let tappedAt = -Infinity;
  function tap() {
    const now = performance.now();
    // Whoever taps twice means it once.
    if (now < tappedAt + 400) return;
    tappedAt = now;
    if (telling) on.value = !on.value;
    else void turn.run(!on.value);
  }
  // An answer from before the last tap says nothing of it.
  watch(renewed, () => telling || (on.value = known()));
  return { on, tap };
}
