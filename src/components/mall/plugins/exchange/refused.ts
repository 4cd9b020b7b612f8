import { ref } from 'vue';
import { useAction } from '@/core/actions';
import { isRefusal } from '@/core/request';

/**
 * Like `useAction`, for a `job` that sends an exchange code. If the mall refuses the code, `refused` is the reason,
 * which the page shows in a dialog (`code-refused`).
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
