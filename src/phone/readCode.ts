import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill';
import reader from 'zxing-wasm/reader/zxing_reader.wasm?url';

// From the app's own files, not from the web address that the library has built in.
prepareZXingModule({ overrides: { locateFile: () => reader } });
const detector = new BarcodeDetector();

const PAUSE = 100;

async function readCode(picture: HTMLVideoElement | ImageBitmap) {
  const [code] = await detector.detect(picture);
  return code?.rawValue;
}

/** What the QR or bar code in a picked photo says, if there is one. */
export async function readPhoto(photo: string) {
  const drawn = await createImageBitmap(await (await fetch(photo)).blob()).catch(() => {
    throw '这张图片打不开，请换一张';
  });
  return readCode(drawn);
}

/** Shows what the camera sees until there is a code in it; the signal turns the camera off. */
export async function watchForCode(video: HTMLVideoElement, signal: AbortSignal) {
  // The fine lines of a bar code are lost in the small picture that browsers give by themselves.
  const camera = { facingMode: 'environment', width: { ideal: 1280 } };
  const stream = await navigator.mediaDevices.getUserMedia({ video: camera });
  try {
    video.srcObject = stream;
    await video.play();
    while (!signal.aborted) {
      const text = await readCode(video);
      if (text) return text;
      await new Promise((next) => setTimeout(next, PAUSE));
    }
  } finally {
    stream.getTracks().forEach((track) => track.stop());
  }
}
