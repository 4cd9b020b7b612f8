/** Key-value storage that outlives the app. A missing key reads as the empty text. */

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

export function removeStorageSync(key: string) {
  localStorage.removeItem(key);
}

export function clearStorage() {
  localStorage.clear();
}

export function getStorage(options: {
  key: string;
  success?: (result: { data: Stored }) => void;
  fail?: () => void;
}) {
  queueMicrotask(() => {
    if (localStorage.getItem(options.key) === null) options.fail?.();
    else options.success?.({ data: getStorageSync(options.key) });
  });
}

export function setStorage(options: { key: string; data: unknown }) {
  queueMicrotask(() => setStorageSync(options.key, options.data));
}

export function removeStorage(options: { key: string }) {
  queueMicrotask(() => removeStorageSync(options.key));
}
