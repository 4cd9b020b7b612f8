/** Removes punctuation at the end of a line: it may hang over the edge, and never begins the next line. */
const trimPunctuation = (words: string) => words.replace(/[，。、！？；：]+$/, '');

/** Breaks a text into `most` lines. If it is longer, the last line ends in "…". */
export function wrapText(text: string, fits: (line: string) => boolean, most = 2) {
  // A word is a run of Latin letters and digits, or a single Chinese character, with the punctuation after it.
  const words = text.match(/([\w.'-]+|.)[，。、！？；：]*/gsu) ?? [];
  // A word that is too long for a line is broken anywhere.
  const pieces = words.flatMap((word) => (fits(trimPunctuation(word)) ? word : [...word]));
  /**
   * Whether the text's last character would stand alone on the next line: then the character before it moves there,
   * too.
   */
  const leavesOneCharacter = (line: string) => {
    const lastTwo = trimPunctuation(pieces.join(''));
    return (
      pieces.length === 2 &&
      trimPunctuation(pieces[1]!).length === 1 &&
      !fits(line + lastTwo) &&
      fits(lastTwo)
    );
  };
  const lines = Array.from({ length: most }, (_, at) => {
    let line = '';
    while (pieces.length && fits(line + trimPunctuation(pieces[0]!))) {
      if (at < most - 1 && leavesOneCharacter(line)) break;
      line += pieces.shift();
    }
    return line;
  });
  if (!pieces.length) return lines;
  const last = [...lines.pop()!];
  while (last.length && !fits(`${last.join('')}…`)) last.pop();
  return [...lines, `${last.join('')}…`];
}
