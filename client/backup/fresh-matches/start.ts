import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { applyAndroidCatalogQuery } from './catalogue-query';
import { resumeAndroidFreshQuery, startAndroidFreshQuery } from './fresh-query';
import { hasActiveAndroidMissingProductPrompt, rememberAndroidMissingProductPrompt } from './missing-product';
import { createAndroidCatalogWrites } from './saved-products';
import { openAndroidBackupProduct, searchAndroidCatalog, searchAndroidProductBackup } from './search';

/** The phone's searches: what its list finds, and what the database adds to that. */
export function startFreshMatches(): void {
  window.VarnoAndroidCatalogWrites = createAndroidCatalogWrites();
  provide({
    applyAndroidCatalogQuery,
    startAndroidFreshQuery,
    resumeAndroidFreshQuery,
    searchAndroidCatalog,
    searchAndroidProductBackup,
    openAndroidBackupProduct,
    rememberAndroidMissingProductPrompt,
    hasActiveAndroidMissingProductPrompt,
    rememberAndroidCatalogWrite: (row) => {
      window.VarnoAndroidCatalogWrites?.remember(services.androidCatalogScope(), row);
      // What the database said before the save no longer counts.
      state.androidFreshAbort?.abort();
      Object.assign(state, { androidFreshPendingKey: null, androidFreshResult: null });
    },
  });
}
