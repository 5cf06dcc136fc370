/*
 * Opens the barcode scanner for one product and hands the trimmed code to the caller. The button
 * stays disabled from the start until the scanner closes or fails to open, and a code that arrives
 * after a change of shop is reported instead of taken.
 */
import { services } from '../../core/services';
import { holdPlace } from '../../core/sessions/product-place';
import { isBarcode } from '../../core/values/barcode';

const isProductCode = (code: string): boolean => isBarcode(code.trim());

interface CameraScan {
  /** The editor that the scanner belongs to and closes with. */
  readonly editor: HTMLElement;
  readonly button: HTMLButtonElement;
  /** Where the scanner says why it didn't open. */
  readonly statusLine: HTMLElement;
  say(message: string): void;
  take(barcode: string): void;
}

/** One look through the camera: it closes with the first barcode. */
export async function scanWithCamera({ editor, button, statusLine, say, take }: CameraScan): Promise<void> {
  if (window.VarnoBarcodeScanner?.isActive()) {
    say('摄像头正在扫描，请先关闭它');
    return;
  }
  const isSameShop = holdPlace();
  const closing = new AbortController();
  editor.addEventListener('close', () => services.stopBarcodeScanner(), { signal: closing.signal });
  button.disabled = true;
  say('');
  // May run more than once without harm: it drops the listener on the editor and frees the button.
  const finish = (): void => {
    closing.abort();
    button.disabled = false;
  };
  try {
    const isOpen = await services.openBarcodeScanner('label', {
      button,
      statusElement: statusLine,
      continuous: false,
      validate: isProductCode,
      onClose: finish,
      onCodes(codes, frame) {
        const code = codes.find(isProductCode);
        if (!code || !frame.isCurrent() || !editor.isConnected) return;
        if (isSameShop()) take(code.trim());
        else say('门店已切换，请重新打开活动再扫码');
      },
    });
    if (!isOpen) finish();
  } catch {
    finish();
    say('摄像头没有打开，请再点一次扫码');
  }
}
