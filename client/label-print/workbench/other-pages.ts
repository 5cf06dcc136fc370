import { errorMessage } from '../../core/requests/error';
import { selectDefaultProfile } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { defaultPrinterKey } from '../workbench-state/stored';
import { upperRooms } from '../workbench-state/upper-rooms';

/** Another tab or window chose another default printer. */
function takeDefaultPrinter(): void {
  try {
    if (!page.busy) selectDefaultProfile();
  } catch (error) {
    setStatus(errorMessage(error), true);
  }
  upperRooms.clearPreview();
  upperRooms.renderPrinterList();
}

function noteSavedProduct({ barcode, product }: { barcode?: unknown; product?: { name?: unknown } }): void {
  if (barcode) setStatus(`“${product?.name || barcode}”的价签已加入待打印。`);
}

/** What happens beside the page that prints: in other windows, and in the product editor. */
export function followOtherPages(): void {
  window.addEventListener('storage', ({ key }) => {
    if (page.scope && key === defaultPrinterKey(page.scope)) takeDefaultPrinter();
  });
  window.addEventListener('posproductsaved', (event) => {
    if (event instanceof CustomEvent) noteSavedProduct(event.detail ?? {});
  });
}
