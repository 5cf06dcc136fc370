import { connectionErrorText } from '../../core/connection-errors';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { canonicalBarcode } from '../new-product-fields/product-rules';

/** The backup has no product with this code: it can be created all the same. */
export async function showOfflineNewProductPrompt(code: string): Promise<void> {
  let barcode: string;
  try {
    barcode = canonicalBarcode(code);
  } catch (error) {
    services.showOfflineProductSearchMessage(connectionErrorText(error));
    return;
  }
  const isPhone = isAndroidFullCatalogMode();
  const finding = isPhone ? '手机备份里没有条码' : '备份里没有条码';
  // The phone's search has just said it, with what else can be done.
  if (!isPhone) {
    services.hideNotice();
    services.showOfflineProductSearchMessage(`${finding} ${barcode}`);
    services.showInquiryMessage('blank', `${finding} ${barcode}`);
  }
  if (services.offlineNewProductScope()) services.showNewProductPrompt(barcode, finding);
}
