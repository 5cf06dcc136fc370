import { isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { readText, writeText } from '../../core/storage';

/** Product after product with one thumb: after each save the camera looks for the next code. */

const key = 'varno-product-continue-scan-v1';
const scannerDelayMs = 120;
const scannerSafetyMs = 2000;

let isOn = false;

export const isContinuous = (): boolean => isOn;

function show(control: HTMLElement): void {
  control.classList.toggle('on', isOn);
  control.ariaChecked = String(isOn);
  control.title = isOn ? '保存后自动打开相机，扫下一件商品' : '保存后回到商品查询';
  control.querySelector('.mobile-continue-thumb')?.replaceChildren(isOn ? '开' : '关');
}

export function startContinuousSwitch(control: HTMLElement): void {
  isOn = readText(key) === 'true';
  show(control);
  // The field keeps the cursor, and with it the phone its keyboard.
  control.addEventListener('pointerdown', (event) => {
    if (event.button === 0 && document.activeElement?.closest('#posProductEditForm')) event.preventDefault();
  });
  control.addEventListener('mousedown', (event) => event.preventDefault());
  control.addEventListener('click', () => {
    isOn = !isOn;
    show(control);
    writeText(key, String(isOn));
  });
}

/** Unless the user has gone on by himself meanwhile. */
export function reopenScanner(): void {
  const token = state.posProductLoadToken;
  const scope = services.posProductMetadataCacheKey();
  setTimeout(() => {
    if (state.posProductLoadToken !== token || isEditorOpen() || !isPresentPlace(scope)) return;
    services.openBarcodeScanner('inquiry', { safetyDelayMs: scannerSafetyMs }).catch((error: unknown) => {
      services.notice(`扫码未打开：${error instanceof Error ? error.message : String(error)}`, true);
    });
  }, scannerDelayMs);
}
