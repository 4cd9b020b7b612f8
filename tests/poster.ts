import { readFileSync } from 'node:fs';
import { expect, type Page } from '@playwright/test';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { mallAs, top } from './app';

const wasm = readFileSync('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm');
prepareZXingModule({ overrides: { wasmBinary: wasm.buffer as ArrayBuffer } });

/** The picture that a phone's browser shows to be saved by a long press. Closes it afterwards. */
export async function shownToKeep(page: Page) {
  const view = page.getByRole('dialog', { name: '长按图片保存' });
  const address = await view.getByRole('img').getAttribute('src');
  const picture = await fetch(new URL(address!, page.url()));
  expect(picture.headers.get('content-type')).toMatch(/^image/);
  await view.getByRole('button', { name: '关闭' }).click();
  await expect(view).toBeHidden();
  return Buffer.from(await picture.arrayBuffer());
}

/** The link in a picture's QR code. */
export async function linkIn(picture: Buffer) {
  const [code] = await readBarcodes(new Uint8Array(picture));
  return code!.text;
}

/** Taps "保存图片". Answers the saved poster, the link in its QR code, and the parameters that the link stands for. */
export async function savePoster(page: Page) {
  await top(page).getByRole('button', { name: '保存图片' }).click();
  const poster = await shownToKeep(page);
  const link = await linkIn(poster);
  const [, scene] = /#\/pages\/mall-index\/mall-index\?scene=(\w+)$/.exec(link)!;
  const { detail } = await mallAs(page)('default/qrcode_parameter', { token: scene! });
  return { poster: poster.toString('base64'), link, meaning: detail };
}
