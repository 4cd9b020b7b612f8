/** Browsers with this CSS property make a text field as high as its text by themselves. */
const growsByItself = CSS.supports('field-sizing', 'content');

/** Makes a text field as high as its text in all other browsers. */
function grow(field: HTMLElement) {
  if (growsByItself) return;
  field.style.height = 'auto';
  // In a closed popup `scrollHeight` is 0: the height stays "auto".
  if (field.scrollHeight) field.style.height = `${field.scrollHeight}px`;
}

/** A directive for a <textarea>, which grows with its text. */
export const vGrow = { mounted: grow, updated: grow };
