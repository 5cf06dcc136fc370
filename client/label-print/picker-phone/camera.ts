/*
 * Opens the camera through the app's bridge and searches for the product whose code it reads.
 * page.scannerOpen is set before the bridge is asked and cleared when scanning closes, doesn't
 * start or fails; until then another press does nothing.
 */
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { runLabelSearch } from '../picker/search';
import { holdPage } from '../workbench-state/context';
import { isLocked, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { isLabelPageShown, labelSubPage } from '../workbench-state/sub-pages';

/** The camera reads the code of a product that gets a label. */
export async function scanForList(button: HTMLElement): Promise<void> {
  const bridge = window.LumatraAppBridge;
  if (isLocked() || page.scannerOpen || !bridge) return;
  const isCurrent = holdPage();
  // Asked again when a code arrives, since the user may have gone to another page or context while
  // the camera was open.
  const isWanted = () =>
    isCurrent() && page.initialised && isLabelPageShown() && labelSubPage('print')?.hidden === false;
  $('#lpDesktopSearch')?.blur();
  page.scannerOpen = true;
  const close = () => {
    page.scannerOpen = false;
  };
  try {
    const hasStarted = await bridge.scanLabelBarcode({
      button,
      continuous: false,
      onClose: close,
      onCodes([first], frame) {
        const code = first?.trim();
        if (!code || !frame.isCurrent() || !isWanted()) return;
        const box = $<HTMLInputElement>('#lpDesktopSearch');
        if (box) box.value = code;
        void runLabelSearch('barcode', code);
      },
    });
    // A scanner that never started can't be relied on to call onClose, and the flag would block
    // every later scan.
    if (!hasStarted) close();
  } catch (error) {
    close();
    setStatus(`没有扫到条码：${errorMessage(error)}`, true);
  }
}
