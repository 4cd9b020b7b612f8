/*
 * Draws a parcel's number as a Code 128 barcode in the test process and gives the picture to the
 * app's scanner through its file chooser, in place of a camera.
 */
import { readFileSync } from 'node:fs';
import { expect, type Page } from '@playwright/test';
import { prepareZXingModule, writeBarcode } from 'zxing-wasm/writer';
import { tap, top } from './app';

/** A picture of the barcode on a parcel. */
async function barcode(text: string) {
  const wasmBinary = readFileSync('node_modules/zxing-wasm/dist/writer/zxing_writer.wasm')
    .buffer as ArrayBuffer;
  prepareZXingModule({ overrides: { wasmBinary } });
  const { image } = await writeBarcode(text, { format: 'Code128', scale: 3 });
  return Buffer.from(await image!.arrayBuffer());
}

/** Scans a parcel's number, by choosing a picture of its barcode. */
export async function scanParcel(page: Page, number: string) {
  await top(page).getByRole('button', { name: '扫一扫' }).click();
  // Listens before the tap, since the event for the chooser comes only once and would be missed
  // afterwards.
  const picker = page.waitForEvent('filechooser');
  await tap(page, '选择二维码图片');
  const buffer = await barcode(number);
  await (await picker).setFiles({ name: 'parcel.png', mimeType: 'image/png', buffer });
  await expect(top(page).getByRole('heading', { name: '扫一扫' })).toBeHidden();
}
