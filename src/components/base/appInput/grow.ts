const canGrow = CSS.supports('field-sizing', 'content');

/** Makes a text field as high as its text, in browsers without `field-sizing`. */
function grow(field: HTMLElement) {
  if (canGrow) return;
  field.style.height = 'auto';
  // In a closed popup the height is 0.
  if (field.scrollHeight) field.style.height = `${field.scrollHeight}px`;
}

export const vGrow = { mounted: grow, updated: grow };
