/*
 * Switches the main page between its areas and provides that through `services`, together with the
 * report of a failed load. A tab with an entry in `areas` is handed over whole to its opener,
 * `outage` opens a dialog over the panel on screen, and other tabs are marked, shown and loaded
 * here. The checkout and the resumed catalogue read look at the panel on screen again after
 * waiting, since the user may have moved on.
 */
import { connectionErrorText, isAbortError } from '../connection-errors';
import { holdCurrent } from '../current';
import { $ } from '../dom';
import { isAndroidFullCatalogMode, isAndroidInquiryClient } from '../host/mode';
import { provide, services } from '../services';
import { state } from '../state';
import { holdOpenTargets } from './area-openers';
import { checkoutDeniedText, ensureDatabaseConnectionBeforeCheckout } from './checkout-gate';
import { loadVisiblePanel } from './panel-loading';
import {
  isPanelShown,
  markAccountButton,
  markTab,
  setSubpageDetailShell,
  showBars,
  shownPanelId,
  showPanel,
} from './shown-area';

const areas: Partial<Record<string, () => Promise<void>>> = {
  management: () => services.openManagement('profile'),
  team: () => services.openTeam('staff'),
  results: () => services.openPurchase('results'),
  sales: () => services.openSales('documents'),
  tools: () => services.openTools(),
};

/**
 * `load: false` matters only for the tabs shown here: the checkout and the area openers return
 * before it is read.
 */
async function switchTab(tab: string, { load = true } = {}): Promise<void> {
  // Read before `showPanel` changes it, because the lines below need to know whether the tab is
  // really a new one.
  const shown = shownPanelId();
  if (shown !== tab) services.stopBarcodeScanner();
  if (tab === 'outage') return openCheckout(shown);
  const openArea = areas[tab];
  if (openArea) return openArea();

  holdOpenTargets();
  markTab(tab);
  // Without arguments this hides the sub-tab bars of all areas.
  showBars();
  showPanel(tab);
  markAccountButton(tab === 'account');
  setSubpageDetailShell(false);
  if (tab === 'priceSearch') {
    window.VarnoAndroidInquiryFocus?.enter(shown !== tab);
    services.returnCursorToSearch();
  }
  if (load) await services.loadVisiblePanel(tab);
}

/** The checkout is a dialog: the page below it stays. */
async function openCheckout(shown: string): Promise<void> {
  state.startTabOpened = true;
  // A button that isn't in the page counts as permitted; only a disabled one forbids.
  const isPermitted = (): boolean => !$<HTMLButtonElement>('.tab[data-tab="outage"]')?.disabled;
  if (!isPermitted()) {
    services.notice(checkoutDeniedText, true);
    return;
  }
  // Handed to the check and asked once more after it: by then another panel may be shown or the
  // button disabled.
  const isWanted = (): boolean => shownPanelId() === shown && isPermitted();
  if ((await services.ensureDatabaseConnectionBeforeCheckout(isWanted)) && isWanted()) {
    await window.OutageCheckout?.open();
  }
}

/**
 * On the Android inquiry client an aborted load is no failure to report: the price search is
 * resumed, other tabs stay silent.
 */
function handleTabLoadFailure(tab: string, error: unknown): void {
  if (!isAndroidInquiryClient() || !isAbortError(error)) reportTabFailure(error);
  else if (tab === 'priceSearch') void resumeInterruptedCatalog();
}

function reportTabFailure(error: unknown): void {
  services.notice(`页面加载失败：${connectionErrorText(error)}`, true);
}

/** A phone that was put away during a read ends it; what is missing is read when the user looks at it. */
async function resumeInterruptedCatalog(): Promise<void> {
  const isLookedAt = (): boolean => document.visibilityState === 'visible' && isPanelShown('priceSearch');
  if (!isAndroidFullCatalogMode() || !isLookedAt()) return;
  // Taken before the read, so that a late error is reported only while the same catalogue scope
  // still holds.
  const isCurrent = holdCurrent(() => services.androidCatalogScope());
  try {
    await services.resumeAndroidCatalogRead();
  } catch (error) {
    if (!isAbortError(error) && isCurrent() && isLookedAt()) reportTabFailure(error);
  }
}

export function provideTabNavigation(): void {
  provide({ switchTab, loadVisiblePanel, handleTabLoadFailure, ensureDatabaseConnectionBeforeCheckout });
}
