/** How high an iPhone's texts are where nobody has chosen a size, in px. */
const USUAL = 17;
/** As far as Android phones enlarge a page's letters. */
const LARGEST = 2;

/** Android enlarges the letters of pages by itself. On an iPhone a sample tells their size, whenever that changes. */
export function heedLetters() {
  const sample = document.createElement('i');
  sample.style.cssText =
    'position: fixed; width: 1em; font: -apple-system-body; -webkit-text-size-adjust: none';
  document.body.append(sample);
  new ResizeObserver(() => {
    const larger = Math.min(sample.clientWidth / USUAL, LARGEST);
    document.documentElement.style.setProperty('--letters', `${Math.round(larger * 100)}%`);
  }).observe(sample);
}
