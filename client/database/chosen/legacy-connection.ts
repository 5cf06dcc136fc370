import type { PosSyncStatus } from '../../../contract/database';
import { state } from '../../core/state';

/** A page from such an address is served by a program on this very device. */
const ownHostNames = new Set(['localhost', '127.0.0.1', '::1', '[::1]']);

/** The connection to the shop's older point-of-sale software, when this page runs on the computer that has it. */
export function localLegacyConnection(storeId = ''): PosSyncStatus | null {
  if (!ownHostNames.has(location.hostname)) return null;
  const access = state.databaseAccess;
  // A phone's own program also serves from there; only the server knows which device is the store's computer.
  if (access && access.is_store_computer !== true) return null;
  const legacy = (access ?? state.dashboard)?.local_legacy_connection;
  if (!legacy?.configured || legacy.enabled !== true) return null;
  return !storeId || String(legacy.store_id) === storeId ? legacy : null;
}
