/*
 * Reads single products and search pages from the copy on the phone. Both ways first open the
 * copy, which yields the database id and a field filter made from the lease, and both return null
 * when it can't be opened. Records then come through the native bridge and pass the filter before
 * anyone sees them.
 */
import type { Id } from '../../../contract/values';
import { readBridgeRecord } from '../../core/host/bridges';
import { isAndroidOfflineProductLookup } from '../../core/host/mode';
import { services } from '../../core/services';
import type { BackupProduct, ProductBackupSearchPage } from '../services';
import { fieldFilter } from './permitted-fields';
import { androidProductBackupResource, phoneCopyLease } from './resource';

interface PreviewOption {
  /** While the database answers too. */
  preview?: boolean;
}

interface OpenCopy {
  resourceId: Id;
  permitted: ReturnType<typeof fieldFilter>;
}

/** Null while nobody works from the copy, or nobody may. */
function openCopy({ preview = false }: PreviewOption): OpenCopy | null {
  // Asking for a preview doesn't suffice; the catalogue scope must allow it as well.
  const isUsed = isAndroidOfflineProductLookup() || (preview && services.canPreviewAndroidCatalogBackup());
  const resource = isUsed ? androidProductBackupResource() : null;
  // With no resource there is normally no lease, and either one missing keeps the copy shut.
  const lease = phoneCopyLease(resource);
  return resource && lease ? { resourceId: String(resource.id), permitted: fieldFilter(lease.permissions) } : null;
}

/** As it was last saved on this phone, where the copy is older or lacks it. */
function asSaved(barcode: string, copied: BackupProduct | undefined): BackupProduct | undefined {
  const writes = window.VarnoAndroidCatalogWrites;
  // An empty list still lets the merge return a product that was saved here but never copied.
  const known = writes?.merge(services.androidCatalogScope(), copied ? [copied] : [], { backup: true });
  return known?.find((product) => String(product.barcode) === barcode) ?? copied;
}

export function readOfflineProductBackup(barcode: string, options: PreviewOption = {}): BackupProduct | null {
  const phone = window.VarnoAndroid;
  const copy = openCopy(options);
  if (!copy || !phone?.readProductBackupByBarcode) return null;
  const { resourceId, permitted } = copy;
  const code = String(barcode);
  // Taking found out here keeps the bridge's marker off the product.
  const { found, ...details } = readBridgeRecord<BackupProduct & { found: 0 | 1 }>(
    phone.readProductBackupDetails?.(resourceId, code),
  );
  const isComplete = found === 1;
  // The plain record is read only when there are no full details.
  const copied = isComplete
    ? { ...details, barcode: code }
    : readBridgeRecord<{ product: BackupProduct }>(phone.readProductBackupByBarcode(resourceId, code)).product;
  const product = asSaved(code, copied);
  // Filtering comes after the merge, because a saved product can bring fields that the lease
  // withholds, such as its cost price.
  return product ? { ...permitted(product), offline_details_complete: isComplete } : null;
}

export function searchOfflineProductBackup(
  text: string,
  offset = 0,
  limit = 50,
  options: PreviewOption = {},
): ProductBackupSearchPage | null {
  const phone = window.VarnoAndroid;
  const copy = openCopy(options);
  if (!copy || !phone?.searchProductBackupProductsPage) return null;
  const { resourceId, permitted } = copy;
  const page = readBridgeRecord<ProductBackupSearchPage>(
    phone.searchProductBackupProductsPage(resourceId, String(text), offset, limit),
  );
  // No matches is an empty list. A reply without a list means that the copy can't be read, and
  // must not pass for an empty result.
  if (!Array.isArray(page.items)) throw new Error('手机里的商品备份无法读取，请联网后重新备份。');
  return {
    items: page.items.map(permitted),
    has_more: page.has_more === true,
    next_offset: Number(page.next_offset),
  };
}
