import { forms, keep, unanswered } from './once';
import { ask } from './request';
import type { Call } from '@/resources/base/call';
import { sentBefore } from '@/resources/base/sent';

/**
 * Whether the form that this call has sent last was taken after all, though its answer got lost. Then it is settled, and
 * whoever asks tells the person what came of it.
 */
export async function wasTaken({ path }: Call<never, unknown>) {
  const key = unanswered()[path];
  if (!key || forms.get(path)?.state === 'on its way' || !(await ask(sentBefore, { key }))) return false;
  forms.delete(path);
  keep(path);
  return true;
}
