import { bindDatabaseAccessRevocationListener, clearResourceScopedAccessState } from './access-revocation';
import { mobilePostingAuthorization, mobilePostingAuthorizationContext } from './access-session';
import { api } from './api';
import { recordCatalogReadFailure } from './catalog-read-failure';
import { databaseRequestRoute } from './database-route';
import {
  activeOfflineAuthorizationLease,
  rememberDatabaseAccessSession,
  rememberOfflineAuthorizationLease,
} from './offline-lease-bookkeeping';
import { isOwnProductMutation } from './own-product-mutations';
import { pageRequestFragment } from './page-request';
import { currentScopedIdentity, lumatraOutageAccountContext } from './scoped-identity';
import { provide } from './services';
import { captureProductDraftContext, catalogBackupContext, restoreProductDraftContext } from './work-contexts';

/** The sign-in page goes on with what the fragment asks for, such as the binding of a computer. */
function openSignInPage({ signedOut = false, reauth = false } = {}): void {
  if (signedOut) location.replace('/login');
  else location.assign(`/login${reauth ? '?reauth=1' : ''}${location.hash || pageRequestFragment('open')}`);
}

/** From here on the page can talk to the server and to the store's database host. */
export function startApi(): void {
  provide({
    api,
    openSignInPage,
    isOwnProductMutation,
    databaseRequestRoute,
    mobilePostingAuthorizationContext,
    mobilePostingAuthorization,
    clearResourceScopedAccessState,
    recordCatalogReadFailure,
    currentScopedIdentity,
    catalogBackupContext,
    captureProductDraftContext,
    restoreProductDraftContext,
    activeOfflineAuthorizationLease,
    rememberDatabaseAccessSession,
    rememberOfflineAuthorizationLease,
  });
  window.lumatraApi = api;
  window.currentScopedIdentity = currentScopedIdentity;
  window.lumatraOutageAccountContext = lumatraOutageAccountContext;
  window.labelAccountContext = lumatraOutageAccountContext;
  bindDatabaseAccessRevocationListener();
}
