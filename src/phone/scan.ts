import type { CapacitorBarcodeScannerPlugin } from '@capacitor/barcode-scanner';
import { Capacitor, registerPlugin } from '@capacitor/core';
import { askPage } from '@/core/pages';

// Registered by name: the plugin's own module includes a second scanner for browsers.
const scanner = registerPlugin<CapacitorBarcodeScannerPlugin>('CapacitorBarcodeScanner');
/** The plugin's value for all kinds of codes. */
const ANY_CODE = 17;
const [CANCELLED, DENIED] = ['OS-PLUG-BARC-0006', 'OS-PLUG-BARC-0007'];

/** Scans a QR code or bar code, and returns its text; undefined if the user cancels. */
export async function scan(): Promise<string | undefined> {
  if (!Capacitor.isNativePlatform()) return askPage<string>('pages/scan/scan');
  try {
    const { ScanResult } = await scanner.scanBarcode({
      hint: ANY_CODE,
      scanInstructions: '将二维码或条形码放入框内，即可自动扫描',
      // Without a button, the scan starts by itself. `scanText` would be the button's label.
      scanButton: false,
      scanText: ' ',
      // The back camera, with the phone held upright.
      cameraDirection: 1,
      scanOrientation: 1,
    });
    return ScanResult;
  } catch (error) {
    const { code } = error as { code?: string };
    if (code === CANCELLED) return undefined;
    throw code === DENIED ? '请在系统设置中允许使用相机' : '打不开相机，请重试';
  }
}
