import { ref, watch } from 'vue';
import { useAction } from '@/core/actions';

const DOUBLE_TAP_MS = 400;

/**
 * A switch such as the heart of a favourite. It changes with each tap at once, while `send` sends the new state. If the
 * user taps again meanwhile, the latest state is sent after that.
 *
 * `savedState` returns the state that the server has answered, and `latestAnswer` something that changes with each
 * answer.
 */
export function useToggle(
  savedState: () => boolean,
  latestAnswer: () => unknown,
  send: (on: boolean) => unknown,
) {
  const on = ref(savedState());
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
      // The server still has the state from before, which is the opposite of the one that was sent.
      on.value = !sent;
      throw error;
    } finally {
      isSending = false;
    }
  });
  let tappedAt = -Infinity;
  function tap() {
    const now = performance.now();
    // A double tap counts as one.
    if (now < tappedAt + DOUBLE_TAP_MS) return;
    tappedAt = now;
    if (isSending) on.value = !on.value;
    else void change.run(!on.value);
  }
  // Ignores answers while a change is being sent: they may be older than the last tap.
  watch(latestAnswer, () => isSending || (on.value = savedState()));
  return { on, tap };
}
