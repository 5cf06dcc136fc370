/*
 * Opens areas of the app in a test frame and checks what is then visible and remembered: panels,
 * bars, active tabs, the targets in the state and the class of the body. Further tests follow the
 * loading behind it, which may fail, end after the user has left, or wait for a program that isn't
 * there yet. Loaders are replaced by mocks, so each test decides when they succeed or fail.
 */
import { expect, test, vi } from 'vitest';
import { areaReady, provideLater } from '../../../core/later-areas';
import { startClickDispatcher } from '../../../core/navigation/click-dispatcher';
import { provide, services } from '../../../core/services';
import { state } from '../../../core/state';
import { element, nextFrame } from '../../../ui/page-under-test';
import { openFrame, shownBars, shownPanels } from './frame-under-test';

declare const __RELEASE_VERSION__: string;

/**
 * vi.mock is moved above the imports, so the mock it hands out has to be created up there too; a
 * plain constant wouldn't be set yet.
 */
const loadOnDemand = vi.hoisted(() => vi.fn());
vi.mock('../../../core/on-demand', () => ({ loadOnDemand }));

const active = (selector: string): (string | undefined)[] =>
  [...document.querySelectorAll(`${selector}.active`)].map((element) => element.textContent?.trim());

test('an area shows its tab, its bar, the page asked for and nothing of the area before', async () => {
  openFrame();
  // Opened first so that there is something to leave behind: salesTarget has to be null once the
  // rate is open.
  await services.openSales('details');
  await services.openRate('cny');
  expect(shownPanels()).toEqual(['renminbiRate']);
  expect(shownBars()).toEqual(['toolsSubnav', 'rateSubnav']);
  expect(active('.management-subnav:not(.hidden) button')).toEqual(['汇率', '人民币']);
  expect([state.salesTarget, state.rateTarget]).toEqual([null, 'cny']);
  expect(document.body.className).toBe('subpage-detail-active');

  // Without loading, the switch still has to clear the rate's target, its bars and the class of
  // the body.
  await services.switchTab('labels', { load: false });
  expect([shownPanels(), shownBars(), state.rateTarget]).toEqual([['labels'], [], null]);
  expect(document.body.className).toBe('');
});

test.each<[string, () => Promise<void>, keyof typeof services]>([
  ['sales documents', () => services.openSales(), 'loadSalesTarget'],
  ['the peso rate', () => services.openRate(), 'refreshExchangeRate'],
  ['devices and accounts', () => services.openTeam(), 'loadStaffWorkspace'],
  ['suppliers', () => services.openPurchase('pdfCatalogs'), 'loadPdfCatalogs'],
])('%s load once while they stay open, and again after a failure', async (_, open, loader) => {
  // The first call fails and later ones succeed. Three openings therefore make two loads: the
  // failed one and its repeat, while the third finds the page already loaded.
  const load = vi.fn().mockRejectedValueOnce(new Error('连接中断')).mockResolvedValue(undefined);
  openFrame({ [loader]: load });
  await expect(open()).rejects.toThrow('连接中断');
  await open();
  await open();
  expect(load).toHaveBeenCalledTimes(2);
});

test('an account without any right to purchases lands on the database page of the settings', async () => {
  openFrame();
  // With all three features off, the purchase tab gives way to the settings, and no purchase
  // target may stay behind.
  const features = { purchase_analysis: false, purchase_management: false, supplier_management: false };
  state.dashboard = JSON.parse(JSON.stringify({ features, stores: [] }));
  await services.switchTab('results');
  expect([shownPanels(), state.managementTarget, state.purchaseTarget]).toEqual([['settings'], 'system', null]);
});

test('the purchase analysis opens inside the tools, with a bar of its own', async () => {
  openFrame();
  await services.openRate();
  await services.openPurchase('pdfCatalogs');
  expect([shownPanels(), shownBars()]).toEqual([['pdfCatalogs'], ['toolsSubnav', 'purchaseSubnav']]);
  // The tools are the only active tab in the sidebar, though the page belongs to purchases.
  expect(active('.sidebar .tab')).toEqual([expect.stringContaining('工具')]);
  expect(active('.management-subnav:not(.hidden) button')).toEqual(['采购', '供应商']);
});

test('the scale labels open inside the tools', async () => {
  openFrame();
  await services.openTools('scaleTracking');
  expect([shownPanels(), shownBars()]).toEqual([['scaleTracking'], ['toolsSubnav']]);
  expect(active('.sidebar .tab')).toEqual([expect.stringContaining('工具')]);
});

test('whoever has gone on to another page is not told there that the one before could not be read', async () => {
  const notice = vi.fn();
  // Keeps the reject function of each load, so the test chooses the moment of failure.
  const failing: ((reason: Error) => void)[] = [];
  const loadStaffWorkspace = (): Promise<undefined> => new Promise((_, reject) => failing.push(reject));
  openFrame({ notice, loadStaffWorkspace });
  startClickDispatcher();
  const press = (tab: string): void => element(`.tab[data-tab="${tab}"]`).click();
  const fail = async (): Promise<void> => {
    // A press returns no promise, so this waits until exactly one load is pending. Taking it off
    // the list lets the next round count from one again.
    await vi.waitFor(() => expect(failing).toHaveLength(1));
    failing.pop()?.(new Error('连接中断'));
    // Gives the failure time to reach the notice before the test looks.
    await nextFrame();
  };
  press('team');
  press('overview');
  await fail();
  expect(notice).not.toHaveBeenCalled();
  // The same failure while the user stays on the page has to be told, which shows that the silence
  // above came from moving on.
  press('team');
  await fail();
  expect(notice).toHaveBeenCalledWith('页面加载失败：连接中断', true);
});

test('a page whose program was missing opens by itself once it has come, unless the user has gone on', async () => {
  const loadSalesTarget = vi.fn(async () => {});
  const release = __RELEASE_VERSION__;
  const program = { release, markup: [], start: () => provide({ loadSalesTarget }) };
  // The first attempt fails and every later one delivers the program, whose start provides the
  // real loader.
  loadOnDemand.mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValue(program);
  openFrame();
  Object.assign(services, { scopedCapabilityRuntime: { apply: () => {} } });
  provideLater('sales', 'loadSalesTarget');
  await expect(services.openSales('tax-invoices')).rejects.toThrow('没有加载成功');
  await areaReady('sales');
  // The loader ran once, with the page asked for at first, and the test made no second call to
  // open it.
  expect([loadSalesTarget.mock.calls, state.salesTarget]).toEqual([[['tax-invoices']], 'tax-invoices']);

  // Only this failure is added; the successful result set above still answers the attempt after
  // it.
  loadOnDemand.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  provideLater('purchase', 'loadPdfCatalogs');
  await expect(services.openPurchase('pdfCatalogs')).rejects.toThrow('没有加载成功');
  // The user goes elsewhere before the program has come, so its arrival mustn't bring the purchase
  // page to the front.
  await services.switchTab('priceSearch', { load: false });
  await areaReady('purchase');
  expect(shownPanels()).toEqual(['priceSearch']);
});
