import { mallApi } from './mallApi';
import { refusalText, request, type Answer } from './request';
import { getStorageSync, removeStorageSync, setStorageSync } from './storage';
import type { MallConfig } from '@/resources/mall/config';

const KEY = '_APP_CONFIG';

let copy: MallConfig | undefined;
let inFlight = false;
let firstUse = true;
let waiters: { resolve: (config: MallConfig) => void; reject: (reason: unknown) => void }[] = [];

/**
 * The mall's configuration: the stored copy at once. It is refreshed once for each start of the app, which
 * `refreshed` hears of.
 */
export function getConfig(refreshed: (config: MallConfig) => void = () => {}): Promise<MallConfig> {
  if (copy) return Promise.resolve(copy);
  copy = getStorageSync(KEY) || undefined;
  if (!copy) return new Promise((resolve, reject) => void fetchConfig({ resolve, reject }));
  if (firstUse) void fetchConfig({ resolve: refreshed, reject: () => {} });
  return Promise.resolve(copy);
}

async function fetchConfig(waiter: (typeof waiters)[number]) {
  firstUse = false;
  waiters.push(waiter);
  if (inFlight) return;
  inFlight = true;
  let settle: (one: (typeof waiters)[number]) => void;
  try {
    const { code, msg, data } = await request<Answer<MallConfig>>({ url: mallApi.index.config }, 2);
    if (code === 0) {
      copy = data;
      setStorageSync(KEY, data);
    }
    settle = ({ resolve, reject }) => (code === 0 ? resolve(data) : reject(msg));
  } catch (error) {
    const reason = typeof error === 'object' && error && 'msg' in error ? error.msg : refusalText(error);
    settle = ({ reject }) => reject(reason);
  }
  inFlight = false;
  const all = waiters;
  waiters = [];
  all.forEach(settle);
}

/** Forgets the copies; a request still on its way may fill them again. */
export function resetConfig() {
  copy = undefined;
  removeStorageSync(KEY);
  inFlight = false;
}
