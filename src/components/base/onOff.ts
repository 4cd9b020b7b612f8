import { ref, watch } from 'vue';
import { useAction } from '@/core/actions';

const DOUBLE_TAP_MS = 400;

/**
 * A switch such as the heart of a favourite. It changes at once, and is sent until the server has the state of the last
 * tap. `known` returns the server's state, `renewed` changes with each of its answers, and `send` sends a state.
 */
export function useToggle(known: () => boolean, renewed: () => unknown, send: (on: boolean) => unknown) {
  const on = ref(known());
  let isSending = false;
  const change = useAction(async (wanted: boolean) => {
    let sent = wanted;
    on.value = wanted;
    isSending = true;
    try {
      do {
        sent = on.value;
        await send(sent);
      } while (sent !== on.value);
    } catch (error) {
      on.value = !sent;
      throw error;
    } finally {
      isSending = false;
    }
  });
  let tappedAt = -Infinity;
  function tap() {
    const now = performance.now();
    // A double tap counts once.
    if (now < tappedAt + DOUBLE_TAP_MS) return;
    tappedAt = now;
    if (isSending) on.value = !on.value;
    else void change.run(!on.value);
  }
  // Ignores answers while a change is being sent: they may be older than the last tap.
  watch(renewed, () => isSending || (on.value = known()));
  return { on, tap };
}
