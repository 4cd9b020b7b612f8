import { cleanAmount, MOBILE_DIGITS, cleanMobile, cleanPhone, toAsciiDigits } from './readings';

/** Handles keys and input in the same way for all fields, mostly before the fields' own listeners. */
export function handleTyping() {
  addEventListener('keydown', ignoreComposing, true);
  addEventListener('input', cleanInput, true);
  addEventListener('change', cleanInput, true);
  addEventListener('focusin', setEnterKey);
  addEventListener('keydown', moveOnEnter);
}

/** While an input method composes a word, Enter and Escape confirm or drop the word: nothing else may react to them. */
function ignoreComposing(event: KeyboardEvent) {
  // In Safari, the last of these keys is only known by its code.
  if (event.isComposing || event.keyCode === 229) event.stopImmediatePropagation();
}

const isMobile = ({ dataset }: HTMLInputElement) => dataset.takes === 'mobile';
const isCode = (field: HTMLInputElement) => field.getAttribute('autocomplete') === 'one-time-code';

/** The cleaned value of a field. `isDone`: the user has left the field. */
function cleanValue(field: HTMLInputElement, value: string, isDone: boolean) {
  if (isMobile(field)) return cleanMobile(value);
  if (isCode(field)) return toAsciiDigits(value).replace(/\D/g, '');
  if (field.inputMode === 'numeric') return toAsciiDigits(value);
  if (field.inputMode === 'decimal') return isDone ? cleanAmount(value) : toAsciiDigits(value);
  return field.type === 'tel' ? cleanPhone(value) : value;
}
function cleanInput(event: Event) {
  const field = event.target;
  if (!(field instanceof HTMLInputElement)) return;
  if ((event as InputEvent).isComposing) {
    // Safari empties the field for a moment before it inserts the composed word: nothing may react to that.
    if (!field.value) event.stopImmediatePropagation();
    return;
  }
  const isDone = event.type === 'change';
  let { value, selectionStart: cursor } = field;
  if (cursor && isMobile(field) && (event as InputEvent).inputType === 'insertText') {
    const before = value.slice(0, cursor - 1) + value.slice(cursor);
    // Ignores one digit too many: typed in the middle, it would push out the last digit.
    if (cleanMobile(before).length === MOBILE_DIGITS) [value, cursor] = [before, cursor - 1];
  }
  const text = cleanValue(field, value, isDone);
  if (text === field.value) return;
  field.value = text;
  // Pages read a field at its `input` events: tells them the cleaned value.
  if (isDone) return field.dispatchEvent(new Event('input', { bubbles: true }));
  if (cursor === null || field !== document.activeElement) return;
  // Keeps the cursor where the user is typing.
  const { length } = cleanValue(field, value.slice(0, cursor), false);
  field.setSelectionRange(length, length);
}

type Field = HTMLInputElement | HTMLTextAreaElement;
const fields = 'input:not([type=radio], [type=checkbox], [type=file]), textarea';
/** The next field of the same form, or of the page if there is no form. */
function nextField(field: Field) {
  const form = field.closest('form, [role=dialog], section[data-route]') ?? document;
  const formFields = [...form.querySelectorAll<Field>(fields)].filter(
    (other) => other === field || (!other.disabled && !other.readOnly && other.getClientRects().length),
  );
  return formFields[formFields.indexOf(field) + 1];
}

/** The attribute with the label of the Enter key on a phone's keyboard. Not every browser has it as a property. */
const ENTER_KEY_HINT = 'enterkeyhint';
function setEnterKey({ target }: Event) {
  if (target instanceof HTMLInputElement && target.matches(`:is(${fields}):not([${ENTER_KEY_HINT}])`))
    target.setAttribute(ENTER_KEY_HINT, nextField(target) ? 'next' : 'done');
}

/**
 * Enter moves to the next field, and closes the keyboard after the last. It submits only if the key's label says so.
 */
function moveOnEnter(event: KeyboardEvent) {
  const field = event.target;
  // The field may have handled the key itself.
  if (event.key !== 'Enter' || event.defaultPrevented || field !== document.activeElement) return;
  if (!(field instanceof HTMLInputElement)) return;
  const keyLabel = field.getAttribute(ENTER_KEY_HINT) ?? '';
  if (['search', 'send', 'go'].includes(keyLabel)) return;
  event.preventDefault();
  if (!field.matches(fields)) return;
  const next = keyLabel === 'next' && nextField(field);
  if (next) next.focus();
  else field.blur();
}
