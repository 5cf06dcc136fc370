/*
 * Chooses and runs the loader for the panel on screen. Settings pages are loaded by their target,
 * other panels by their name, with readWithShop around the call.
 */
import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../host/mode';
import { areaReady } from '../later-areas';
import { services } from '../services';
import { state } from '../state';
import { databaseAccessFor, settingsPages } from './settings-pages';
import { activateSettingsPanel } from './settings-pane';
import { readWithShop } from './shop-needed';

/** Loads what the panel on screen shows; fails with its loader's error. */
export async function loadVisiblePanel(panel: string, target: string | null = null): Promise<void> {
  // A panel's own loader comes first, then a settings page of that name; with neither, nothing is
  // loaded.
  if (panel === 'settings') await loadSettingsPage(target);
  else await readWithShop(panel, () => (panelLoaders[panel] ?? settingsPages[panel]?.load)?.());
}

const panelLoaders: Partial<Record<string, () => unknown>> = {
  overview: () => services.readChangedCounts(),
  scaleTracking: () => window.VarnoScaleTracking?.activate(),
  results: async () => {
    // The results wait for the runs; if those fail, they aren't requested.
    await services.loadResultRuns();
    await services.loadResults();
  },
  priceSearch: loadInquiry,
  promotions: () => services.showPromotionsPage(),
  pdfCatalogs: () => services.loadPdfCatalogs(),
  labels: () => areaReady('labels'),
  salary: () => services.loadSalaryAdjustmentHistory(),
  // All three start together, and the first failure is the one reported.
  account: () =>
    Promise.all([services.loadAccount(), services.loadAccountTerminals(), databaseAccessFor('account-open')]),
};

async function loadInquiry(): Promise<void> {
  if (isAndroidFullCatalogMode()) return services.scheduleAndroidCatalogNavigationRefresh();
  if (!inquirySearchIsBlank() || hasWindowsList()) return;
  await services.runInquirySearch();
}

/**
 * Spaces alone count as blank, and so does a page without these inputs.
 */
export function inquirySearchIsBlank(): boolean {
  const inputs = document.querySelectorAll<HTMLInputElement>('#globalSearchInput, #windowsInquiryInput');
  return [...inputs].every((input) => !input.value.trim());
}

/** The desktop holds the whole list, or is reading it. */
function hasWindowsList(): boolean {
  // A list read under another key doesn't count, nor does an empty key.
  return (
    isWindowsFullCatalogMode() &&
    state.marketFullLoadKey !== '' &&
    state.marketFullLoadKey === services.currentWindowsMarketLoadKey() &&
    (state.marketAllRows.length > 0 || state.marketFullLoadPromise !== null)
  );
}

async function loadSettingsPage(page: string | null): Promise<void> {
  // Without a page, whatever is shown stays as it is.
  if (!page) return;
  activateSettingsPanel(page);
  await settingsPages[page]?.load();
}
