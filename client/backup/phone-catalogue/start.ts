/*
 * Publishes the phone catalogue to the rest of the program at startup. The read budget and the
 * reference lists become globals on the window, while the scope, loading and refresh functions go
 * into the shared services, through which the copy's reader reaches them without importing them.
 */
import { isAndroidApp } from '../../core/host/mode';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { provide } from '../../core/services';
import { loadAndroidOfflineCatalog } from './copy-read';
import { androidCatalogConnectionFailure } from './failures';
import { loadAndroidOnlineCatalog } from './online-read';
import { createAndroidReadBudget } from './read-budget';
import { applyReferenceMutation, readCategories, readSuppliers, refreshReferences } from './reference-lists';
import { readReference } from './reference-read';
import {
  cachedReference,
  followCatalogConnection,
  isDenied,
  referenceContext,
  rememberReference,
} from './reference-scope';
import { refreshAndroidCatalog, resumeAndroidCatalogRead, scheduleAndroidCatalogNavigationRefresh } from './refresh';
import {
  androidCatalogAvailable,
  androidCatalogScope,
  canPreviewAndroidCatalogBackup,
  catalogBackupScopeKey,
  catalogFoundationResource,
} from './scope';

/** The shop's whole catalogue in the phone's memory, and the lists that belong to it on every device. */
export function startPhoneCatalogue(): void {
  // Whether a product is being edited is passed as a function, so the budget can ask at the moment
  // it matters instead of keeping the answer from startup.
  window.VarnoAndroidReadBudget = createAndroidReadBudget({ editing: () => isAndroidApp() && isEditorOpen() });
  window.VarnoCatalogReference = {
    context: referenceContext,
    cached: cachedReference,
    remember: rememberReference,
    read: readReference,
    categories: readCategories,
    suppliers: readSuppliers,
    refreshAll: refreshReferences,
    isDenied,
    applyMutation: applyReferenceMutation,
  };
  followCatalogConnection();
  provide({
    androidCatalogScope,
    androidCatalogAvailable,
    androidCatalogConnectionFailure,
    canPreviewAndroidCatalogBackup,
    loadAndroidOfflineCatalog,
    loadAndroidOnlineCatalog,
    refreshAndroidCatalog,
    resumeAndroidCatalogRead,
    scheduleAndroidCatalogNavigationRefresh,
    catalogFoundationResource,
    catalogBackupScopeKey,
    // The scope is part of the storage key, so categories of one scope are never found under
    // another.
    catalogCategoryKey: (scope) => `varnoCatalogCategories:v1:${scope}`,
  });
}
