/** A text in so many lines at most; one that is longer ends in "…". */
export function inLines(text: string, fits: (line: string) => boolean, most = 2) {
  const words = text.match(/[\w.'-]+|./gsu) ?? [];
  const letters = words.flatMap((word) => (fits(word) ? word : [...word]));
  const lines = Array.from({ length: most }, () => {
    let line = '';
    // No line begins with a comma: it hangs over the end of the one before.
    while (letters.length && (fits(line + letters[0]) || /[，。、！？；：]/.test(letters[0]!)))
      line += letters.shift();
    return line;
  });
  if (!letters.length) return lines;
  const last = [...lines.pop()!];
  while (last.length && !fits(`${last.join('')}…`)) last.pop();
  return [...lines, `${last.join('')}…`];
}
