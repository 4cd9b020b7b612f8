import { readdirSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { Blob, Face, Font, Variation } from 'harfbuzzjs';
// @ts-expect-error -- it has no types
import { decompress } from 'wawoff2';

const modules = join(import.meta.dirname, '../../../node_modules');
const open = async (file: string) =>
  new Font(new Face(new Blob(await decompress(readFileSync(join(modules, file))))));

const figures = await open('@fontsource/barlow/files/barlow-latin-600-normal.woff2');

/** The font comes in a hundred files, each with some of the letters. */
const folder = '@fontsource-variable/noto-sans-sc/files';
const fonts: Font[] = [];
// Loaded one by one: each file is unpacked into the memory of the last one. The server answers other requests in
// between.
for (const file of readdirSync(join(modules, folder))) {
  fonts.push(await open(join(folder, file)));
  await setImmediate();
}

/** The height of a letter in the fonts' own measure. */
const EM = 1000;

export const fontOf = (letter: string) => fonts.find((font) => font.nominalGlyph(letter.codePointAt(0)!));

const graphemes = new Intl.Segmenter('zh');
const isEmoji = /\p{Emoji_Presentation}|\uFE0F/u;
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

function emojiOf(sign: string) {
  const codes = [...sign].map((letter) => letter.codePointAt(0)!.toString(16));
  return emoji.icons[emoji.names[codes.filter((code) => code !== 'fe0f').join('-')] ?? '']?.body;
}

/**
 * A line of text as outlines, and its width: as text, it would look different on machines with other fonts. Emoji are
 * drawn as pictures, once `prepareFor` has loaded them. Characters without a font are left out.
 */
export function outline(text: string, size: number, weight: number, inFigures = false) {
  let width = 0;
  const outlines = [...graphemes.segment(text)].map(({ segment: sign }) => {
    const left = width;
    const picture = isEmoji.test(sign) && emojiOf(sign);
    if (picture) {
      width += EM;
      return `<g transform="translate(${left} ${EM * 0.86}) scale(${EM / 32} ${-EM / 32})">${picture}</g>`;
    }
    const code = sign.codePointAt(0)!;
    const font = inFigures && figures.nominalGlyph(code) ? figures : fontOf(sign);
    if (!font) return '';
    if (font !== figures) font.setVariations([new Variation('wght', weight)]);
    const glyph = font.nominalGlyph(code)!;
    width += font.glyphHAdvance(glyph);
    return `<path transform="translate(${left})" d="${font.glyphToPath(glyph)}"/>`;
  });
  const scale = size / EM;
  return { width: width * scale, body: `<g transform="scale(${scale} ${-scale})">${outlines.join('')}</g>` };
}
