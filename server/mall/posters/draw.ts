import { renderAsync } from '@resvg/resvg-js';
import { outline, prepareFor } from './outline';
import { ownServer } from '../../base/answer';
import type { Line, PosterDrawing } from '@/resources/mall/posters/posterDrawing';

/**
 * The width of a poster in pixels, sharp on every phone. Its layout is in `resources/mall/posters/posterDrawing.ts`.
 */
const WIDTH = 1080;

/** The picture that the own server shows at an address, as a data URL. */
async function contentOf(address: string) {
  const answer = await ownServer.request(new URL(address, 'http://localhost').href);
  if (!answer.ok) throw new Error(`No picture at ${address}`);
  const content = Buffer.from(await answer.arrayBuffer());
  return `data:${answer.headers.get('content-type')};base64,${content.toString('base64')}`;
}

/** An SVG element as text. */
const draw = (tag: string, attributes: Record<string, string | number>, inside: string[] = []) =>
  `<${tag} ${Object.entries(attributes)
    .map(([name, value]) => `${name}="${value}"`)
    .join(' ')}>${inside.join('')}</${tag}>`;

/**
 * Draws a line of text as outlines. So text that users have typed can't add elements to the picture. With `figures`,
 * digits look as in prices.
 */
function write({ x, y, colour, words, figures, struck, centred }: Line) {
  let width = 0;
  const parts = words.map(({ text, size, bold }) => {
    const drawn = outline(text, size, bold ? 700 : 400, figures);
    const body = `<g transform="translate(${width})">${drawn.body}</g>`;
    width += drawn.width;
    return body;
  });
  // A bar at half the height of the letters strikes the text through.
  if (struck) parts.push(`<rect y="${words[0]!.size * -0.36}" width="${width}" height="2"/>`);
  const left = centred ? x - width / 2 : x;
  return draw('g', { transform: `translate(${left} ${y})`, fill: colour }, parts);
}

/** Draws a poster as a PNG. `drawing` is called with the functions that draw shapes, text and pictures. */
export async function drawPoster(drawing: PosterDrawing) {
  const pictures = new Map<string, string>();
  const texts: string[] = [];
  // The drawing is run twice: first to find the pictures and letters that have to be loaded, then to draw with them.
  drawing<unknown>({
    draw: () => undefined,
    write: ({ words }) => texts.push(...words.map(({ text }) => text)),
    picture(path) {
      pictures.set(path, '');
      return path;
    },
  });
  await Promise.all([...pictures.keys()].map(async (path) => pictures.set(path, await contentOf(path))));
  await prepareFor(texts.join(''));
  const svg = drawing({ draw, write, picture: (path) => pictures.get(path)! });
  const image = await renderAsync(svg, {
    fitTo: { mode: 'width', value: WIDTH },
    font: { loadSystemFonts: false },
  });
  return image.asPng();
}
