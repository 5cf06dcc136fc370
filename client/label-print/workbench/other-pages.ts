import { isAndroidApp } from '../../core/host/mode';
import { errorMessage } from '../../core/requests/error';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { printSavedProduct } from '../phone-flow/saved-product';
import { selectDefaultProfile } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { defaultPrinterKey } from '../workbench-state/stored';

/** Another tab or window chose another default printer. */
function takeDefaultPrinter(): void {
  try {
    if (!page.busy) selectDefaultProfile();
  } catch (error) {
    setStatus(errorMessage(error), true);
  }
  services.clearLabelPreview();
  services.renderPrinterList();
}

interface SavedProduct {
  barcode?: unknown;
  product?: { name?: unknown };
  printTarget?: unknown;
}

/** Where printer and template are settled, a phone prints at once what isn't meant for a computer. */
function takeSavedProduct({ barcode, product, printTarget }: SavedProduct): void {
  if (!barcode) return;
  setStatus(`“${product?.name || barcode}”的价签已加入待打印。`);
  if (!isAndroidApp() || printTarget === 'computer') return;
  printSavedProduct(String(barcode)).catch(showFailure);
}

/** What happens beside the page that prints: in other windows, and in the product editor. */
export function followOtherPages(): void {
  window.addEventListener('storage', ({ key }) => {
    if (page.scope && key === defaultPrinterKey(page.scope)) takeDefaultPrinter();
  });
  window.addEventListener('posproductsaved', (event) => {
    if (event instanceof CustomEvent) takeSavedProduct(event.detail ?? {});
  });
}
