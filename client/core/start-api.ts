/*
 * Hands functions of the bridge, requests, rights, sessions and sign-in areas to the shared
 * services record, so that code such as the client's start can call services.api without importing
 * it. Four functions are set on window, and the listener for revoked database access is bound
 * last, when all of these are in place.
 */
import { captureProductDraftContext, catalogBackupContext, restoreProductDraftContext } from './bridge/work-contexts';
import { api } from './requests/api';
import { recordCatalogReadFailure } from './requests/catalog-read-failure';
import { isOwnProductMutation } from './requests/own-product-mutations';
import {
  currentScopedIdentity,
  labelAccountContext,
  lumatraOutageAccountContext,
  teamPanelScope,
} from './rights/scoped-identity';
import { provide } from './services';
import { bindDatabaseAccessRevocationListener, clearResourceScopedAccessState } from './sessions/access-revocation';
import { mobilePostingAuthorization, mobilePostingAuthorizationContext } from './sessions/access-session';
import { databaseRequestRoute } from './sessions/database-route';
import {
  activeOfflineAuthorizationLease,
  rememberDatabaseAccessSession,
  rememberOfflineAuthorizationLease,
} from './sessions/lease-bookkeeping';
import { openSignInPage } from './sign-in/leaving';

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
    teamPanelScope,
    catalogBackupContext,
    captureProductDraftContext,
    restoreProductDraftContext,
    activeOfflineAuthorizationLease,
    rememberDatabaseAccessSession,
    rememberOfflineAuthorizationLease,
  });
  // Code that reads these names from window finds them from here on. The outage and label contexts
  // aren't among the services provided above, so this is where they are handed out.
  window.lumatraApi = api;
  window.currentScopedIdentity = currentScopedIdentity;
  window.lumatraOutageAccountContext = lumatraOutageAccountContext;
  window.labelAccountContext = labelAccountContext;
  bindDatabaseAccessRevocationListener();
}
