import { onScopeDispose } from 'vue';
import { getInfo } from './mallUser';
import { needsLogin } from '@/core/request';

/**
 * Does what the mall may refuse to a visitor. Who has to log in first needs no second tap then, unless the page is gone:
 * later it may be somebody else who logs in. Then it answers nothing.
 */
export function useWithLogin() {
  let open = true;
  onScopeDispose(() => (open = false));
  return async <T>(job: () => Promise<T>) => {
    try {
      return await job();
    } catch (error) {
      if (!needsLogin(error)) throw error;
      await getInfo({ refresh: true });
      return open ? job() : undefined;
    }
  };
}
