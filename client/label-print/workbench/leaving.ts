import { services } from '../../core/services';
import { stopRecovery } from '../phone-connection/recovery';
import { leavePhonePort } from '../phone-port/calls';
import { page } from '../workbench-state/page';

function closeLabelScanner(): void {
  if (!page.scannerOpen) return;
  page.scannerOpen = false;
  window.LumatraAppBridge?.closeProductScanner();
}

/** Whoever goes away, or whose screen grows dark, starts no print any more. What the printer has comes out all the same. */
export function leaveLabelPage(): void {
  stopRecovery();
  services.closePhoneLabelPreview();
  page.leaveCount += 1;
  closeLabelScanner();
  services.stopWatchingPrinter();
  leavePhonePort();
}
