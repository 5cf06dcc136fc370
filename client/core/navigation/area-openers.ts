/*
 * Opens the pages of the settings, team, purchase, tools, rate and sales areas. An opener
 * typically turns the wanted name into a target, records it in the shared state, remembers it in
 * storage, marks the bars, shows the panel and only then loads its content. The target has to be
 * in the state before loading starts, because loadOrForget compares against it when a load fails.
 * Openers hand over to one another through the services, so provideAreaOpeners has to run before
 * any of them is used.
 */
import { isAndroidInquiryClient } from '../host/mode';
import { openOnceLoaded } from '../later-areas';
import { showFailure } from '../requests/show-failure';
import { provide, services } from '../services';
import { type AppState, state } from '../state';
import { writeText } from '../storage';
import { managementTarget, panelOf } from './settings-pages';
import { activateSettingsPanel } from './settings-pane';
import { readWithShop } from './shop-needed';
import {
  isPanelShown,
  markAccountButton,
  markSubTab,
  markTab,
  type SubNavigation,
  setSubpageDetailShell,
  showBars,
  shownPanelId,
  showPanel,
} from './shown-area';
import { type FeatureFlags, purchaseTarget, rateTarget, salaryTarget, salesTarget } from './sub-targets';

/** Where the last page of each area is kept. */
const rememberedIn: Record<SubNavigation | 'salary', string> = {
  settings: 'varno-settings-tab',
  purchase: 'varno-purchase-tab',
  sales: 'varno-sales-tab',
  rate: 'varno-rate-tab',
  salary: 'varno-salary-tab',
  team: 'varno-team-tab',
  tools: 'varno-tools-tab',
};

/**
 * The state fields that tell which page is open. They belong to one area at a time; a salary page
 * sets two of them, as it is also a page of the team.
 */
type TargetField = 'managementTarget' | 'purchaseTarget' | 'rateTarget' | 'salaryTarget' | 'teamTarget' | 'salesTarget';
type OpenTargets = Pick<AppState, TargetField>;

const ratePanels = { ars: 'dolarHoy', cny: 'renminbiRate', 'ars-cny': 'pesoYuanRate' } as const;
const salesPanels = {
  documents: 'salesDocuments',
  details: 'salesDetails',
  categories: 'salesCategories',
  'tax-invoices': 'taxInvoices',
} as const;

/**
 * Only the area on screen has a page open. Who goes there while the page starts, be it by a scan, isn't taken to the start
 * tab any more.
 */
export function holdOpenTargets(open: Partial<OpenTargets> = {}): void {
  // A field added to TargetField but forgotten here fails to compile, so no old target can stay
  // behind unnoticed.
  const none = {
    managementTarget: null,
    purchaseTarget: null,
    rateTarget: null,
    salaryTarget: null,
    teamTarget: null,
    salesTarget: null,
  } satisfies OpenTargets;
  // Later arguments win: with { rateTarget: 'cny' } that field ends as 'cny' and the other five as
  // null.
  Object.assign(state, none, open, { startTabOpened: true });
}

/** After a failed load the page counts as not open, so that opening it again tries anew. */
async function loadOrForget<Field extends TargetField>(field: Field, load: () => Promise<unknown>): Promise<void> {
  // Both are read before the wait, to tell afterwards whether the user is still on the page that
  // failed.
  const target = state[field];
  const panel = shownPanelId();
  try {
    await load();
  } catch (error) {
    // Whoever has gone to another page meanwhile has changed the field, and that newer value must
    // survive.
    if (state[field] === target) Object.assign(state, { [field]: null });
    // The second try is dropped when another panel is on screen or the field is set again.
    // Otherwise the target is put back first and the load goes through loadOrForget once more, so
    // a second failure is handled like the first. Nobody awaits this try, hence its own
    // showFailure.
    openOnceLoaded(error, () => {
      if (shownPanelId() !== panel || state[field]) return;
      Object.assign(state, { [field]: target });
      loadOrForget(field, load).catch(showFailure);
    });
    throw error;
  }
}

/**
 * Until the dashboard is there, no feature counts as set.
 */
function features(): FeatureFlags {
  return state.dashboard?.features ?? {};
}

async function openManagement(wanted = 'profile'): Promise<void> {
  if (wanted === 'staff') return services.openTeam('staff');
  const target = managementTarget(wanted);
  const panel = panelOf(target);
  // The panel alone proves nothing, as several pages share 'settings'. The target alone is cleared
  // by a failed load, so such a page passes this test and loads again.
  if (isPanelShown(panel) && state.managementTarget === target) return;

  holdOpenTargets({ managementTarget: target });
  writeText(rememberedIn.settings, target);
  markTab('management');
  showBars('settings');
  markSubTab('settings', target);
  showPanel(panel);
  markAccountButton(target === 'profile');
  setSubpageDetailShell(true);
  if (panel === 'settings') activateSettingsPanel(target);
  await loadOrForget('managementTarget', () => services.loadVisiblePanel(panel, target));
}

/**
 * Shared by the staff, cashier and salary pages, which all sit in the team's bar.
 */
function activateTeamNavigation(target: string): void {
  writeText(rememberedIn.team, target);
  markTab('team');
  showBars('team');
  markSubTab('team', target);
}

function activateToolsNavigation(target: string): void {
  writeText(rememberedIn.tools, target);
  markTab('tools');
  showBars('tools');
  markSubTab('tools', target);
}

/**
 * Salary pages and cashiers have openers of their own; any other name, even an unknown one, ends
 * at the staff page.
 */
async function openTeam(wanted = 'staff'): Promise<void> {
  if (wanted === 'adjustment' || wanted === 'payroll') return services.openSalary(wanted);
  if (wanted === 'cashiers') return openCashiers();
  // Settings pages use this panel too, but opening one clears teamTarget, so coming back from
  // there isn't taken for an open staff page.
  if (isPanelShown('settings') && state.teamTarget === 'staff') return;
  holdOpenTargets({ teamTarget: 'staff' });
  activateTeamNavigation('staff');
  showAreaPanel('settings');
  activateSettingsPanel('staff');
  await loadOrForget('teamTarget', () => services.loadStaffWorkspace());
}

/**
 * There is no test for an open page here, so each call loads the cashiers again.
 */
async function openCashiers(): Promise<void> {
  holdOpenTargets({ teamTarget: 'cashiers' });
  activateTeamNavigation('cashiers');
  showAreaPanel('legacyCashiers');
  await loadOrForget('teamTarget', () => services.loadCashiers());
}

async function openSalary(wanted = 'adjustment'): Promise<void> {
  const target = salaryTarget(wanted);
  // teamTarget is set as well because the page belongs to the team's bar, while loadOrForget below
  // watches salaryTarget.
  holdOpenTargets({ teamTarget: target, salaryTarget: target });
  writeText(rememberedIn.salary, target);
  activateTeamNavigation(target);
  showAreaPanel(target === 'payroll' ? 'payroll' : 'salary');
  if (target === 'payroll') await window.VarnoPayroll?.activate();
  // Without it the saved adjustments would never be read; it does nothing once they are there.
  else await loadOrForget('salaryTarget', () => services.loadVisiblePanel('salary'));
}

async function openPurchase(wanted = 'results'): Promise<void> {
  const target = purchaseTarget(wanted, features());
  // Without a purchase page to show under the current features, the 'system' settings page opens
  // instead.
  if (!target) return services.openManagement('system');
  const panel = panelOf(target);
  if (isPanelShown(panel) && state.purchaseTarget === target) return;

  holdOpenTargets({ purchaseTarget: target });
  writeText(rememberedIn.purchase, target);
  // The purchase analysis is one of the tools, with pages of its own.
  markTab('tools', 'results');
  showBars('tools', 'purchase');
  markSubTab('tools');
  markSubTab('purchase', target);
  showAreaPanel(panel);
  if (panel === 'settings') activateSettingsPanel(target);
  await loadOrForget('purchaseTarget', () => services.loadVisiblePanel(panel, target));
}

/**
 * The keys serve as panel ids too: openTools shows the panel of the same name before it calls the
 * function.
 */
const toolPages: Partial<Record<string, () => unknown>> = {
  boxCalculator: () =>
    window.LumatraBoxCalculator?.activate(isAndroidInquiryClient() ? { mode: 'multiply' } : undefined),
  calendar: () => window.VarnoCalendar?.activate(),
  priceTableImport: () => window.LumatraPriceTableImport?.activate(),
  productRisk: () => window.LumatraProductRisk?.activate(),
};

async function openTools(wanted = 'rate'): Promise<void> {
  if (wanted === 'salary') return services.openTeam('adjustment');
  if (wanted === 'scaleTracking') {
    // Loading is left to the last step of this branch, after the bar and the detail shell are set.
    await services.switchTab('scaleTracking', { load: false });
    activateToolsNavigation('scaleTracking');
    setSubpageDetailShell(true);
    return services.loadVisiblePanel('scaleTracking');
  }
  const activate = toolPages[wanted];
  // 'rate' has no entry above, so it lands here like any unknown name, and openRate falls back to
  // 'ars'.
  if (!activate) return services.openRate();
  // Tools have no target field, so all are cleared, and a tool is activated anew at each opening.
  holdOpenTargets();
  activateToolsNavigation(wanted);
  showAreaPanel(wanted);
  await activate();
}

/**
 * Same keys as ratePanels, so one target picks both panel and loader: 'cny' shows renminbiRate and
 * calls refreshYuanRate.
 */
const refreshRate = {
  ars: () => services.refreshExchangeRate(),
  cny: () => services.refreshYuanRate(),
  'ars-cny': () => services.refreshCrossRate(),
};

async function openRate(wanted = 'ars'): Promise<void> {
  const target = rateTarget(wanted);
  const panel = ratePanels[target];
  if (isPanelShown(panel) && state.rateTarget === target) return;
  holdOpenTargets({ rateTarget: target });
  writeText(rememberedIn.rate, target);
  activateToolsNavigation('rate');
  // Has to follow activateToolsNavigation, whose own showBars call doesn't name the rate bar.
  showBars('tools', 'rate');
  markSubTab('rate', target);
  showAreaPanel(panel);
  await loadOrForget('rateTarget', refreshRate[target]);
}

async function openSales(wanted = 'documents', { preserveDocuments = false } = {}): Promise<void> {
  const target = salesTarget(wanted, features());
  const panel = salesPanels[target];
  // A page whose load failed is on screen too, but not open: it loads again.
  const wasOpen = isPanelShown(panel) && state.salesTarget === target;
  // wasOpen must be read before this line, which sets the very target it compares. An open page
  // still has its marks and panel set again; only the loading is skipped.
  holdOpenTargets({ salesTarget: target });
  writeText(rememberedIn.sales, target);
  markTab('sales');
  showBars('sales');
  markSubTab('sales', target);
  showAreaPanel(panel);
  if (wasOpen) return;
  if (target === 'details') window.VarnoSalesDetailCards?.enter();
  if (target === 'documents' && isAndroidInquiryClient() && !preserveDocuments) services.resetAndroidSalesDocuments();
  await loadOrForget('salesTarget', () => readWithShop(panel, () => services.loadSalesTarget(target)));
}

/**
 * For pages outside the management area. openManagement does these steps itself, since its profile
 * page marks the account button.
 */
function showAreaPanel(panel: string): void {
  showPanel(panel);
  markAccountButton(false);
  setSubpageDetailShell(true);
}

/**
 * openCashiers isn't provided; it is reached through openTeam('cashiers').
 */
export function provideAreaOpeners(): void {
  provide({
    openManagement,
    openTeam,
    openSalary,
    openPurchase,
    openTools,
    openRate,
    openSales,
    activateSettingsPanel,
    setSubpageDetailShell,
  });
}
