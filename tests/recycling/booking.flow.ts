/*
 * Pickups of recyclables are booked here through the app's form, with items, a time, photos and an
 * address, and the resulting order is then read from the server and compared with what was
 * entered. Direct requests with the user's token prepare addresses and fetch orders, so that these
 * steps don't depend on the pages. Most flows start with `newResident`, because the form refuses a
 * booking without an address. Failing or slow answers are arranged by routes, which have to be in
 * place before the step that sends the request.
 */
import { expect, test, type Page } from '@playwright/test';
import UPNG from 'upng-js';
import { answered, button, fault, isAt, onlyFirst, open, openAs, register, tap, toast, top } from '../app';
import { inFull } from '../inFull';
import { appName } from '@/resources/base/operator';

const HOME = 'pages/recycle-index/recycle-index';
const FORM = 'pages/recycled-goods/recycle-form/recycle-form';
const photo = 'server/images/avatars/1.png';

const submit = (page: Page) => tap(page, '提交订单');

/**
 * Takes the first entry of the list, so the order to be checked has to be the user's latest.
 * `regular` is 1 for periodic pickups and null for single ones.
 */
async function newestPickup(page: Page, token: string, regular: 1 | null = null) {
  const data = { orderStatus: null, regular };
  const answer = await page.request.post('/recycleOrder/order/1/1', { headers: { token }, data });
  return (await answer.json()).data.list[0];
}

async function addAddress(page: Page, token: string, userName: string, detailed: string) {
  const headers = { token };
  const place = { address: detailed, longitude: '116.395', latitude: '39.91' };
  const data = { userName, detailed, phone: '13912345678', ...place };
  await page.request.post('/recycle/addAddress', { headers, data: inFull('/recycle/addAddress', data) });
  const { data: book } = await (await page.request.post('/recycle/address', { headers, data: {} })).json();
  // The new id is read from the address book, whose last entry is taken to be the address just
  // added.
  return book.at(-1).id as number;
}

/** Registers a user with an address. */
async function newResident(page: Page, route: string) {
  // The user starts on another page, so that the address is already there when `route` is opened.
  const account = await openAs(page, await register(page), 'pages/result/index/index');
  const id = await addAddress(page, account.uuid, '周梅', '和平里小区5号楼301室');
  // This makes the address the default. Without one the form shows "暂无地址", even if the address
  // book has entries.
  await page.request.post('/recycle/tolerant', { headers: { token: account.uuid }, data: { id } });
  await open(page, route);
  return account;
}

async function addItem(page: Page, kind: string, item: string, band: string) {
  await tap(page, /添加物品/);
  await top(page).getByRole('tab', { name: kind }).click();
  await tap(page, item);
  await tap(page, band);
  await tap(page, '添加');
  // The button for deleting the item exists only once the item has reached the form, so the next
  // step can't come too early.
  await expect(button(page, `删除${item}`)).toBeVisible();
}

async function chooseTime(page: Page, day: string) {
  await tap(page, /预约时间/);
  await tap(page, day);
  await tap(page, '关闭');
}

type Picked = { name: string; mimeType: string; buffer: Buffer };

/**
 * In decimal degrees this is about 39.909 north and 116.397 east.
 */
const PLACE = `39°54'32.4"N 116°23'49.2"E`;
/** A small photo with its position, as phones store it. */
async function photoFrom(page: Page, place: string): Promise<Picked> {
  const photo = await page.screenshot({ type: 'jpeg', clip: { x: 0, y: 0, width: 90, height: 60 } });
  const said = Buffer.from(`Exif\0\0${place}`);
  // A JPEG's APP1 segment starts with FF E1 and a length of two bytes, which counts itself. For
  // `PLACE`, `said` has 34 bytes, as each degree sign takes two, so the length is 36. The high
  // byte is fixed at 0, which limits `said` to 253 bytes.
  const head = Buffer.from([0xff, 0xe1, 0, said.length + 2]);
  // The segment goes directly behind the two bytes that open every JPEG.
  const buffer = Buffer.concat([photo.subarray(0, 2), head, said, photo.subarray(2)]);
  return { name: 'IMG_2046.jpg', mimeType: 'image/jpeg', buffer };
}

async function pickPhotos(page: Page, ...files: string[] | Picked[]) {
  // The wait has to start before the tap, or the event could be missed.
  const chooser = page.waitForEvent('filechooser');
  await tap(page, '添加照片');
  await (await chooser).setFiles(files);
}

test('a resident books a pickup with photos, from the recycling home and back to it', async ({ page }) => {
  const { uuid } = await newResident(page, HOME);
  await top(page)
    .getByRole('button', { name: `${appName}回收指南` })
    .click();

  await submit(page);
  await fault(page, '请选择回收物品');
  await addItem(page, '废纸', '旧报纸', '5-10kg');
  await addItem(page, '金属', '易拉罐', '1-5kg');
  await addItem(page, '玻璃', '玻璃瓶', '50kg以上');
  // The deleted glass must not turn up in the order, which is checked below for paper and cans
  // only.
  await tap(page, '删除玻璃瓶');
  await submit(page);
  await fault(page, '请选择回收时间');
  await chooseTime(page, '明天');

  // The network fails once: the photo shows it, and the booking waits until it was uploaded again.
  await onlyFirst(page, '**/facility/upload');
  await pickPhotos(page, await photoFrom(page, PLACE));
  await expect(top(page).getByText('上传失败')).toBeVisible();
  await submit(page);
  await toast(page, '有照片上传失败，请重试或删除');
  await tap(page, '重新上传照片1');
  await expect(button(page, '查看照片1')).toBeVisible();
  await expect(top(page).getByText('上传中')).toBeHidden();
  await top(page).getByPlaceholder('选填').fill('门铃坏了，请敲门');
  const booked = page.waitForRequest('**/recycleOrder/addOrder');
  await submit(page);
  // The coordinates have to be sent as numbers, although `addAddress` stores them as texts.
  const [longitude, latitude] = Array(2).fill(expect.any(Number));
  expect((await booked).postDataJSON()).toMatchObject({ longitude, latitude });
  await expect(top(page).getByText('下单成功')).toBeVisible();

  const pickup = await newestPickup(page, uuid);
  const [paper, cans] = pickup.recycleOrderitmEntities;
  expect(pickup).toMatchObject({
    orderStatus: '0',
    regular: null,
    remark: '门铃坏了，请敲门',
    receiverContact: '周梅',
    receiverMobile: '13912345678',
    detailed: '和平里小区5号楼301室',
    totalMoney: Number(paper.price) + Number(cans.price),
  });
  // The weight is the upper end of the chosen band: 10 for "5-10kg" and 5 for "1-5kg".
  expect([paper, cans]).toMatchObject([
    { name: '旧报纸', weight: '10', section: '5-10kg' },
    { name: '易拉罐', weight: '5', section: '1-5kg' },
  ]);
  const kept = await page.request.get(pickup.recycleImgEntities[0].img);
  expect(kept.headers()['content-type']).toBe('image/jpeg');
  // `photoFrom` wrote the position as plain text, so searching the stored file's text shows
  // whether it was removed.
  expect(await kept.text()).not.toContain(PLACE);

  await tap(page, '查看订单');
  await expect(top(page).getByRole('heading', { name: '待接单' })).toBeVisible();
  await expect(top(page).getByText(pickup.id)).toBeVisible();
  await tap(page, '返回');
  await expect(top(page).getByText('环保金')).toBeVisible();
});

test('photos stay readable, and the app tells why a photo can’t be sent', async ({ page }) => {
  await newResident(page, FORM);
  // The pixels are all zero, four bytes each, and the palette of two colours keeps even large
  // pictures small.
  const drawing = (width: number, height: number) => ({
    name: '1.png',
    mimeType: 'image/png',
    buffer: Buffer.from(UPNG.encode([new Uint8Array(width * height * 4).buffer], width, height, 2)),
  });
  for (const [picked, sent] of [
    // A long screenshot is reduced less, so that its text stays readable.
    [drawing(1080, 8100), [1080, 8100]],
    [drawing(3000, 2000), [1800, 1200]],
  ] as const) {
    const answer = page.waitForResponse('**/facility/upload');
    await pickPhotos(page, picked);
    const source = await (await answer).text();
    // The uploaded file itself is decoded, so this is its real size: 3000×2000 shrinks by 0.6 to
    // 1800×1200, while 1080×8100 stays as it is.
    const size = await page.evaluate(async (source) => {
      const photo = await createImageBitmap(await (await fetch(source)).blob());
      return [photo.width, photo.height];
    }, source);
    expect(size).toEqual(sent);
    await tap(page, '删除照片1');
  }

  // This is only the opening box of a HEIC file, 0x18 or 24 bytes long, with no picture behind it.
  // The MIME type is empty, so it gives no hint of the format.
  const heic = { name: '1.heic', mimeType: '', buffer: Buffer.from('\0\0\0\x18ftypheic\0\0\0\0mif1heic') };
  await pickPhotos(page, heic);
  await toast(page, '请改用JPG，或截图后上传');
  await tap(page, '删除照片1');
  // The refused photo was deleted first, so all three places are free: of six photos three are
  // added and three left out.
  await pickPhotos(page, ...Array.from({ length: 6 }, () => photo));
  await toast(page, '只能再添加3张，有3张没有添加');
  await expect(button(page, /^查看照片/)).toHaveCount(3);
});

test('old clothes get their weight first, and the booking form shows it', async ({ page }) => {
  const { uuid } = await newResident(page, HOME);
  await tap(page, /旧衣物/);
  await tap(page, '立即回收');
  await toast(page, '请选择回收重量');
  await tap(page, '5-10kg');
  await tap(page, '外套');
  // A tap before the times have loaded waits for them, and doesn't show that there are none.
  await page.route('**/recycle/getTime**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  await tap(page, '立即回收');

  await expect(top(page).getByText('衣物（外套）（5-10kg）')).toBeVisible();
  // The clothes were chosen on the page before, so this form offers no further items.
  await expect(button(page, /添加物品/)).toHaveCount(0);
  await chooseTime(page, '后天');
  await submit(page);
  await expect(top(page).getByText('下单成功')).toBeVisible();
  const { recycleOrderitmEntities: items, totalMoney } = await newestPickup(page, uuid);
  expect(items).toMatchObject([{ name: '衣物（外套）', weight: '10', section: '5-10kg' }]);
  expect(totalMoney).toBeGreaterThan(0);

  // After the booking, "back" skips the page for choosing clothes.
  await tap(page, '查看订单');
  await expect(top(page).getByRole('heading', { name: '待接单' })).toBeVisible();
  await tap(page, '返回');
  await isAt(page, HOME);
});

test('a user who goes back before the price of clothes has loaded isn’t led on to the booking', async ({
  page,
}) => {
  await newResident(page, HOME);
  await tap(page, /旧衣物/);
  let tell = () => {};
  const told = new Promise<void>((resolve) => (tell = resolve));
  // The answer with the price is held until `tell` is called, by which time the user is back home.
  await page.route('**/recycleClassify/priceAvg', async (route) => (await told, await route.continue()));
  for (const name of ['外套', '5-10kg', '立即回收']) await tap(page, name);
  await page.goBack();
  await isAt(page, HOME);
  tell();
  await answered(page);
  await expect(page.locator('.opening')).toHaveCount(0);
  await isAt(page, HOME);
});

test('the interval of periodic pickups has to be whole days', async ({ page }) => {
  const { uuid } = await newResident(page, `${FORM}?recycleType=all`);
  await addItem(page, '大件', '沙发', '20-30kg');
  await expect(top(page).getByText('面议')).not.toHaveCount(0);
  await chooseTime(page, '明天');
  await top(page).getByRole('tab', { name: '定期回收' }).click();
  // An empty field and a fraction get the same refusal; 7 is accepted afterwards.
  for (const days of ['', '1.5']) {
    await top(page).getByLabel('定期天数').fill(days);
    await submit(page);
    await fault(page, '定期天数须为1以上的整数');
  }
  await top(page).getByLabel('定期天数').fill('7');
  await submit(page);
  await expect(top(page).getByText('下单成功')).toBeVisible();
  // Sofas are priced by agreement ("面议"), so the total is 0. The interval comes back as the text
  // "7".
  expect(await newestPickup(page, uuid, 1)).toMatchObject({ regular: '1', subscribeend: '7', totalMoney: 0 });
});

test('an address that was chosen in the address book is used, with its latest changes', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page), FORM);
  await expect(button(page, '暂无地址 地址簿')).toBeVisible();
  await submit(page);
  await fault(page, '请添加地址');

  // None of the addresses is the default.
  await addAddress(page, uuid, '周梅', '和平里小区5号楼301室');
  await addAddress(page, uuid, '周姨', '翠竹苑2号楼101室');
  await onlyFirst(page, /recycle.address/, (route) => route.fulfill({ status: 500 }));
  await page.reload();
  // After the failed request the form offers a retry instead of claiming that there is no address.
  // The retry succeeds, but with no default among the two addresses the form then says "暂无地址".
  await tap(page, '地址未能加载，点此重试 地址簿');
  await tap(page, '暂无地址 地址簿');
  await tap(page, /^周姨/);
  await expect(top(page).getByText('翠竹苑2号楼101室')).toBeVisible();

  await tap(page, /^收 周姨/);
  await tap(page, '修改周姨的地址');
  await top(page).getByLabel('手机号').fill('13712345678');
  await tap(page, '保存');
  await expect(top(page).getByText('13712345678')).toBeVisible();
  await tap(page, '返回');
  // The address book shows the whole number, the form only its first three and last four digits.
  await expect(top(page).getByText('137****5678')).toBeVisible();

  // The next pickup is filled in with this address.
  await tap(page, '返回');
  await open(page, `${FORM}?recycleType=all`);
  await expect(button(page, /^收 周姨/)).toBeVisible();
});
