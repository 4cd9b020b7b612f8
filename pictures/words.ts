import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Blob, Face, Font, Variation } from 'harfbuzzjs';
// @ts-expect-error -- it has no types
import { decompress } from 'wawoff2';

/** The font comes in a hundred files, each with some of the letters. */
const folder = join(import.meta.dirname, '../node_modules/@fontsource-variable/noto-sans-sc/files');
const fonts: Font[] = [];
// One by one: each file is unpacked into the memory of the last.
for (const file of readdirSync(folder))
  fonts.push(new Font(new Face(new Blob(await decompress(readFileSync(join(folder, file)))))));

/** The height of a letter in the font's own measure. */
const EM = 1000;

/** A line of text as outlines: left as text, it would look different on machines with other fonts. */
export function words(text: string, y: number, size: number, weight: number, colour = '#FFFFFF', x = 36) {
  let width = 0;
  const outlines = [...text].map((letter) => {
    const code = letter.codePointAt(0)!;
    const font = fonts.find((one) => one.nominalGlyph(code));
    if (!font) throw new Error(`No letter "${letter}"`);
    font.setVariations([new Variation('wght', weight)]);
    const glyph = font.nominalGlyph(code)!;
    const outline = `<path transform="translate(${width})" d="${font.glyphToPath(glyph)}"/>`;
    width += font.glyphHAdvance(glyph);
    return outline;
  });
  const scale = size / EM;
  return `<g transform="translate(${x} ${y}) scale(${scale} ${-scale})" fill="${colour}">${outlines.join('')}</g>`;
}
