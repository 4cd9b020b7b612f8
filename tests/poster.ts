import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { top } from './app';

const wasm = readFileSync('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm');
prepareZXingModule({ overrides: { wasmBinary: wasm.buffer as ArrayBuffer } });

/** Taps "保存图片", and answers the saved poster, the link in its code, and what that stands for. */
export async function savePoster(page: Page) {
  const saving = page.waitForEvent('download');
  await top(page).getByRole('button', { name: '保存图片' }).click();
  const poster = readFileSync(await (await saving).path());
  const [code] = await readBarcodes(new Uint8Array(poster));
  const link = code!.text;
  const [, scene] = /#\/pages\/mall-index\/mall-index\?scene=(\w+)$/.exec(link)!;
  const asked = `/web/index.php?_mall_id=1&r=api/default/qrcode_parameter&token=${scene}`;
  const { data } = await (await page.request.get(asked)).json();
  return { poster: poster.toString('base64'), link, meaning: data.detail };
}
