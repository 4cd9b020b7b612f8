/** No line begins with a comma: it hangs over the end of the one before. */
const withoutMark = (words: string) => words.replace(/[，。、！？；：]+$/, '');

/** A text in so many lines at most; one that is longer ends in "…". */
export function inLines(text: string, fits: (line: string) => boolean, most = 2) {
  const words = text.match(/([\w.'-]+|.)[，。、！？；：]*/gsu) ?? [];
  const letters = words.flatMap((word) => (fits(withoutMark(word)) ? word : [...word]));
  /** The last letter would stand in a line alone: the one before goes there, too. */
  const goesDown = (line: string) => {
    const two = withoutMark(letters.join(''));
    return letters.length === 2 && withoutMark(letters[1]!).length === 1 && !fits(line + two) && fits(two);
  };
  const lines = Array.from({ length: most }, (_, at) => {
    let line = '';
    while (letters.length && fits(line + withoutMark(letters[0]!))) {
      if (at < most - 1 && goesDown(line)) break;
      line += letters.shift();
    }
    return line;
  });
  if (!letters.length) return lines;
  const last = [...lines.pop()!];
  while (last.length && !fits(`${last.join('')}…`)) last.pop();
  return [...lines, `${last.join('')}…`];
}
