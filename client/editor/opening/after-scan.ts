import { editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { state } from '../../core/state';

/** A terminal's scanner types what it reads: the cursor stays out of the price until it has finished. */

let waiting: { product: string; cancel(): void } | null = null;

const openProduct = (form: HTMLFormElement): string => `${state.posProductLoadToken}|${form.dataset.barcode}`;
const scannerMayType = (): number => Math.max(0, (state.sunmiHardwareInputUntil ?? 0) - performance.now());

export function cancelPriceFocusAfterScan(): void {
  waiting?.cancel();
}

/** A press into the form means that the user has chosen a field by now. */
export function deferSunmiInitialPriceFocus(placeCursor: () => void): void {
  const form = editorForm();
  if (!form) return;
  const product = openProduct(form);
  if (waiting?.product === product) return;
  waiting?.cancel();

  const focused = document.activeElement;
  const ended = new AbortController();
  let timer = 0;
  const own = {
    product,
    cancel: () => {
      clearTimeout(timer);
      ended.abort();
      waiting = null;
      delete form.dataset.hardwareScan;
    },
  };
  const check = (): void => {
    const isCurrent = isEditorOpen() && openProduct(form) === product && document.activeElement === focused;
    if (isCurrent && scannerMayType() > 0) {
      timer = window.setTimeout(check, scannerMayType());
      return;
    }
    own.cancel();
    if (isCurrent) placeCursor();
  };
  waiting = own;
  form.addEventListener('pointerdown', own.cancel, { capture: true, signal: ended.signal });
  timer = window.setTimeout(check, scannerMayType());
}
