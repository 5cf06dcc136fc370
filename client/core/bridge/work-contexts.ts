import type { ProductDraftContext } from '../../saving/services';
import { isAndroidOfflineProductLookup } from '../host/mode';
import type { CatalogBackupContext } from '../identity';
import { currentUser } from '../rights/scoped-identity';
import { services } from '../services';
import { activeOfflineAuthorizationLease } from '../sessions/lease-bookkeeping';
import { state } from '../state';

export function captureProductDraftContext(): ProductDraftContext {
  return {
    inquiryEditorReturn: state.inquiryEditorReturn,
    onlineProductDraftBase: state.onlineProductDraftBase,
    offlineProductBase: state.offlineProductBase,
  };
}

/** Puts a draft's context back; whatever still runs for an earlier opening of the editor drops its result. */
export function restoreProductDraftContext(context: ProductDraftContext): void {
  state.posEditorOpenGeneration = (state.posEditorOpenGeneration ?? 0) + 1;
  state.posRecentSalesRequestId += 1;
  state.inquiryEditorReturn = context.inquiryEditorReturn;
  state.onlineProductDraftBase = context.onlineProductDraftBase;
  state.offlineProductBase = context.offlineProductBase;
  state.posEditorSavePending = false;
}

/** Which copy of the catalogue on this device may be read for the present account and database. */
export function catalogBackupContext(): CatalogBackupContext {
  const user = currentUser();
  const resource = services.catalogFoundationResource();
  const scopeKey = services.catalogBackupScopeKey();
  const lease = activeOfflineAuthorizationLease(user, resource);
  return {
    key: resource && user?.id ? scopeKey : '',
    resource: String(resource?.id ?? ''),
    canReadBackup:
      lease?.permissions?.includes('view_products') === true && !window.VarnoCatalogReference?.isDenied(scopeKey),
    offline: !navigator.onLine || isAndroidOfflineProductLookup(),
  };
}
