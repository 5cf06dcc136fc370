import type { DatabaseAccessData } from '../../../contract/database';
import type { ConnectionTrigger } from '../../database/services';
import { connectionErrorText } from '../connection-errors';
import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../host/mode';
import { areaReady } from '../later-areas';
import { services } from '../services';
import { state } from '../state';
import { activateSettingsPanel } from './settings-pane';

/** Loads what the panel on screen shows; fails with its loader's error. */
export async function loadVisiblePanel(panel: string, target: string | null = null): Promise<void> {
  if (panel === 'settings') await loadSettingsPane(target);
  else await panelLoaders[panel]?.();
}

const panelLoaders: Partial<Record<string, () => unknown>> = {
  scaleTracking: () => window.VarnoScaleTracking?.activate(),
  results: async () => {
    await services.loadResultRuns();
    await services.loadResults();
  },
  priceSearch: loadInquiry,
  promotions: () => services.showPromotionsPage(),
  pdfCatalogs: () => services.loadPdfCatalogs(),
  referenceSources: () => services.loadReferenceSources(),
  labels: () => areaReady('labels'),
  salary: () => services.loadSalaryAdjustmentHistory(),
  account: () =>
    Promise.all([services.loadAccount(), services.loadAccountTerminals(), databaseAccessForPanel('account-open')]),
};

async function loadInquiry(): Promise<void> {
  if (isAndroidFullCatalogMode()) return services.scheduleAndroidCatalogNavigationRefresh();
  if (!inquirySearchIsBlank() || hasWindowsList()) return;
  await services.runInquirySearch();
}

export function inquirySearchIsBlank(): boolean {
  const inputs = document.querySelectorAll<HTMLInputElement>('#globalSearchInput, #windowsInquiryInput');
  return [...inputs].every((input) => !input.value.trim());
}

/** The desktop holds the whole list, or is reading it. */
function hasWindowsList(): boolean {
  return (
    isWindowsFullCatalogMode() &&
    state.marketFullLoadKey !== '' &&
    state.marketFullLoadKey === services.currentWindowsMarketLoadKey() &&
    (state.marketAllRows.length > 0 || state.marketFullLoadPromise !== null)
  );
}

async function loadSettingsPane(target: string | null): Promise<void> {
  if (target) activateSettingsPanel(target);
  switch (target) {
    case 'profile':
      await loadProfilePane();
      if (state.managementTarget === 'profile') activateSettingsPanel('profile');
      break;
    case 'system':
      await loadDatabasePane();
      break;
    case 'catalog':
      await Promise.all([areaReady('catalogue-settings'), databaseAccessForPanel('settings-catalog')]);
      break;
    case 'staff':
      await services.loadStaffWorkspace();
      break;
    case 'tutorial':
      await areaReady('tutorial');
      if (state.managementTarget === 'tutorial') window.VarnoTutorial?.activatePage();
      break;
    case 'crawler':
      await Promise.all([services.loadSchedules(), services.loadSavedSupplierIdentities()]);
      break;
    case 'history':
      await services.loadRuns();
      break;
  }
}

/** Without a connection the bar above says what is wrong; the page's own settings are there all the same. */
async function loadProfilePane(): Promise<void> {
  try {
    await Promise.all([services.loadAccount(), services.loadAccountTerminals(), services.loadClientVersionInfo()]);
  } catch (error) {
    if (!window.LumatraOffline?.isOffline) throw error;
  }
}

async function loadDatabasePane(): Promise<void> {
  // On the phone it closes the first card: later it would do so under the user's finger.
  areaReady('storage').catch(() => {});
  services.renderAndroidProductBackup();
  if (state.databaseAccess) services.renderDatabaseAccess(state.databaseAccess);
  services.loadAccount().catch((error: unknown) => {
    services.notice(`账号资料读取失败：${connectionErrorText(error)}`, true);
  });
  const access = await databaseAccessForPanel('settings-system');
  if (access && state.managementTarget === 'system') services.renderDatabaseAccess(access);
}

/** A pane opens without a connection too: the top bar says what is wrong with it. */
async function databaseAccessForPanel(trigger: ConnectionTrigger): Promise<DatabaseAccessData | null | undefined> {
  try {
    return await services.loadDatabaseAccess({ trigger });
  } catch {
    return null;
  }
}
