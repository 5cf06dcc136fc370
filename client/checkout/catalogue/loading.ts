import { currentCheckoutScope } from '../session/scope';
import { checkout } from '../state';
import { loadKeptCatalog, persistCatalog } from './kept';
import { readPhoneBackupCatalog } from './phone-backup';

/** From now on the till sells what this device has kept for the present account and database. */
export async function reloadCatalog(): Promise<void> {
  await loadKeptCatalog();
  if (checkout.catalog) return;
  const copy = await readPhoneBackupCatalog().catch(() => null);
  if (copy && (await persistCatalog(copy, currentCheckoutScope()))) await loadKeptCatalog();
}
