import type { CapacitorBarcodeScannerPlugin } from '@capacitor/barcode-scanner';
import { Capacitor, registerPlugin } from '@capacitor/core';
import { askPage } from '@/core/pages';

// By name: the plugin's own module would bring a second scanner for browsers along.
const scanner = registerPlugin<CapacitorBarcodeScannerPlugin>('CapacitorBarcodeScanner');
const ANY_CODE = 17;
const [CANCELLED, DENIED] = ['OS-PLUG-BARC-0006', 'OS-PLUG-BARC-0007'];

/** What a QR or bar code says; undefined when the person changes their mind. */
export async function scan(): Promise<string | undefined> {
  if (!Capacitor.isNativePlatform()) return askPage<string>('pages/scan/scan');
  try {
    const { ScanResult } = await scanner.scanBarcode({
      hint: ANY_CODE,
      scanInstructions: '将二维码或条形码放入框内，即可自动扫描',
      scanText: ' ',
      scanButton: false,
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
