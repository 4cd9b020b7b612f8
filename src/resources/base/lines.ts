/** Removes punctuation at the end of a line: it may hang over the edge, and never begins the next line. */
const trimPunctuation = (words: string) => words.replace(/[，。、！？；：]+$/, '');

/** Breaks a text into `most` lines. If it is longer, the last line ends in "…". */
export function inLines(text: string, fits: (line: string) => boolean, most = 2) {
  const words = text.match(/([\w.'-]+|.)[，。、！？；：]*/gsu) ?? [];
  const letters = words.flatMap((word) => (fits(trimPunctuation(word)) ? word : [...word]));
  /** Whether the text's last letter would stand alone on the next line: then the letter before it moves there, too. */
  const leavesOneLetter = (line: string) => {
    const two = trimPunctuation(letters.join(''));
    return (
      letters.length === 2 && trimPunctuation(letters[1]!).length === 1 && !fits(line + two) && fits(two)
    );
  };
  const lines = Array.from({ length: most }, (_, at) => {
    let line = '';
    while (letters.length && fits(line + trimPunctuation(letters[0]!))) {
      if (at < most - 1 && leavesOneLetter(line)) break;
      line += letters.shift();
    }
    return line;
  });
  if (!letters.length) return lines;
  const last = [...lines.pop()!];
  while (last.length && !fits(`${last.join('')}…`)) last.pop();
  return [...lines, `${last.join('')}…`];
}
