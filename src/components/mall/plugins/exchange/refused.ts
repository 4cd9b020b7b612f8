import { ref } from 'vue';
import { useAction } from '@/core/actions';
import { isRefusal } from '@/core/request';

/**
 * An action with an exchange code. If the mall refuses it, `refused` has the reason, which pages show in a dialog
 * (`codeRefused`).
 */
export function useCodeAction<A extends unknown[]>(job: (...input: A) => unknown) {
  const refused = ref('');
  const action = useAction(async (...input: A) => {
    refused.value = '';
    try {
      await job(...input);
    } catch (error) {
      if (!isRefusal(error)) throw error;
      refused.value = error.message;
    }
  });
  return { refused, action };
}
