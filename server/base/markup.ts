/** What people have typed, within markup: no character of it is anything but itself. */
export const plain = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** A text of several lines as markup, with its line breaks. */
export const paragraphs = (text: string) =>
  text
    .split('\n')
    .filter((line) => line.trim())
    .map((line) => `<p>${plain(line)}</p>`)
    .join('');

/** Rules, one a line. */
export const numbered = (...rules: string[]) =>
  `<ol>${rules.map((rule) => `<li>${rule}</li>`).join('')}</ol>`;
