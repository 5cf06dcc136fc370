/*
 * Builds the main page's tab bars with empty panels beneath them, so that moving between areas can
 * be tested without the areas. Services that the areas would offer are given do-nothing replies
 * first; the real area openers, tab navigation and back navigation are then set up on top of them.
 * A test passes its own services to openFrame and afterwards reads which panels and bars are
 * showing.
 */
import { vi } from 'vitest';
import { startBackNavigation } from '../../../core/back-key/back';
import type { ScopedIdentity } from '../../../core/identity';
import { coreState } from '../../../core/initial-state';
import { provideAreaOpeners } from '../../../core/navigation/area-openers';
import { provideTabNavigation } from '../../../core/navigation/tabs';
import { provide, type Services } from '../../../core/services';
import { beginState, state } from '../../../core/state';
import { databaseState } from '../../../database/state';
import { defaultTablePreferences } from '../../../inquiry/columns/columns';
import { inquiryState } from '../../../inquiry/state';
import { salesState } from '../../../sales/state';
import subtabs from '../subtabs.html?raw';
import tabs from '../tabs.html?raw';

/**
 * The resource is "7", the same as in the database connection that openFrame sets. The sole
 * permission is checkout_sale, so a test that needs more must provide another identity.
 */
export const identity: ScopedIdentity = {
  account_key: '1',
  store_id: '',
  resource_id: '7',
  device_id: 'd',
  permission_version: '1',
  lease_id: 'l',
  lease_valid: true,
  permissions: ['checkout_sale'],
  offline_lease: null,
};

const nothing = (): void => {};
const done = async (): Promise<void> => {};

/** Areas with nothing in them. */
const quietAreas: Partial<Services> = {
  usingChosenDatabaseBackup: () => false,
  databaseBackupReadOnly: () => false,
  databaseBackupChoice: () => null,
  renderAndroidProductBackup: nothing,
  renderDatabaseAccess: nothing,
  readChangedCounts: done,
  generateDatabasePairing: async () => null,
  openComputerBindingFromClient: async () => false,
  schedulePosStatusRefresh: nothing,
  stopBarcodeScanner: nothing,
  returnCursorToSearch: nothing,
  closeInquiryList: () => false,
  runInquirySearch: done,
  showProductsAtStart: done,
  restoreInquirySearchMode: () => null,
  readInquiryTablePreferences: () => defaultTablePreferences(false),
  applyInquiryTablePreferences: nothing,
  currentWindowsMarketLoadKey: () => '',
  applyPosShortcutSettings: nothing,
  restorePosRecentSalesEditor: () => false,
  requireOnlinePriceChange: () => true,
  loadSalesTarget: done,
  readSalesDocumentsTablePreferences: () => null,
  readSalesDetailsTablePreferences: () => null,
  renderSalesDocumentsTable: nothing,
  renderSalesDetailsTable: nothing,
  renderSelectedSalesDocument: nothing,
  refreshExchangeRate: done,
  refreshYuanRate: done,
  loadAccount: done,
  loadAccountTerminals: done,
  loadStaffWorkspace: async () => undefined,
  invalidateTeamPanelViews: nothing,
  loadClientVersionInfo: async () => undefined,
};

/**
 * The overview panel is missing from this list because openFrame writes it separately, as the one
 * that starts active.
 */
const panels =
  'priceSearch salesDocuments salesDetails pdfCatalogs dolarHoy renminbiRate scaleTracking labels settings'.split(' ');

/** For tests: the main page's frame with nothing in it, connected, its areas answering as told. */
export function openFrame(answers: Partial<Services> = {}): { said: string[] } {
  const sections = panels.map((id) => `<section class="tab-panel" id="${id}"></section>`);
  document.body.innerHTML = `${tabs}${subtabs}${sections.join('')}
    <section class="tab-panel active" id="overview"></section><button id="headerAccountButton"></button>`;
  document.body.className = '';
  // The object itself stays, since the modules hold on to it; only its fields go, and beginState
  // fills them afresh from the starting values of four areas.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  beginState(coreState, databaseState, inquiryState, salesState, {
    databaseAccess: JSON.parse('{"resources":[]}'),
    databaseConnection: { mode: 'lan', label: '', reason: '', resource_id: '7' },
    databaseDetectionPending: false,
  });
  const said: string[] = [];
  provide(quietAreas);
  provideAreaOpeners();
  provideTabNavigation();
  startBackNavigation();
  // The test's own services are spread last, so they win over notice, the identity and the
  // database access given here. A test that replaces notice will find said empty.
  provide({
    notice: (message) => said.push(message),
    currentScopedIdentity: () => identity,
    loadDatabaseAccess: vi.fn(async () => null),
    ...answers,
  });
  return { said };
}

/**
 * The ids come in document order, and more than one may be listed, so a test also notices an old
 * panel that stayed active beside the new one. Right after the markup is written this would be
 * just "overview".
 */
export const shownPanels = (): string[] => [...document.querySelectorAll('.tab-panel.active')].map(({ id }) => id);
/**
 * A bar counts as shown when it lacks the hidden class; no stylesheet is consulted.
 */
export const shownBars = (): string[] =>
  [...document.querySelectorAll('.management-subnav:not(.hidden)')].map(({ id }) => id);
