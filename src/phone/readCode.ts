import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill';
import reader from 'zxing-wasm/reader/zxing_reader.wasm?url';

// Loads the reader from the app's own files, not from the library's default web address.
prepareZXingModule({ overrides: { locateFile: () => reader } });
const detector = new BarcodeDetector();

const PAUSE_MS = 100;

async function readCode(picture: HTMLVideoElement | ImageBitmap) {
  const [code] = await detector.detect(picture);
  return code?.rawValue;
}

/** The text of the QR code or bar code in a photo, if there is one. */
export async function readPhoto(photo: string) {
  const bitmap = await createImageBitmap(await (await fetch(photo)).blob()).catch(() => {
    // Actions show a thrown text to the user.
    throw '这张图片打不开，请换一张';
  });
  return readCode(bitmap);
}

/**
 * Shows the camera's picture until it has a code, and returns the code's text. If `signal` aborts before that, the
 * camera is turned off, and the result is undefined.
 */
export async function watchForCode(video: HTMLVideoElement, signal: AbortSignal) {
  // The default size of the camera's picture is too small for the fine lines of bar codes.
  const camera = { facingMode: 'environment', width: { ideal: 1280 } };
  const stream = await navigator.mediaDevices.getUserMedia({ video: camera });
  try {
    video.srcObject = stream;
    await video.play();
    while (!signal.aborted) {
      const text = await readCode(video);
      if (text) return text;
      await new Promise((next) => setTimeout(next, PAUSE_MS));
    }
  } finally {
    stream.getTracks().forEach((track) => track.stop());
  }
}
