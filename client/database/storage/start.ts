import { withMarkup } from '../../core/later-markup';
import { provide, services } from '../../core/services';
import { startProgramCacheAudit } from '../storage-programs/start';
import { showStorageCard } from './card';
import { startNativeReports } from './source';

/** How much room the product takes on this device, and what of it can be deleted. */
export function start(): void {
  startNativeReports();
  const { renderDatabaseAccess } = services;
  const show = (): void => {
    showStorageCard();
    startProgramCacheAudit();
  };
  provide({
    renderDatabaseAccess(access) {
      renderDatabaseAccess(access);
      // Only then is it known whose computer this is.
      show();
    },
  });
  withMarkup('settings', show);
}
