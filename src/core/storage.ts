/**
 * Key-value storage that outlives the app. What is stored belongs to the person who is logged in, and goes
 * with them, unless it is named here. A missing key reads as the empty text.
 */
const ofThePhone = new Set([
  'launchFlag',
  // Where the phone is, and whether it may be asked.
  'localtions',
  'district',
  'rejectLocal',
  // Copies of what everybody sees.
  '_APP_CONFIG',
  'menudata',
  'homeBanners',
  'homeNotices',
  'homeGoods',
  'giftTheme',
  // Whose share link led here.
  'tempParentId',
  // The account at WeChat or Alipay that a browser stands in for.
  'outsideAccount',
  'lastPerson',
]);

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- callers know what they stored under a key
type Stored = any;

export function getStorageSync(key: string): Stored {
  const text = localStorage.getItem(key);
  if (text === null) return '';
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function setStorageSync(key: string, value: unknown) {
  try {
    localStorage.setItem(key, JSON.stringify(value ?? null));
  } catch (error) {
    // What the person is doing goes on when the storage is full.
    console.warn(`"${key}" wasn't stored`, error);
  }
}

/** Who is logged in, or was until their login ran out; nobody after a logout. */
export const lastPerson = () => (getStorageSync('lastPerson') || undefined) as number | undefined;

export const removeStorageSync = (key: string) => localStorage.removeItem(key);

export const clearStorage = () => localStorage.clear();

/** Leaves nothing of one person for the next, and answers what there was. */
export function clearPersonal() {
  const keys = Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at)!);
  const theirs = keys.filter((key) => !ofThePhone.has(key)).map((key) => [key, getStorageSync(key)] as const);
  theirs.forEach(([key]) => removeStorageSync(key));
  return theirs;
}
