import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { renderAsync } from '@resvg/resvg-js';
import { getMimeType } from 'hono/utils/mime';
import { outline, prepareFor } from '../../../pictures/words';
import { ownServer } from '../../base/answer';
import type { PosterChoice, PosterInfo } from '@/resources/mall/poster';
import { posterDrawing, type Line } from '@/resources/mall/posterDrawing';

/** Pixels of its width: sharp on every phone. */
const WIDTH = 1080;

const appPictures = join(import.meta.dirname, '../../../public');

/** A picture as text within the drawing: what the own server shows at its address, or one of the app's files. */
async function contentOf(address: string) {
  const { pathname, href } = new URL(address, 'http://localhost');
  const answer = await ownServer.request(href);
  const [type, content] = answer.ok
    ? [answer.headers.get('content-type'), Buffer.from(await answer.arrayBuffer())]
    : [getMimeType(pathname), await readFile(join(appPictures, pathname))];
  return `data:${type};base64,${content.toString('base64')}`;
}

const draw = (tag: string, look: Record<string, string | number>, inside: string[] = []) =>
  `<${tag} ${Object.entries(look)
    .map(([name, value]) => `${name}="${value}"`)
    .join(' ')}>${inside.join('')}</${tag}>`;

/** What people have typed comes as outlines, so no letter of it is taken for the drawing's own. */
function write({ x, y, colour, words, figures, struck, centred }: Line) {
  let width = 0;
  const bodies = words.map(({ text, size, bold }) => {
    const drawn = outline(text, size, bold ? 700 : 400, figures);
    const body = `<g transform="translate(${width})">${drawn.body}</g>`;
    width += drawn.width;
    return body;
  });
  if (struck) bodies.push(`<rect y="${words[0]!.size * -0.36}" width="${width}" height="2"/>`);
  const left = centred ? x - width / 2 : x;
  return draw('g', { transform: `translate(${left} ${y})`, fill: colour }, bodies);
}

/** A poster as a PNG. */
export async function drawPoster(info: PosterInfo, choice: PosterChoice) {
  const paths = [info.avatar, info.qrcode_url, ...info.pics.slice(0, choice.typesetting)];
  const pictures = new Map(
    await Promise.all(paths.map(async (path) => [path, await contentOf(path)] as const)),
  );
  await prepareFor(info.nickname + info.goods_name);
  const brush = { draw, write, picture: (path: string) => pictures.get(path)! };
  const svg = posterDrawing(info, choice, brush);
  const image = await renderAsync(svg, {
    fitTo: { mode: 'width', value: WIDTH },
    font: { loadSystemFonts: false },
  });
  return image.asPng();
}
