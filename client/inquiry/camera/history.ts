import { services } from '../../core/services';
import { state } from '../../core/state';

/** The back key closes the scanner: while it is open, the page's history has one entry more. */

const mark = 'varnoScanner';
const isOwnEntry = (): boolean => Reflect.has(Object(history.state), mark);

/** An entry that an earlier scanner has left behind serves again: else the back key would seem dead later. */
export function enterHistory(generation: number): void {
  const entry = { ...history.state, [mark]: generation };
  if (isOwnEntry()) history.replaceState(entry, '');
  else history.pushState(entry, '');
}

export function leaveHistory(): void {
  if (!isOwnEntry() || state.barcodeScannerBackPending) return;
  let arrive = (): void => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  state.barcodeScannerBackPending = { arrived, arrive };
  history.back();
}

export function endStepBack(): void {
  const step = state.barcodeScannerBackPending;
  state.barcodeScannerBackPending = null;
  step?.arrive();
}

/** Nobody else hears of steps that concern the scanner alone. */
export function followHistory(): void {
  const follow = (event: PopStateEvent): void => {
    if (!state.barcodeScannerBackPending && !state.barcodeScannerPhase) return;
    event.stopImmediatePropagation();
    if (state.barcodeScannerBackPending) endStepBack();
    else services.stopBarcodeScanner({ historyBack: false });
  };
  window.addEventListener('popstate', follow, true);
  // The page was loaded anew while the scanner was open.
  leaveHistory();
}
