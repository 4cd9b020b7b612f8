const canGrow = CSS.supports('field-sizing', 'content');

/** Has a long text show whole while it is typed, where the browser doesn't know `field-sizing`. */
function grow(field: HTMLElement) {
  if (canGrow) return;
  field.style.height = 'auto';
  // Nothing has a height in what is still closed.
  if (field.scrollHeight) field.style.height = `${field.scrollHeight}px`;
}

export const vGrow = { mounted: grow, updated: grow };
