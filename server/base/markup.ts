/** Escapes a text for use between HTML tags. */
export const escapeHtml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** A text as HTML: each line that isn't empty becomes a paragraph. */
export const paragraphs = (text: string) =>
  text
    .split('\n')
    .filter((line) => line.trim())
    .map((line) => `<p>${escapeHtml(line)}</p>`)
    .join('');

/** A numbered list of rules, as HTML. The rules aren't escaped: never pass texts that users have typed. */
export const numbered = (...rules: string[]) =>
  `<ol>${rules.map((rule) => `<li>${rule}</li>`).join('')}</ol>`;
