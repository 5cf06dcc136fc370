import type { PosProductMetadata } from '../../../contract/editor';
import { isNativeApp } from '../../core/host/mode';
import { isRecord } from '../../core/json-record';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { resourceOf } from '../../core/sessions/product-place';
import { readJson, writeJson } from '../../core/storage';
import { isProductMetadata } from '../../core/values/product-metadata';

/** Categories and units as this device keeps them: new products are created without the database too, and need them. */

export const sessionKey = 'varno-product-metadata-v1';
const offlineCopyPrefix = 'varno-offline-create-metadata-v1:';

export function keepForOfflineCreation(metadata: PosProductMetadata, scopeKey: string): void {
  const scope = isNativeApp() ? services.offlineNewProductScope() : null;
  const accountId = String(currentUser()?.id ?? '');
  if (scope?.accountId === accountId && scope.resourceId === resourceOf(scopeKey)) {
    writeJson(offlineCopyPrefix + scope.key, metadata);
  }
}

/** What was read last in this window, however long ago. */
function readInThisWindow(accountId: string, resourceId: string): unknown {
  const saved = readJson(sessionKey, 'session');
  if (!isRecord(saved)) return null;
  const [resource, , , account] = String(saved.key).split('|');
  return resource === resourceId && account === accountId ? saved.metadata : null;
}

/** Null when this device has none for the products that may be created here. */
export function offlineNewProductMetadata(): PosProductMetadata | null {
  const scope = services.offlineNewProductScope();
  if (!scope) return null;
  const { accountId, resourceId, android, key } = scope;
  const metadata =
    readJson(offlineCopyPrefix + key) ??
    (android ? readJson(services.offlineProductMetadataKey(resourceId)) : readInThisWindow(accountId, resourceId));
  return isProductMetadata(metadata) ? metadata : null;
}
