import { refuse } from '@/core/actions';
import { pictureUrl } from '@/core/settings';
import { moneyText } from '@/resources/base/format';
import { wrapText } from '@/resources/base/lines';

/** The goods on the poster. */
export interface Advertised {
  title: string;
  /** The current price. */
  activityPrice: string;
  /** The usual price, struck through. */
  price: string;
  img: string;
}

/**
 * The size of the poster. All lengths here are in layout units, each of `DENSITY` pixels: so the poster looks the same
 * on every phone, and sharp.
 */
const [WIDTH, HEIGHT, DENSITY] = [686, 976, 2];
/** The margin at both sides, and the size of the QR code. */
const [MARGIN, QR] = [32, 192];
const PRICE_FONT = '600 60px Barlow';
/** The baseline of the price. Above it is the picture of the goods, a square as wide as the poster. */
const PRICE_LINE = WIDTH + 84;

async function loadPicture(address: string) {
  const picture = new Image();
  // Without this, a canvas with a picture from another server can't be exported.
  picture.crossOrigin = 'anonymous';
  picture.src = address;
  await picture.decode().catch(() => refuse('图片加载失败，请重试'));
  return picture;
}

/**
 * Draws goods with their price and the QR code that opens them. `qrPictureUrl` is the address of the code's picture.
 * Answers a data URL.
 */
export async function drawPoster({ title, activityPrice, price, img }: Advertised, qrPictureUrl: string) {
  const [goodsPicture, qrPicture] = await Promise.all([
    loadPicture(pictureUrl(img)),
    loadPicture(qrPictureUrl),
    document.fonts.load(PRICE_FONT),
  ]);
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [WIDTH * DENSITY, HEIGHT * DENSITY];
  const context = canvas.getContext('2d')!;
  context.scale(DENSITY, DENSITY);
  const style = getComputedStyle(document.documentElement);
  const fontOf = (size: number) => `${size}px ${style.getPropertyValue('--font')}`;

  /** Writes from `x` on at the baseline `y`, and answers where the text ends. */
  function write(text: string, x: number, y: number, font: string, colour: string) {
    context.font = font;
    context.fillStyle = style.getPropertyValue(colour);
    context.fillText(text, x, y);
    return x + context.measureText(text).width;
  }

  context.fillStyle = style.getPropertyValue('--card');
  context.fillRect(0, 0, WIDTH, HEIGHT);
  // Only the square in the middle of the goods' picture shows.
  const side = Math.min(goodsPicture.width, goodsPicture.height);
  const [left, top] = [(goodsPicture.width - side) / 2, (goodsPicture.height - side) / 2];
  context.drawImage(goodsPicture, left, top, side, side, 0, 0, WIDTH, WIDTH);

  const signEnd = write('¥', MARGIN, PRICE_LINE, PRICE_FONT.replace('60px', '38px'), '--theme');
  const priceEnd = write(moneyText(activityPrice), signEnd + 2, PRICE_LINE, PRICE_FONT, '--theme');
  if (Number(price) !== Number(activityPrice)) {
    const usualPriceStart = priceEnd + 14;
    const usualPriceEnd = write(`¥${moneyText(price)}`, usualPriceStart, PRICE_LINE, fontOf(24), '--ink-3');
    // Strikes the usual price through, in the colour that `write` has just set.
    context.fillRect(usualPriceStart, PRICE_LINE - 9, usualPriceEnd - usualPriceStart, 1.5);
  }

  // The title stands below the price, at the left of the QR code. `wrapText` breaks it into two lines.
  const qrLeft = WIDTH - MARGIN - QR;
  const titleWidth = qrLeft - MARGIN - 28;
  const titleFont = fontOf(30);
  context.font = titleFont;
  wrapText(title, (line) => context.measureText(line).width <= titleWidth).forEach((line, index) =>
    write(line, MARGIN, PRICE_LINE + 62 + index * 44, titleFont, '--ink'),
  );

  const qrTop = WIDTH + 28;
  context.drawImage(qrPicture, qrLeft, qrTop, QR, QR);
  context.textAlign = 'center';
  write('长按或扫描查看', qrLeft + QR / 2, qrTop + QR + 34, fontOf(24), '--ink-3');
  return canvas.toDataURL('image/jpeg', 0.9);
}
