import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { Resvg } from '@resvg/resvg-js';
import UPNG from 'upng-js';
import { agentPictures } from './agents';
import { appPictures } from './app';
import { balancePictures } from './balance';
import { bargainPictures } from './bargain';
import { bookingPictures } from './booking';
import { cardPictures } from './cards';
import { cashPictures } from './cash';
import { captainPictures } from './captains';
import { categoryPictures } from './categories';
import { clerkPictures } from './clerk';
import { communityPictures } from './community';
import { svg, type Drawing } from './compose';
import { copies } from './copies';
import { compositionPictures } from './composition';
import { couponPictures } from './coupons';
import { exchangePictures } from './exchange';
import { groupPictures } from './groups';
import { fissionPictures } from './fission';
import { gamePictures } from './games';
import { giftPictures } from './gifts';
import { lotteryPictures } from './lottery';
import { mallPictures } from './mall';
import { mallHomePictures } from './mallHome';
import { memberPictures } from './member';
import { memberCardPictures } from './memberCard';
import { neighbourPictures } from './neighbours';
import { pointsPictures } from './points';
import { quickSharePictures } from './quickShare';
import { packetPictures } from './packet';
import { payingPictures } from './paying';
import { phonePictures } from './phones';
import { pickPictures } from './pick';
import { periodPictures } from './periods';
import { seedPictures } from './seeds';
import { shopPostPictures } from './shopPosts';
import { shopPictures } from './shops';
import { sharePictures } from './share';
import { shelfPictures } from './shelves';
import { summaryPictures } from './summary';
import { teamPictures } from './team';
import { topicPictures } from './topics';
import { userCenterPictures } from './userCenter';
import { wholesalePictures } from './wholesale';

/** As a PNG of 256 colours: a third of the size, and nobody sees the difference. */
function compact(png: Buffer) {
  const image = UPNG.decode(new Uint8Array(png).buffer);
  return Buffer.from(UPNG.encode(UPNG.toRGBA8(image), image.width, image.height, 256));
}

/** Apple's store takes no icon that could be transparent: without this part, none of its colours is. */
function opaque(png: Buffer) {
  const at = png.indexOf('tRNS') - 4;
  return Buffer.concat([png.subarray(0, at), png.subarray(at + 12 + png.readUInt32BE(at))]);
}

/** Pixels per layout unit on the sharpest phones (1170 px wide). */
const density = 1.56;
const root = join(import.meta.dirname, '..');

/** Draws only what has this in its path. */
const [only = ''] = process.argv.slice(2);

function draw(path: string, drawing: Drawing, zoom: number) {
  if (!path.includes(only)) return;
  // The first pictures of all have to be small.
  if (path.endsWith('.svg')) return writeFileSync(join(root, path), svg(drawing));
  const file = join(root, `${path}.png`);
  const image = new Resvg(svg(drawing), {
    fitTo: { mode: 'zoom', value: zoom },
    font: { loadSystemFonts: false },
  });
  mkdirSync(dirname(file), { recursive: true });
  const png = compact(image.render().asPng());
  writeFileSync(file, path.includes('AppIcon') ? opaque(png) : png);
}

for (const [path, drawing] of Object.entries(phonePictures)) draw(path, drawing, 1);
const all: Record<string, Drawing> = {
  ...appPictures,
  ...agentPictures,
  ...seedPictures,
  ...mallPictures,
  ...mallHomePictures,
  ...teamPictures,
  ...topicPictures,
  ...categoryPictures,
  ...balancePictures,
  ...bargainPictures,
  ...bookingPictures,
  ...userCenterPictures,
  ...cardPictures,
  ...captainPictures,
  ...cashPictures,
  ...communityPictures,
  ...clerkPictures,
  ...compositionPictures,
  ...couponPictures,
  ...giftPictures,
  ...memberPictures,
  ...memberCardPictures,
  ...neighbourPictures,
  ...packetPictures,
  ...payingPictures,
  ...pickPictures,
  ...periodPictures,
  ...sharePictures,
  ...shelfPictures,
  ...summaryPictures,
  ...groupPictures,
  ...quickSharePictures,
  ...fissionPictures,
  ...gamePictures,
  ...exchangePictures,
  ...pointsPictures,
  ...lotteryPictures,
  ...wholesalePictures,
  ...shopPostPictures,
  ...shopPictures,
};
for (const [path, original] of Object.entries(copies)) all[path] = all[original]!;
for (const [path, drawing] of Object.entries(all))
  draw(`${path.startsWith('images/') ? 'server' : 'public'}/${path}`, drawing, density);
