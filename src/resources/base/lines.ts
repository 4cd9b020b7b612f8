/** Removes punctuation at the end of a line: it may hang over the edge, and never begins the next line. */
const trimPunctuation = (words: string) => words.replace(/[，。、！？；：]+$/, '');

/**
 * Breaks a text into `maxLines` lines. A short text leaves the last lines empty; of a text that is too long the last
 * line ends in "…". `fits` tells whether a line is short enough.
 */
export function wrapText(text: string, fits: (line: string) => boolean, maxLines = 2) {
  // A word is a run of Latin letters and digits, or a single Chinese character, with the punctuation after it.
  const words = text.match(/([\w.'-]+|.)[，。、！？；：]*/gsu) ?? [];
  // The words that aren't in a line yet. A word that is too long for a line is broken anywhere.
  const pieces = words.flatMap((word) => (fits(trimPunctuation(word)) ? word : [...word]));
  /**
   * Whether the text's last character would stand alone on the next line, as only the last but one still fits on this
   * one. Then both move to the next line.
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
  const lines = Array.from({ length: maxLines }, (_, index) => {
    let line = '';
    while (pieces.length && fits(line + trimPunctuation(pieces[0]!))) {
      if (index < maxLines - 1 && leavesOneCharacter(line)) break;
      line += pieces.shift();
    }
    return line;
  });
  if (!pieces.length) return lines;
  const lastLine = [...lines.pop()!];
  while (lastLine.length && !fits(`${lastLine.join('')}…`)) lastLine.pop();
  return [...lines, `${lastLine.join('')}…`];
}
