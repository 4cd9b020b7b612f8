import { readdirSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { Blob, Face, Font, Variation } from 'harfbuzzjs';
// @ts-expect-error -- it has no types
import { decompress } from 'wawoff2';

// Turns text into outlines, for posters. The fonts and the pictures of emoji come from packages.

const modules = join(import.meta.dirname, '../../../node_modules');
/** Opens a font file. */
const openFont = async (file: string) =>
  new Font(new Face(new Blob(await decompress(readFileSync(join(modules, file))))));

/** The font for the figures of prices. */
const figureFont = await openFont('@fontsource/barlow/files/barlow-latin-600-normal.woff2');

/** The font for all other text comes in a hundred files, each with some of the letters. */
const folder = '@fontsource-variable/noto-sans-sc/files';
const fonts: Font[] = [];
// Loads the files one after the other, as `decompress` overwrites its last result. In between the server can answer
// other requests.
for (const file of readdirSync(join(modules, folder))) {
  fonts.push(await openFont(join(folder, file)));
  await setImmediate();
}

/** The height of a letter, in the units in which all these fonts measure. */
const EM = 1000;

/** The font file that has a letter; undefined if none has it. */
export const fontOf = (letter: string) => fonts.find((font) => font.nominalGlyph(letter.codePointAt(0)!));

const graphemes = new Intl.Segmenter('zh');
const isEmoji = /\p{Emoji_Presentation}|\uFE0F/u;
/** The emoji pictures, which `prepareFor` loads: their names by code, and their SVG by name. */
const emoji = {
  names: {} as Record<string, string>,
  icons: {} as Record<string, { body: string } | undefined>,
};

/** Loads the pictures of all emoji if a text has any. They are large, so most posters do without. */
export async function prepareFor(text: string) {
  if (!isEmoji.test(text) || Object.keys(emoji.names).length) return;
  const read = async (file: string) =>
    JSON.parse(await readFile(join(modules, '@iconify-json/fluent-emoji-flat', file), 'utf8'));
  Object.assign(emoji, { icons: (await read('icons.json')).icons, names: await read('chars.json') });
}

/** The SVG of an emoji. Its name is found by its codes without "fe0f", which only asks for a coloured picture. */
function emojiOf(character: string) {
  const codes = [...character].map((letter) => letter.codePointAt(0)!.toString(16));
  return emoji.icons[emoji.names[codes.filter((code) => code !== 'fe0f').join('-')] ?? '']?.body;
}

/**
 * Draws a line of text as outlines, and answers them as SVG (`body`) with their width. Outlines look the same on all
 * machines, while text depends on the installed fonts. Emoji are drawn as pictures, once `prepareFor` has loaded them.
 * Characters without a font are left out. With `inFigures`, digits are drawn as in prices.
 */
export function outline(text: string, size: number, weight: number, inFigures = false) {
  let width = 0;
  const outlines = [...graphemes.segment(text)].map(({ segment: character }) => {
    const left = width;
    const picture = isEmoji.test(character) && emojiOf(character);
    if (picture) {
      width += EM;
      // The pictures are 32 units high and measured downwards, while fonts measure upwards from the baseline. So the
      // picture is flipped, and its top is placed 0.86 of a letter's height above the baseline.
      return `<g transform="translate(${left} ${EM * 0.86}) scale(${EM / 32} ${-EM / 32})">${picture}</g>`;
    }
    const code = character.codePointAt(0)!;
    const font = inFigures && figureFont.nominalGlyph(code) ? figureFont : fontOf(character);
    if (!font) return '';
    // The font for figures has a single weight.
    if (font !== figureFont) font.setVariations([new Variation('wght', weight)]);
    const glyph = font.nominalGlyph(code)!;
    width += font.glyphHAdvance(glyph);
    return `<path transform="translate(${left})" d="${font.glyphToPath(glyph)}"/>`;
  });
  const scale = size / EM;
  return { width: width * scale, body: `<g transform="scale(${scale} ${-scale})">${outlines.join('')}</g>` };
}
