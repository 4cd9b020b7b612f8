/** The shorter side of a photo: a long screenshot stays readable. Canvases of iPhones hold hardly more than that many pixels. */
const SHORTER = 1200;
const MOST_PIXELS = 12_000_000;
const HEAVY = 1024 * 1024;

/** What a file is, by how it begins: browsers go by its name, which can be wrong. */
const kinds = {
  /** In which iPhones keep photos. */
  heic: /^.{4}ftyp(hei|hev|mif1|msf1)/s,
  jpeg: /^\xff\xd8/,
  /** Sent as they are where they are small. Photos aren't: they say where they were taken, until they are drawn anew. */
  drawing: /^(\x89PNG|GIF8)/,
};
async function kindOf(file: Blob) {
  const start = String.fromCharCode(...new Uint8Array(await file.slice(0, 12).arrayBuffer()));
  return (Object.keys(kinds) as (keyof typeof kinds)[]).find((kind) => kinds[kind].test(start));
}

const BROKEN = '照片处理失败，请重试';

/** A picked photo as it is sent, with so many pixels on its shorter side: everybody's lists will load it, on any phone. */
export async function smaller(source: string, shorter = SHORTER) {
  const file = await (await fetch(source)).blob();
  const kind = await kindOf(file);
  const photo = await createImageBitmap(file).catch(() => undefined);
  if (!photo) {
    if (kind === 'jpeg') throw BROKEN;
    if (kind === 'heic') throw '这里打不开HEIC格式的照片，请改用JPG，或截图后上传';
    // Whatever else can't be drawn is for the server to refuse.
    return source;
  }
  const { width, height } = photo;
  const scale = Math.min(1, shorter / Math.min(width, height), Math.sqrt(MOST_PIXELS / (width * height)));
  const isLight = file.size <= HEAVY || file.type === 'image/gif';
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
