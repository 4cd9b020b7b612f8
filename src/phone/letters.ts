/** The font size of an iPhone if the user hasn't chosen another, in px. */
const DEFAULT_SIZE = 17;
/** The limit up to which Android phones enlarge texts. */
const MAX_SCALE = 2;

/**
 * Applies the font size of an iPhone's settings to the page, measured by a hidden sample. Android does so by itself.
 */
export function followFontSize() {
  const sample = document.createElement('i');
  sample.style.cssText =
    'position: fixed; width: 1em; font: -apple-system-body; -webkit-text-size-adjust: none';
  document.body.append(sample);
  new ResizeObserver(() => {
    const scale = Math.min(sample.clientWidth / DEFAULT_SIZE, MAX_SCALE);
    document.documentElement.style.setProperty('--letters', `${Math.round(scale * 100)}%`);
  }).observe(sample);
}
