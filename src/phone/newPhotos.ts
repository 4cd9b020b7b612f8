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

/** Moves a photo from that folder into memory, and returns its new address. */
export async function moveToMemory(photo: string) {
  try {
    return URL.createObjectURL(await (await fetch(photo)).blob());
  } finally {
    await clearPhotos();
  }
}
