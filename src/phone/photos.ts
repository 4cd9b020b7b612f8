/** Maximum of a photo's shorter side, in px: so even a long screenshot stays readable. */
const SHORTER_SIDE = 1200;
/** Canvases of iPhones hold hardly more pixels. */
const MAX_PIXELS = 12_000_000;
/** Drawings up to this size are sent unchanged, in bytes. GIFs may be larger. */
const MAX_UNCHANGED_SIZE = 1024 * 1024;

/** Kinds of files by their first bytes: browsers go by the file's name, which can be wrong. */
const kinds = {
  /** The format in which iPhones store photos. */
  heic: /^.{4}ftyp(hei|hev|mif1|msf1)/s,
  jpeg: /^\xff\xd8/,
  /** Small drawings are sent unchanged. Photos are always drawn anew, which removes the place where they were taken. */
  drawing: /^(\x89PNG|GIF8)/,
};
async function kindOf(file: Blob) {
  const start = String.fromCharCode(...new Uint8Array(await file.slice(0, 12).arrayBuffer()));
  return (Object.keys(kinds) as (keyof typeof kinds)[]).find((kind) => kinds[kind].test(start));
}

const BROKEN = '照片处理失败，请重试';

/**
 * Shrinks a photo for the upload, to at most `shorter` px on its shorter side, and converts it to JPEG. Returns its
 * address. Throws texts for the user, such as `BROKEN`.
 */
export async function shrinkPhoto(source: string, shorter = SHORTER_SIDE) {
  const file = await (await fetch(source)).blob();
  const kind = await kindOf(file);
  const photo = await createImageBitmap(file).catch(() => undefined);
  if (!photo) {
    if (kind === 'jpeg') throw BROKEN;
    if (kind === 'heic') throw '这里打不开HEIC格式的照片，请改用JPG，或截图后上传';
    // Other unreadable files are sent unchanged, and refused by the server.
    return source;
  }
  const { width, height } = photo;
  const scale = Math.min(1, shorter / Math.min(width, height), Math.sqrt(MAX_PIXELS / (width * height)));
  // A GIF of any size counts as light: it may be animated, and a JPEG isn't.
  const isLight = file.size <= MAX_UNCHANGED_SIZE || file.type === 'image/gif';
  if (scale === 1 && isLight && kind === 'drawing') return source;
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(width * scale);
  canvas.height = Math.round(height * scale);
  const paper = canvas.getContext('2d')!;
  // A JPEG has no transparency, and would show it black.
  paper.fillStyle = '#fff';
  paper.fillRect(0, 0, canvas.width, canvas.height);
  paper.drawImage(photo, 0, 0, canvas.width, canvas.height);
  const drawn = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.8));
  if (!drawn) throw BROKEN;
  return URL.createObjectURL(drawn);
}
