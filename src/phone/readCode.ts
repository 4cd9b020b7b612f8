import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill';
import reader from 'zxing-wasm/reader/zxing_reader.wasm?url';

// From the app's own files, not from the web address that the library has built in.
prepareZXingModule({ overrides: { locateFile: () => reader } });
const detector = new BarcodeDetector();

/** What the QR or bar code in a picture says, if there is one. */
export async function readCode(picture: HTMLVideoElement | Blob) {
  const [code] = await detector.detect(picture);
  return code?.rawValue;
}
