/**
 * Deletes the photos that Android's camera has stored for the app, also those of aborted uploads: up to Android 10,
 * other apps can read their folder.
 */
export async function clearPhotos() {
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  // Fails if there hasn't been any photo yet.
  await Filesystem.rmdir({ path: 'Pictures', directory: Directory.External, recursive: true }).catch(
    () => {},
  );
}

/** Reads a photo of Android's camera into memory, and returns its new address. Then deletes all stored photos. */
export async function moveToMemory(photo: string) {
  try {
    return URL.createObjectURL(await (await fetch(photo)).blob());
  } finally {
    await clearPhotos();
  }
}
