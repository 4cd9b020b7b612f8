import { renderAsync } from '@resvg/resvg-js';
import { renderSVG } from 'uqr';

/** Answers a text as a QR code: a PNG, which phones can save among their photos. */
export async function qrCodePng(text: string) {
  // The white border is as wide as one small square of the code. Zoom 2 makes each square 20 pixels wide.
  const svg = renderSVG(text, { border: 1 });
  const picture = await renderAsync(svg, { fitTo: { mode: 'zoom', value: 2 } });
  return new Response(new Uint8Array(picture.asPng()), { headers: { 'Content-Type': 'image/png' } });
}
