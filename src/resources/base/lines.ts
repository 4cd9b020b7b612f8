/**
 * Removes the punctuation at the end, to measure a line without it: punctuation may hang over the edge, so that it
 * never begins the next line.
 */
const trimPunctuation = (line: string) => line.replace(/[，。、！？；：]+$/, '');

/**
 * Breaks a text into `maxLines` lines. A short text leaves the last lines empty; of a text that is too long the last
 * line ends in "…". `fits` tells whether a line is short enough.
 */
export function wrapText(text: string, fits: (line: string) => boolean, maxLines = 2) {
  // A word is a run of Latin letters and digits, or a single Chinese character, with the punctuation after it.
  const words = text.match(/([\w.'-]+|.)[，。、！？；：]*/gsu) ?? [];
  // The words that aren't in a line yet. A word that is too long for a line is split into its characters.
  const remainingWords = words.flatMap((word) => (fits(trimPunctuation(word)) ? word : [...word]));
  /**
   * Whether the text's last character would stand alone on the next line, because only the word before it still fits on
   * this line. Then that word moves to the next line, too.
   */
  const leavesOneCharacter = (line: string) => {
    const lastTwo = trimPunctuation(remainingWords.join(''));
    return (
      remainingWords.length === 2 &&
      trimPunctuation(remainingWords[1]!).length === 1 &&
      !fits(line + lastTwo) &&
      fits(lastTwo)
    );
  };
  const lines = Array.from({ length: maxLines }, (_, index) => {
    let line = '';
    while (remainingWords.length && fits(line + trimPunctuation(remainingWords[0]!))) {
      if (index < maxLines - 1 && leavesOneCharacter(line)) break;
      line += remainingWords.shift();
    }
    return line;
  });
  if (!remainingWords.length) return lines;
  // The text is too long: shortens the last line until the "…" fits.
  const lastLine = [...lines.pop()!];
  while (lastLine.length && !fits(`${lastLine.join('')}…`)) lastLine.pop();
  return [...lines, `${lastLine.join('')}…`];
}
