import { amountTyped, MOBILE_DIGITS, mobileTyped, phoneTyped, plainDigits } from './readings';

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

const isMobile = ({ dataset }: HTMLInputElement) => dataset.takes === 'mobile';
const isCode = (field: HTMLInputElement) => field.getAttribute('autocomplete') === 'one-time-code';

/** What is pasted is written as others do. A real keyboard has letters, too: no code has any. */
function readingOf(field: HTMLInputElement, value: string, isDone: boolean) {
  if (isMobile(field)) return mobileTyped(value);
  if (isCode(field)) return plainDigits(value).replace(/\D/g, '');
  if (field.inputMode === 'numeric') return plainDigits(value);
  if (field.inputMode === 'decimal') return isDone ? amountTyped(value) : plainDigits(value);
  return field.type === 'tel' ? phoneTyped(value) : value;
}
function read(event: Event) {
  const field = event.target;
  if (!(field instanceof HTMLInputElement)) return;
  if ((event as InputEvent).isComposing) {
    // Safari takes the letters away before the chosen word comes: nobody has emptied the field.
    if (!field.value) event.stopImmediatePropagation();
    return;
  }
  const isDone = event.type === 'change';
  let { value, selectionStart: at } = field;
  if (at && isMobile(field) && (event as InputEvent).inputType === 'insertText') {
    const before = value.slice(0, at - 1) + value.slice(at);
    // One digit too many isn't taken: in the middle it would push out the last.
    if (mobileTyped(before).length === MOBILE_DIGITS) [value, at] = [before, at - 1];
  }
  const text = readingOf(field, value, isDone);
  if (text === field.value) return;
  field.value = text;
  if (isDone) return field.dispatchEvent(new Event('input', { bubbles: true }));
  if (at === null || field !== document.activeElement) return;
  // Who mends something in the middle goes on there.
  const { length } = readingOf(field, value.slice(0, at), false);
  field.setSelectionRange(length, length);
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
