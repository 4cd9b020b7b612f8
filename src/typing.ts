import { amountTyped, mobileTyped, phoneTyped, plainDigits } from '@/resources/base/typed';

/** What keyboards do is the same in all fields, and is decided here before any of them hears of it. */
export function heedTyping() {
  addEventListener('keydown', keepWords, true);
  addEventListener('input', read, true);
  addEventListener('change', read, true);
  addEventListener('focusin', nameKey);
  addEventListener('keydown', leadOn);
}

/** Enter and Escape also choose or drop a word that is being written, and then mean nothing else. */
function keepWords(event: KeyboardEvent) {
  // Safari tells the last of these keys by its code alone.
  if (event.isComposing || event.keyCode === 229) event.stopImmediatePropagation();
}

/** Fields say what they take by their keyboard. Phone numbers and amounts are pasted as others write them. */
function readingOf({ type, inputMode, value }: HTMLInputElement, isDone: boolean) {
  if (type === 'tel') return inputMode === 'numeric' ? mobileTyped(value) : phoneTyped(value);
  if (inputMode === 'numeric') return plainDigits(value);
  if (inputMode === 'decimal') return isDone ? amountTyped(value) : plainDigits(value);
  return value;
}
function read(event: Event) {
  const field = event.target;
  if (!(field instanceof HTMLInputElement) || (event as InputEvent).isComposing) return;
  const isDone = event.type === 'change';
  const text = readingOf(field, isDone);
  if (text === field.value) return;
  field.value = text;
  if (isDone) field.dispatchEvent(new Event('input', { bubbles: true }));
}

type Field = HTMLInputElement | HTMLTextAreaElement;
const fields = 'input:not([type=radio], [type=checkbox], [type=file]), textarea';
/** The next one of the same form, or of the page where there is no form. */
function nextOf(field: Field) {
  const form = field.closest('form, [role=dialog], section[data-route]') ?? document;
  const all = [...form.querySelectorAll<Field>(fields)].filter(
    (one) => one === field || (!one.disabled && !one.readOnly && one.getClientRects().length),
  );
  return all[all.indexOf(field) + 1];
}

/** What a phone's keyboard says on the key. Not every browser has it as a property. */
const KEY = 'enterkeyhint';
function nameKey({ target }: Event) {
  if (target instanceof HTMLInputElement && target.matches(`:is(${fields}):not([${KEY}])`))
    target.setAttribute(KEY, nextOf(target) ? 'next' : 'done');
}

/** Enter leads through a form, and puts the keyboard away at its end. Only where the key says so it sends anything. */
function leadOn(event: KeyboardEvent) {
  const field = event.target;
  // The field may have its own use for the key.
  if (event.key !== 'Enter' || event.defaultPrevented || field !== document.activeElement) return;
  if (!(field instanceof HTMLInputElement)) return;
  const key = field.getAttribute(KEY) ?? '';
  if (['search', 'send', 'go'].includes(key)) return;
  event.preventDefault();
  if (!field.matches(fields)) return;
  const next = key === 'next' && nextOf(field);
  if (next) next.focus();
  else field.blur();
}
