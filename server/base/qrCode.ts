import { renderAsync } from '@resvg/resvg-js';
import { renderSVG } from 'uqr';

/** A QR code of a text, as a PNG, which phones can save among their photos. */
export async function qrCodePng(text: string) {
  const picture = await renderAsync(renderSVG(text, { border: 1 }), { fitTo: { mode: 'zoom', value: 2 } });
  return new Response(new Uint8Array(picture.asPng()), { headers: { 'Content-Type': 'image/png' } });
}
