/**
 * Android's camera leaves photos in a folder that other apps can read up to Android 10. Those that nobody waits for any
 * more lie there, too.
 */
export async function clearPhotos() {
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  // Before the first photo there is none.
  await Filesystem.rmdir({ path: 'Pictures', directory: Directory.External, recursive: true }).catch(
    () => {},
  );
}

/** Takes a photo out of there: pages show it, and may send it again. */
export async function takeOut(photo: string) {
  try {
    return URL.createObjectURL(await (await fetch(photo)).blob());
  } finally {
    await clearPhotos();
  }
}
