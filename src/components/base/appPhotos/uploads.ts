/** On a slow network, more uploads at once would keep pages from loading, and would all run into their time limit. */
const MAX_UPLOADS = 2;

let running = 0;
/** Functions that start the waiting uploads, the oldest first. */
const waiting: (() => void)[] = [];

/** Starts an upload once fewer than `MAX_UPLOADS` are running, on all pages together. */
export async function startUpload<T>(upload: () => Promise<T>) {
  if (running < MAX_UPLOADS) running++;
  else await new Promise<void>((start) => waiting.push(start));
  try {
    return await upload();
  } finally {
    const startNext = waiting.shift();
    // The next upload takes the place of this one, so `running` stays the same.
    if (startNext) startNext();
    else running--;
  }
}
