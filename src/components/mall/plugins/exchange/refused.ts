import { ref } from 'vue';
import { useAction } from '@/core/actions';
import { isRefusal } from '@/core/request';

/** What somebody does with a code: why it comes to nothing is told in a dialog, and not in passing. */
export function useCode<A extends unknown[]>(job: (...input: A) => unknown) {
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
