import { services } from '../core/services';
import { isPanelShown } from '../core/shown-area';
import { lastOpenDialog } from '../ui/open-dialogs';
import { isPhoneLayout } from './editor-keys-page';

/**
 * On a desktop the next barcode can be scanned or typed at once: it replaces what stands in the search box. On a phone
 * that would only bring up the keyboard.
 */
export function returnCursorToSearch(): void {
  if (isPhoneLayout() || !isPanelShown('priceSearch') || lastOpenDialog()) return;
  services.setInquirySearchMode(services.inquirySearchMode(), { persist: false });
}
