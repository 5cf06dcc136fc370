import { captureProductDraftContext, catalogBackupContext, restoreProductDraftContext } from './bridge/work-contexts';
import { api } from './requests/api';
import { recordCatalogReadFailure } from './requests/catalog-read-failure';
import { isOwnProductMutation } from './requests/own-product-mutations';
import { currentScopedIdentity, lumatraOutageAccountContext } from './rights/scoped-identity';
import { provide } from './services';
import { bindDatabaseAccessRevocationListener, clearResourceScopedAccessState } from './sessions/access-revocation';
import { mobilePostingAuthorization, mobilePostingAuthorizationContext } from './sessions/access-session';
import { databaseRequestRoute } from './sessions/database-route';
import {
  activeOfflineAuthorizationLease,
  rememberDatabaseAccessSession,
  rememberOfflineAuthorizationLease,
} from './sessions/lease-bookkeeping';
import { pageRequestFragment } from './sign-in/page-request';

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
