import type { SalesDetailLine } from '../../../contract/sales';
import type { BackupProduct } from '../../backup/services';
import { services } from '../../core/services';

const known = new Map<string, BackupProduct | null>();

/** The product of a line as the phone's own copy has it. The phone answers while the page waits, so each is asked for once. */
export function salesDetailsCatalogProduct({ barcode }: SalesDetailLine): BackupProduct | null {
  const code = barcode?.trim();
  const resource = code ? services.androidProductBackupResource() : null;
  if (!resource) return null;
  const key = `${resource.id}|${code}`;
  const found = known.get(key);
  if (found !== undefined) return found;
  const product = readProduct(code);
  known.set(key, product);
  return product;
}

function readProduct(barcode: string): BackupProduct | null {
  try {
    const product = services.readOfflineProductBackup(barcode, { preview: true });
    return product?.barcode === barcode ? product : null;
  } catch {
    // The line has a name of its own.
    return null;
  }
}
