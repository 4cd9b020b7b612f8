import { refuse } from '@/core/actions';
import { pictureUrl } from '@/core/settings';
import { moneyText } from '@/resources/base/format';
import { wrapText } from '@/resources/base/lines';

export interface Advertised {
  title: string;
  activityPrice: string;
  /** The usual price, struck through. */
  price: string;
  img: string;
}

// In layout units, each of DENSITY pixels: the picture is the same on every phone, and sharp.
const [WIDTH, HEIGHT, DENSITY] = [686, 976, 2];
const [EDGE, QR] = [32, 192];
const FIGURES = '600 60px Barlow';
const PRICE_LINE = WIDTH + 84;

async function loadPicture(address: string) {
  const picture = new Image();
  // Without this, a canvas with a picture from another server can't be exported.
  picture.crossOrigin = 'anonymous';
  picture.src = address;
  await picture.decode().catch(() => refuse('图片加载失败，请重试'));
  return picture;
}

/** Draws goods with their price and the QR code that opens them. */
export async function drawPoster({ title, activityPrice, price, img }: Advertised, qr: string) {
  const [goods, code] = await Promise.all([
    loadPicture(pictureUrl(img)),
    loadPicture(qr),
    document.fonts.load(FIGURES),
  ]);
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [WIDTH * DENSITY, HEIGHT * DENSITY];
  const paper = canvas.getContext('2d')!;
  paper.scale(DENSITY, DENSITY);
  const style = getComputedStyle(document.documentElement);
  const fontOf = (size: number) => `${size}px ${style.getPropertyValue('--font')}`;

  /** Writes at a baseline, and answers where the text ends. */
  function write(text: string, x: number, y: number, font: string, colour: string) {
    paper.font = font;
    paper.fillStyle = style.getPropertyValue(colour);
    paper.fillText(text, x, y);
    return x + paper.measureText(text).width;
  }

  paper.fillStyle = style.getPropertyValue('--card');
  paper.fillRect(0, 0, WIDTH, HEIGHT);
  const side = Math.min(goods.width, goods.height);
  const [left, top] = [(goods.width - side) / 2, (goods.height - side) / 2];
  paper.drawImage(goods, left, top, side, side, 0, 0, WIDTH, WIDTH);

  const signEnd = write('¥', EDGE, PRICE_LINE, FIGURES.replace('60px', '38px'), '--theme');
  const priceEnd = write(moneyText(activityPrice), signEnd + 2, PRICE_LINE, FIGURES, '--theme');
  if (Number(price) !== Number(activityPrice)) {
    const usualPriceEnd = write(`¥${moneyText(price)}`, priceEnd + 14, PRICE_LINE, fontOf(24), '--ink-3');
    paper.fillRect(priceEnd + 14, PRICE_LINE - 9, usualPriceEnd - priceEnd - 14, 1.5);
  }

  const codeLeft = WIDTH - EDGE - QR;
  paper.font = fontOf(30);
  const room = codeLeft - EDGE - 28;
  wrapText(title, (line) => paper.measureText(line).width <= room).forEach((line, at) =>
    write(line, EDGE, PRICE_LINE + 62 + at * 44, fontOf(30), '--ink'),
  );

  paper.drawImage(code, codeLeft, WIDTH + 28, QR, QR);
  paper.textAlign = 'center';
  write('长按或扫描查看', codeLeft + QR / 2, WIDTH + 28 + QR + 34, fontOf(24), '--ink-3');
  return canvas.toDataURL('image/jpeg', 0.9);
}
