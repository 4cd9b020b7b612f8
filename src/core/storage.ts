/** Key-value storage that survives the app's end (`localStorage`). */

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- callers know what they stored under a key
type Stored = any;

/**
 * Values as JSON that the browser refuses to store, as its storage is full or blocked. They last until the app closes.
 */
const inMemoryOnly = new Map<string, string>();

/** Uses `localStorage`; undefined if that fails: if the user blocks cookies, even reading it throws. */
function tryStorage<T>(use: (storage: Storage) => T) {
  try {
    return use(localStorage);
  } catch {
    return undefined;
  }
}

/** The value stored under a key; the empty text if there is none. */
export function getStorageSync(key: string): Stored {
  const text = inMemoryOnly.get(key) ?? tryStorage((storage) => storage.getItem(key)) ?? null;
  if (text === null) return '';
  try {
    return JSON.parse(text);
  } catch {
    // A plain text that wasn't stored by `setStorageSync`.
    return text;
  }
}

export function setStorageSync(key: string, value: unknown) {
  const text = JSON.stringify(value ?? null);
  inMemoryOnly.delete(key);
  try {
    localStorage.setItem(key, text);
  } catch {
    // Otherwise the old value would be read after the next start.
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

/** When a login ends, `clearUserData` deletes all keys but these, most of which belong to the phone. */
const DEVICE_KEYS = new Set([
  // The user has seen the guide.
  'launchFlag',
  // The phone's position, its district, and until when users who have refused to share it aren't asked again.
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
  // In a browser, where logins by WeChat and Alipay are simulated: the account there.
  'outsideAccount',
  // These three belong to the user, but are still needed after a login has expired; a logout deletes them separately.
  // The user's id (`lastUserId`); the user's other data, to restore them after the next login; the idempotency keys of
  // forms without an answer (`core/idempotency.ts`).
  'lastPerson',
  'lapsed',
  'unanswered',
]);

/** Deletes all data of the user, and returns them as pairs of key and value. */
export function clearUserData() {
  const storedKeys = tryStorage((storage) => Array.from(storage, (_, index) => storage.key(index)!)) ?? [];
  const userData = [...inMemoryOnly.keys(), ...storedKeys]
    .filter((key) => !DEVICE_KEYS.has(key))
    .map((key) => [key, getStorageSync(key)] as const);
  userData.forEach(([key]) => removeStorageSync(key));
  return userData;
}
