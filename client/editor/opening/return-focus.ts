import { isPanelShown } from '../../core/navigation/shown-area';
import { services } from '../../core/services';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { isPhoneLayout } from '../dialog';

export const isInquiryInView = (): boolean => isPanelShown('priceSearch') && !lastOpenDialog();

/**
 * On a desktop the next barcode can be scanned or typed at once: it replaces what stands in the search box. On a phone
 * that would only bring up the keyboard.
 */
export function returnCursorToSearch(): void {
  if (isPhoneLayout() || !isInquiryInView()) return;
  services.setInquirySearchMode(services.inquirySearchMode(), { persist: false });
}
