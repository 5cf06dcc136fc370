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
  const isUsed = isAndroidOfflineProductLookup() || (preview && services.canPreviewAndroidCatalogBackup());
  const resource = isUsed ? androidProductBackupResource() : null;
  const lease = phoneCopyLease(resource);
  return resource && lease ? { resourceId: String(resource.id), permitted: fieldFilter(lease.permissions) } : null;
}

export function readOfflineProductBackup(barcode: string, options: PreviewOption = {}): BackupProduct | null {
  const phone = window.VarnoAndroid;
  const copy = openCopy(options);
  if (!copy || !phone?.readProductBackupProduct) return null;
  const { resourceId, permitted } = copy;
  const code = String(barcode);
  const { found, ...details } = readBridgeRecord<BackupProduct & { found: 0 | 1 }>(
    phone.readProductBackupDetails?.(resourceId, code),
  );
  if (found === 1) {
    return { barcode: code, ...permitted(details), offline_details_complete: true };
  }
  const { product } = readBridgeRecord<{ product: BackupProduct }>(phone.readProductBackupProduct(resourceId, code));
  return product ? { ...permitted(product), offline_details_complete: false } : null;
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
  if (!Array.isArray(page.items)) throw new Error('手机里的商品备份无法读取，请联网后重新备份。');
  return {
    items: page.items.map(permitted),
    has_more: page.has_more === true,
    next_offset: Number(page.next_offset),
  };
}
