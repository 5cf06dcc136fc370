import type { CurrencyTest } from '../../core/current';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { type Services, services } from '../../core/services';
import { state } from '../../core/state';
import { holdShownProduct } from '../opening/turn-to-product';
import { openCopy } from './open-copy';

/** Shows the phone's copy while the database is asked. What else belongs to the product is read behind it. */

interface Preview {
  barcode: string;
  isCurrent: CurrencyTest;
  hasSales: boolean;
}

let preview: Preview | null = null;

export function canUseBackupFirstProduct(): boolean {
  const mode = state.databaseConnection?.mode;
  return (
    isAndroidFullCatalogMode() &&
    (mode === 'lan' || mode === 'remote') &&
    services.canPreviewAndroidCatalogBackup() &&
    services.selectedDatabaseMayWrite() &&
    services.canUseSelectedDatabaseWrite() &&
    services.offlineProductDraftContext({ preview: true }) !== null
  );
}

export const openBackupFirstProductPreview: Services['openBackupFirstProductPreview'] = async (barcode) => {
  const copy = openCopy(barcode, { preview: true });
  const form = editorForm();
  if (!copy || !form) return null;
  const isShown = holdShownProduct(form, barcode);
  const isCurrent = (): boolean => isEditorOpen() && isShown() && canUseBackupFirstProduct();
  preview = { barcode, isCurrent, hasSales: false };
  return { base: { ...copy.product }, localOnly: copy.draft !== null };
};

const previewOf = (barcode: string): Preview | null =>
  preview?.barcode === barcode && preview.isCurrent() ? preview : null;

/** The sales figures say themselves what they couldn't read. */
function readSales(shown: Preview, metadataOverlap: boolean): void {
  if (shown.hasSales) return;
  shown.hasSales = true;
  const { barcode, isCurrent } = shown;
  services.loadPosSales(barcode, { isCurrent, metadataOverlap }).catch(() => {});
}

/** In the shop the line bears both reads at once; from far away the product goes first. */
export function readSalesBesideProduct(barcode: string, metadataOverlap: boolean): void {
  const shown = state.databaseConnection?.mode === 'lan' ? previewOf(barcode) : null;
  if (shown) readSales(shown, metadataOverlap);
}

/** The product has come: now the rest may. */
export function readBehindProduct(barcode: string): void {
  const shown = previewOf(barcode);
  if (!shown) return;
  preview = null;
  readSales(shown, false);
  setTimeout(() => {
    if (!shown.isCurrent()) return;
    const options = { canManage: services.canManagePosSuppliers(), isActive: shown.isCurrent };
    window.VarnoSupplierDirectory?.load(options).catch(() => {});
  });
}
