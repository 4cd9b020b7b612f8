import { phoneDigits } from '@/resources/base/checks';

/** Leaves the number alone in a field, before anybody reads it: what is pasted has blanks. */
export function keepPhone({ target }: Event) {
  const input = target as HTMLInputElement;
  const digits = phoneDigits(input.value);
  if (digits !== input.value) input.value = digits;
}
