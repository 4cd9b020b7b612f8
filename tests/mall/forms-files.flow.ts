/*
 * Fills in forms that need more than text: pictures, videos and codes sent to a phone. Files go
 * through the browser's file chooser, either from a path or from bytes made up in the test. The
 * course form is sent only after a code for another number and a wrong code have been turned down.
 * The furniture form refuses a fake video, then plays a real one, and a visitor's input has to
 * outlast the login prompts.
 */
import { expect, test, type Page } from '@playwright/test';
import { fault, isAt, newPhone, open, openAs, register, smsCode, tap, toast, top } from '../app';

const formOn = (page: number) => `pages/mall-index/mall-index?page_id=${page}`;
const [COURSE, FURNITURE] = [formOn(7), formOn(10)];

const type = (page: Page, label: string, text: string) =>
  top(page).getByRole('textbox', { name: label }).fill(text);

type Picked = string | { name: string; mimeType: string; buffer: Buffer };
async function add(page: Page, name: string, file: Picked) {
  // The listener must be in place before the tap that opens the chooser.
  const chooser = page.waitForEvent('filechooser');
  await tap(page, name);
  // The cast is for the type checker alone: at run time the chooser takes paths and in-memory
  // files alike.
  await (await chooser).setFiles([file] as string[]);
}

test('a user signs up for a course with a picture, and with the code that was sent to the given number', async ({
  page,
}) => {
  await openAs(page, await register(page), COURSE);
  await type(page, '姓名', '周小满');
  await tap(page, '茶杯');
  await add(page, '添加照片', 'server/images/activities/tea.png');

  // The code is requested for one number, which is then replaced by another. A code belongs to its
  // number, so the form asks for a new one.
  const [mistyped, phone] = [newPhone(), newPhone()];
  await type(page, '手机号', mistyped);
  await tap(page, '获取验证码');
  await toast(page, '验证码已发送');
  // "%23" is an encoded "#": the lookup key is the number followed by #form, unlike the plain
  // number used at registration.
  await type(page, '验证码', await smsCode(page, `${mistyped}%23form`));
  await type(page, '手机号', phone);
  await tap(page, '报名');
  await fault(page, '请先获取验证码');

  await tap(page, '获取验证码');
  await expect(top(page).getByRole('button', { name: /^\d+秒$/ })).toBeDisabled();
  // This wrong code is refused in a dialog after sending, whereas the missing one was marked at
  // the field. The refusal doesn't use up the code that was sent, which works afterwards.
  await type(page, '验证码', '000000');
  await tap(page, '报名');
  const refusal = page.getByRole('alertdialog');
  await expect(refusal).toContainText('验证码错误或已过期');
  await refusal.getByRole('button', { name: '确定' }).click();
  await type(page, '验证码', await smsCode(page, `${phone}%23form`));
  await tap(page, '报名');
  await isAt(page, 'plugins/diy/form-success');
});

test('a video plays over the form, and a file that isn’t one prevents sending', async ({ page }) => {
  await openAs(page, await register(page), FURNITURE);
  // The name and the type claim a video; just the content gives it away.
  const text = { name: 'stairs.mp4', mimeType: 'video/mp4', buffer: Buffer.from('hello') };
  await add(page, '添加视频', text);
  await toast(page, '只能上传图片、录音，或MP4、MOV格式的视频');
  // The failed file stays in the form and blocks sending until it's deleted.
  await tap(page, '预约搬运');
  await toast(page, '有视频上传失败，请重试或删除');
  await tap(page, '删除视频1');

  // A double tap opens the album once, and the user takes time to choose.
  const chooser = page.waitForEvent('filechooser');
  await top(page).getByRole('button', { name: '添加视频' }).dblclick();
  await page.waitForTimeout(1500);
  await (await chooser).setFiles('server/images/mall/goods/scarf.mp4');
  await expect(top(page).getByRole('button', { name: '播放视频1' })).toBeVisible();
  await expect(top(page).getByText('上传中')).toBeHidden();
  // One video is the limit here, so the button to add another disappears.
  await expect(top(page).getByRole('button', { name: '添加视频' })).toBeHidden();
  await tap(page, '播放视频1');
  const player = page.getByRole('dialog', { name: '视频' });
  // A playing time above zero shows that the video really runs, not just that its dialog is open.
  const time = () => player.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime);
  await expect.poll(time).toBeGreaterThan(0);
  // For a moment after the video has opened, taps are ignored.
  await expect(async () => {
    // The click is repeated until the player closes, with half a second for each attempt.
    await page.mouse.click(200, 60);
    await expect(player).toBeHidden({ timeout: 500 });
  }).toPass();
});

test('visitors get a login prompt for files and codes, and keep their input', async ({ page }) => {
  await open(page, COURSE);
  await type(page, '手机号', newPhone());
  // Each prompt has to be gone before the next tap, which it would otherwise cover.
  for (const name of ['添加照片', '获取验证码']) {
    await tap(page, name);
    const prompt = page.getByRole('dialog').filter({ hasText: '登录' });
    await prompt.getByRole('button', { name: '关闭' }).click();
    await expect(prompt).toBeHidden();
  }
  await expect(top(page).getByRole('textbox', { name: '手机号' })).not.toHaveValue('');
});
