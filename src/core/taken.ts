import { forms, keep, unanswered } from './once';
import { hasArrived } from './request';
import type { Call } from '@/resources/base/call';

/**
 * Whether the form that this call has sent last was taken after all, though its answer got lost. Then it is settled, and
 * whoever asks tells the person what came of it. Where the server can't say, that is undefined.
 */
export async function wasTaken({ path }: Call<never, unknown>) {
  const key = unanswered()[path];
  if (!key || forms.get(path)?.state === 'on its way') return false;
  const arrived = await hasArrived(key);
  if (!arrived) return arrived;
  forms.delete(path);
  keep(path);
  return true;
}
