import { confirm, hideLoading, showLoading, showToast } from './dialogs';
import { baseUrl } from './settings';
import { phone } from '@/phone';

export function uniCopy({ data, success }: { data: string; success?: () => void }) {
  phone.copy(data).then(success, ({ message }: Error) => showToast({ title: message, icon: 'none' }));
}

export interface UploadResult {
  statusCode: number;
  /** The answer's body as it came. */
  data: string;
}

/** Sends a picked file to the own server; `filePath` is an address the phone layer gave out. */
export async function uploadFile(path: string, filePath: string, name: string, token: string) {
  const file = await (await fetch(filePath)).blob();
  const body = new FormData();
  body.set(name, file, `photo.${file.type.split('/')[1] ?? 'jpeg'}`);
  const response = await fetch(baseUrl + path, { method: 'POST', headers: { token }, body });
  return { statusCode: response.status, data: await response.text() } satisfies UploadResult;
}

/** A mobile number, or a landline with its area code. */
export function phoneReg(text: string) {
  return /^(1[3-9]\d{9}|\d{3,4}-\d{7,8}(-\d{3,4})?)$/.test(text);
}

export function phoneHide(text: string) {
  return text.replace(/(\d{3})\d{4}(\d{4})/, '$1****$2');
}

export function idNumberHide(text: string) {
  return text.length < 5 ? text : text.slice(0, 4) + '*'.repeat(13) + text.slice(-1);
}

const two = (value: number) => String(value).padStart(2, '0');
const HOURS_8 = 8 * 3600_000;

/** The own server writes its times eight hours behind the clock on the wall. */
function parseTime(text: string, shift = HOURS_8) {
  const [year, month, day] = text.slice(0, 10).split('-').map(Number);
  const [hours, minutes, seconds] = [text.slice(11, 13), text.slice(14, 16), text.slice(17, 19)].map(Number);
  return new Date(new Date(year!, month! - 1, day, hours, minutes, seconds).getTime() + shift);
}

export function renderTime(text?: string | null) {
  if (!text) return;
  const time = parseTime(text);
  return `${dateText(time)} ${time.getHours()}:${time.getMinutes()}:${two(time.getSeconds())}`;
}

/** "2026-12-24" */
export function dateText(time: Date) {
  return [time.getFullYear(), two(time.getMonth() + 1), two(time.getDate())].join('-');
}

/** "2026-12-24 08:05:00" */
export function timeChange(value: Date | string | number) {
  const time = new Date(value);
  return `${dateText(time)} ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join(':')}`;
}

export function timeAgo(text?: string | null, exact?: string | number) {
  if (!text) return;
  const time = parseTime(text, String(exact) === '1' ? 0 : HOURS_8);
  const passed = Date.now() - time.getTime();
  if (passed < 0) return;
  const minutes = passed / 60_000;
  const hours = minutes / 60;
  const days = hours / 24;
  if (days >= 1 && days <= 6) return ` ${Math.floor(days)}天前`;
  if (hours >= 1 && hours <= 23) return ` ${Math.floor(hours)}小时前`;
  if (minutes >= 1 && minutes <= 59) return ` ${Math.floor(minutes)}分钟前`;
  if (minutes <= 1) return '刚刚';
  const date = dateText(time).replaceAll('-', '.');
  return `${date} ${time.getHours()}:${two(time.getMinutes())}:${two(time.getSeconds())}`;
}

const fontSizes = [13, 16, 17, 18, 24, 32, 48];

/** Old editors write font tags, whose sizes no phone shows as meant. */
export function richTextConversion(html: string) {
  return html
    .replace(/<font size="([1-7])">/g, (_, size) => `<div style="font-size:${fontSizes[size - 1]}px">`)
    .replaceAll('</font>', '</div>');
}

let throttled = false;
/** Runs at the end of a window; one window is open at a time for the whole app. */
export function throttle(run: (() => void) | undefined, wait: number) {
  if (throttled) return;
  throttled = true;
  setTimeout(() => {
    throttled = false;
    run?.();
  }, wait);
}

let debouncing: ReturnType<typeof setTimeout> | undefined;
/** Runs at once, then not again until the whole app has been quiet for the window. */
export function debounce(run: (() => void) | undefined, wait: number) {
  const quiet = debouncing === undefined;
  clearTimeout(debouncing);
  debouncing = setTimeout(() => (debouncing = undefined), wait);
  if (quiet) run?.();
}

/**
 * Saves pictures or videos to the phone's album, all or none counted as done. It tells failures by itself,
 * and rejects without words.
 */
export async function batchSave(urls: string | string[], kind = 'image'): Promise<'success'> {
  if (!(await phone.allowAlbum())) {
    await confirm('您好,请先授权保存到相册权限', { showCancel: false });
    await phone.openAppSettings();
    if (!(await phone.allowAlbum())) {
      await confirm('授权失败，请稍后重新获取', { showCancel: false });
      throw '';
    }
  }
  showLoading({ title: `${kind === 'image' ? '图片' : '视频'}保存中`, mask: true });
  try {
    await Promise.all([urls].flat().map((url) => phone.saveToAlbum(url, kind)));
    return 'success';
  } catch {
    showToast({ title: '下载失败', icon: 'error' });
    throw '';
  } finally {
    hideLoading();
  }
}

export const objectValues = <T>(record: Record<string, T>) => Object.values(record);

export function objectToUrlParams(record: Record<string, unknown>) {
  return Object.entries(record)
    .map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`)
    .join('&');
}

/** A copy of plain data; unlike structuredClone it also takes what Vue watches. */
export const deepClone = <T>(value: T): T => JSON.parse(JSON.stringify(value));

export function colorRgba(color: string, opacity: number) {
  const [red, green, blue] = [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16));
  return `rgba(${red}, ${green}, ${blue}, ${opacity})`;
}

/** The address without the query pairs of these names. */
export function deleteUrlParam(url: string, names: string[]) {
  const [path, query] = url.split('?');
  const kept = (query ?? '').split('&').filter((pair) => pair && !names.includes(pair.split('=')[0]!));
  return kept.length ? `${path}?${kept.join('&')}` : path!;
}

export function getUrlParamApp(url: string, name: string) {
  const query = url.split('?')[1];
  const pair = query?.split('&').find((text) => text.startsWith(`${name}=`));
  return pair === undefined ? null : unescape(pair.slice(name.length + 1));
}

export { hideLoading, showLoading };
