import { services } from '../../core/services';
import { state } from '../../core/state';

/** Dialogs and pages that the scanner can be opened from; it closes with them. */
const containers = 'dialog, .tab-panel';

function isShown(container: Element): boolean {
  if (!container.isConnected) return false;
  return container instanceof HTMLDialogElement ? container.open : container.classList.contains('active');
}

export function watchContainerOf(opener: Element | null): void {
  const container = opener?.closest(containers);
  // A caller without a key of its own gets the inquiry's, whose page may be another one.
  if (!container || !isShown(container)) return;
  const watch = new MutationObserver(() => {
    if (!isShown(container)) services.stopBarcodeScanner();
  });
  watch.observe(container, { attributeFilter: ['open', 'class'] });
  watch.observe(document.body, { childList: true, subtree: true });
  state.barcodeScannerContainerWatch = watch;
}
