/** More would take all connections of a slow line: pages couldn't load beside them, and no photo arrived in its time. */
const MOST_AT_ONCE = 2;

let running = 0;
const waiting: (() => void)[] = [];

/** Starts an upload once fewer than `MOST_AT_ONCE` are under way, on whatever page. */
export async function startUpload<T>(upload: () => Promise<T>) {
  if (running < MOST_AT_ONCE) running++;
  else await new Promise<void>((start) => waiting.push(start));
  try {
    return await upload();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else running--;
  }
}
