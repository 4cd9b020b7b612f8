/**
 * Persistent key-value storage. When a login ends, `clearUserData` deletes all keys but these, which belong to the
 * phone. A missing key reads as the empty text.
 */
const DEVICE_KEYS = new Set([
  // The user has seen the guide.
  'launchFlag',
  // The phone's position, and when the user last refused to share it.
  'localtions',
  'district',
  'rejectLocal',
  // Cached data that are the same for all users.
  '_APP_CONFIG',
  'menudata',
  'homeBanners',
  'homeNotices',
  'homeGoods',
  'giftTheme',
  // The user whose share link has led here.
  'tempParentId',
  // The simulated account at WeChat or Alipay, in a browser.
  'outsideAccount',
  // The id of the last user.
  'lastPerson',
  // These belong to the user. They are kept when a login expires, and deleted when the user logs out.
  'lapsed',
  'unanswered',
]);

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- callers know what they stored under a key
type Stored = any;

/** Values that the browser refuses to store, as its storage is full or blocked: they last until the app is closed. */
const inMemoryOnly = new Map<string, string>();

/** If cookies are blocked, even reading `localStorage` throws. */
function tryStorage<T>(use: (storage: Storage) => T) {
  try {
    return use(localStorage);
  } catch {
    return undefined;
  }
}

export function getStorageSync(key: string): Stored {
  const text = inMemoryOnly.get(key) ?? tryStorage((storage) => storage.getItem(key)) ?? null;
  if (text === null) return '';
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function setStorageSync(key: string, value: unknown) {
  const text = JSON.stringify(value ?? null);
  inMemoryOnly.delete(key);
  try {
    localStorage.setItem(key, text);
  } catch {
    // The old value is outdated.
    removeStorageSync(key);
    inMemoryOnly.set(key, text);
  }
}

/** The user who is logged in, or whose login has expired; undefined after a logout. */
export const lastUserId = () => (getStorageSync('lastPerson') || undefined) as number | undefined;

export function removeStorageSync(key: string) {
  inMemoryOnly.delete(key);
  tryStorage((storage) => storage.removeItem(key));
}

export function clearStorage() {
  inMemoryOnly.clear();
  tryStorage((storage) => storage.clear());
}

/** Deletes all data of the user, and answers them. */
export function clearUserData() {
  const kept = tryStorage((storage) => Array.from(storage, (_, at) => storage.key(at)!)) ?? [];
  const theirs = [...inMemoryOnly.keys(), ...kept]
    .filter((key) => !DEVICE_KEYS.has(key))
    .map((key) => [key, getStorageSync(key)] as const);
  theirs.forEach(([key]) => removeStorageSync(key));
  return theirs;
}
