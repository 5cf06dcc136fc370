import { vi } from 'vitest';
import type { Services } from '../../core/services';
import { type OpenInquiry, openInquiry } from '../inquiry-under-test';
import { startHandheld } from './start';

/** For tests: whose products the terminal may show, and whether it works with the phone's copy of them. */
export const shop = { scope: 'shop', isCopyUsed: false };

/** For tests: the inquiry on a terminal with a scanner of its own. */
export function openTerminal(answers: Partial<Services> = {}): OpenInquiry {
  Object.assign(shop, { scope: 'shop', isCopyUsed: false });
  window.VarnoAndroid = { searchProductBackupProductsPage: () => '{}' };
  const page = openInquiry({
    host: 'VarnoAndroid/1.0.0',
    androidCatalogScope: () => shop.scope,
    androidCatalogAvailable: () => false,
    usingChosenDatabaseBackup: () => shop.isCopyUsed,
    refreshAndroidCatalog: vi.fn(async () => true),
    resetAndroidInquirySearchCategory: () => false,
    ...answers,
  });
  startHandheld();
  window.VarnoSunmiHandheld?.setEnabled(true);
  return page;
}
