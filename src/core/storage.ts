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
  // These wait for them where their login has run out, and go when they log out.
  'lapsed',
  'unanswered',
]);

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- callers know what they stored under a key
type Stored = any;

/** What the browser doesn't keep, as its storage is full or cookies are off: it lives until the app is closed. */
const unkept = new Map<string, string>();

/** Where cookies are off, a browser doesn't even let anybody look. */
function inBrowser<T>(use: (storage: Storage) => T) {
  try {
    return use(localStorage);
  } catch {
    return undefined;
  }
}

export function getStorageSync(key: string): Stored {
  const text = unkept.get(key) ?? inBrowser((storage) => storage.getItem(key)) ?? null;
  if (text === null) return '';
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function setStorageSync(key: string, value: unknown) {
  const text = JSON.stringify(value ?? null);
  unkept.delete(key);
  try {
    localStorage.setItem(key, text);
  } catch {
    // What stood there before is true no more.
    removeStorageSync(key);
    unkept.set(key, text);
  }
}

/** Who is logged in, or was until their login ran out; nobody after a logout. */
export const lastPerson = () => (getStorageSync('lastPerson') || undefined) as number | undefined;

export function removeStorageSync(key: string) {
  unkept.delete(key);
  inBrowser((storage) => storage.removeItem(key));
}

export function clearStorage() {
  unkept.clear();
  inBrowser((storage) => storage.clear());
}

/** Leaves nothing of one person for the next, and answers what there was. */
export function clearPersonal() {
  const kept = inBrowser((storage) => Array.from(storage, (_, at) => storage.key(at)!)) ?? [];
  const theirs = [...unkept.keys(), ...kept]
    .filter((key) => !ofThePhone.has(key))
    .map((key) => [key, getStorageSync(key)] as const);
  theirs.forEach(([key]) => removeStorageSync(key));
  return theirs;
}
