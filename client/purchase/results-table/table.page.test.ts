/*
 * Runs the analysis table in a page dressed up as the Windows program and works it as a user
 * would, by pointer, arrow keys, head clicks and the settings dialog. The table is started once
 * and stays for the whole file, so the tests share its listeners, the dialog and the `current`
 * object. Before each test storage, settings and sort are put back and two rows are shown. Results
 * are read from the page, from storage and from the calls that reach the bridge.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { PurchaseResultRow } from '../../../contract/purchase';
import { state } from '../../core/state';
import { readJson } from '../../core/storage';
import '../../ui/columns/settings.css';
import '../../ui/look/components.css';
import '../../ui/look/tokens.css';
import '../results/table.css';
import '../results/panel.css';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import panel from '../results/panel.html?raw';
import { groups } from '../results-offers/price-tiers';
import { show } from '../results-window/window';
import { current } from './current';
import dialogMarkup from './dialog.html?raw';
import './panel.css';
import { defaults } from './settings';
import { startResultsTable } from './start';

const storageKey = 'varno.purchase-analysis-table.desktop.v1';
/**
 * Sorting counts as failed only when the promise rejects; the value it resolves to is not looked
 * at.
 */
const bridge = { sortPurchaseResults: vi.fn(async () => true), reloadPurchaseResults: vi.fn(async () => true) };

/**
 * What performance.now() returns in milliseconds. It moves only when a test moves it, so the pause
 * after a drag can be measured exactly.
 */
let clock = 0;

/**
 * The price tells cutting from rounding: 1234.56 without decimals must read 1.234, where rounding
 * would give 1.235. The sales figures are left out, which stands for a shop whose data isn't
 * there.
 */
const row = (id: number): PurchaseResultRow =>
  ({
    id,
    match_barcode: String(7790000000000 + id),
    database_name: `Yerba ${id}`,
    retail_price: 1234.56,
    product_profit_percent: 30,
    unit_price: 900,
    min_quantity: 1,
    price_tiers: [],
  }) as unknown as PurchaseResultRow;

const head = (key: string): HTMLElement => element(`th[data-purchase-column="${key}"]`);
const cell = (key: string): HTMLElement => element(`#resultsBody td[data-purchase-column="${key}"]`);
const edge = (key: string): HTMLElement => element(`[data-pa-resize="${key}"]`);
const label = (key: string): HTMLElement => element('.pa-header-label', head(key));
const message = (): string => element('.pa-table-message').textContent;
/**
 * Cells of columns that are switched off stay in the row as hidden ones, so they are dropped
 * before the order is compared.
 */
const shownKeys = (cells: Iterable<HTMLElement>): (string | undefined)[] =>
  [...cells].filter((each) => !each.hidden).map(({ dataset }) => dataset.purchaseColumn);
const field = (key: string, name: string): HTMLInputElement =>
  element(`[data-pa-key="${key}"] [data-pa-field="${name}"]`);

/**
 * The event must bubble, as the listeners sit on the table's head and not on the edge. Its button
 * is 0 by default, which is the only one that begins a drag.
 */
function press(type: string, target: HTMLElement, clientX: number): void {
  target.dispatchEvent(new PointerEvent(type, { clientX, pointerId: 1, bubbles: true, cancelable: true }));
}

/**
 * All three events come in one go, before any animation frame, so the final width has to come from
 * the last event and not from the move.
 */
function drag(key: string, distance: number, end = 'pointerup'): void {
  press('pointerdown', edge(key), 500);
  press('pointermove', edge(key), 500 + distance);
  press(end, edge(key), 500 + distance);
}

/**
 * Holds until the next beforeEach restores the mocks.
 */
function refuseStorage(): void {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
}

beforeAll(() => {
  // The host and the markup come first: startResultsTable returns without doing anything if it
  // finds no head and body, or on a desktop that isn't in full catalogue mode.
  pretendHost('VarnoWindows/1.0');
  document.body.innerHTML = `<section id="results" class="active">${panel}</section>${dialogMarkup}`;
  // The test's own events belong to no real pointer.
  Element.prototype.setPointerCapture = () => {};
  window.LumatraAppBridge = bridge as never;
  startResultsTable();
});

beforeEach(async () => {
  vi.restoreAllMocks();
  // More than the 400 ms for which clicks are swallowed after a drag, so a drag in one test can't
  // eat the clicks of the next.
  clock += 1000;
  vi.spyOn(performance, 'now').mockImplementation(() => clock);
  localStorage.clear();
  // Done before the rows are shown, because the change of rows makes the observer dress heads and
  // rows from these settings.
  Object.assign(current, { settings: defaults(), sort: null });
  show(groups([row(1), row(2)]), {});
  await nextFrame();
});

// Nothing is awaited between showing the row and focusing its name. The observer answers in a
// microtask, so its dressing meets a cell that already has the focus and must not lose it.
test('heads and rows stand in the order of the settings, also while one of the cells has the focus', async () => {
  const expected = current.settings.columns.filter(({ visible }) => visible).map(({ key }) => key);
  expect(shownKeys(element<HTMLTableRowElement>('#results thead tr').cells)).toEqual(expected);
  show(groups([row(3)]), {});
  const name = cell('database_name');
  name.tabIndex = 0;
  name.focus();
  await nextFrame();
  expect(shownKeys(element<HTMLTableRowElement>('[data-purchase-row-id]').cells)).toEqual(expected);
  expect(document.activeElement).toBe(name);
  expect([head('unit_price').offsetWidth, cell('unit_price').offsetWidth]).toEqual([120, 120]);
});

// The single cell has to span the visible columns only; counting hidden ones would make it too
// wide.
test('a message in place of rows is as wide as the columns that are shown', async () => {
  show([], {});
  await nextFrame();
  const shown = current.settings.columns.filter(({ visible }) => visible).length;
  expect(element<HTMLTableCellElement>('.pa-message td').colSpan).toBe(shown);
});

// The title keeps the whole amount while the cell shows it cut, so switching decimals on takes a
// new dressing and no new rows. A figure that is missing says so in its title, lest it be taken
// for 0.
test('decimals are cut, and come back without being read again', () => {
  const price = (): string => cell('retail_price').textContent.replace(/\s/g, ' ');
  expect([price(), cell('retail_price').title.replace(/\s/g, ' ')]).toEqual(['$ 1.234', '$ 1.234,56']);
  current.settings = { ...current.settings, showDecimals: true };
  window.VarnoPurchaseAnalysisSettings?.apply();
  expect(price()).toBe('$ 1.234,56');
  expect(cell('sales_60_days').title).toBe('本店资料暂不可用，不代表0');
});

// The first two go far past the limits and stop at the greatest and the least width; the third is
// plain addition, 120 + 60 = 180. What is stored must equal what is shown.
test.each([
  ['supplier_name', 5000, 1400],
  ['database_name', -5000, 300],
  ['unit_price', 60, 180],
])('the edge of %s, dragged by %i pixels, makes it %i wide', (key, distance, width) => {
  drag(key, distance);
  expect([head(key).offsetWidth, edge(key).ariaValueNow]).toEqual([width, String(width)]);
  expect(readJson(storageKey)).toEqual(current.settings);
});

// The second drag has already drawn 180 when new rows arrive and abandon it. The pointer that
// comes up afterwards finds no drag, so 120 stays and nothing is written to storage.
test('a drag that is cancelled, or overtaken by other rows, leaves the width as it was', async () => {
  drag('unit_price', 60, 'pointercancel');
  expect(head('unit_price').offsetWidth).toBe(120);
  press('pointerdown', edge('unit_price'), 500);
  press('pointermove', edge('unit_price'), 560);
  await nextFrame();
  expect(head('unit_price').offsetWidth).toBe(180);
  show(groups([row(3)]), {});
  await nextFrame();
  press('pointerup', edge('unit_price'), 560);
  expect(head('unit_price').offsetWidth).toBe(120);
  expect(readJson(storageKey)).toBeNull();
});

// Steps of 10 from 120: 130, 140, then back to 130. With storage refusing, the next step is shown
// as 140 and taken back at once.
test('the arrow keys widen and narrow a column; what the device cannot keep is taken back', () => {
  const pressKey = (key: string) =>
    edge('unit_price').dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  pressKey('ArrowRight');
  pressKey('ArrowRight');
  pressKey('ArrowLeft');
  expect(head('unit_price').offsetWidth).toBe(130);
  refuseStorage();
  pressKey('ArrowRight');
  expect(head('unit_price').offsetWidth).toBe(130);
  expect(message()).toContain('没有保存');
});

// Pressing the same head turns the direction round, and another column begins with ascending
// again. After a failure the shared state must agree with the arrow that is still shown.
test('heads sort up, then down; one that fails leaves the arrow where it was', async () => {
  const sorted = () =>
    [...document.querySelectorAll<HTMLElement>('th:not([aria-sort="none"])')].map(
      ({ dataset, ariaSort }) => `${dataset.purchaseColumn} ${ariaSort}`,
    );
  const seen: string[][] = [];
  for (const key of ['profit', 'profit', 'profit', 'markup']) {
    label(key).click();
    // The click itself puts up the progress message before anything is awaited, so an empty
    // message can't be left from before. It is emptied after the heads are dressed, so the arrows
    // are ready to be read.
    await vi.waitFor(() => expect(message()).toBe(''));
    seen.push(sorted());
  }
  expect(seen).toEqual([['profit ascending'], ['profit descending'], ['profit ascending'], ['markup ascending']]);
  bridge.sortPurchaseResults.mockRejectedValueOnce(new Error('网络中断'));
  label('profit').click();
  await vi.waitFor(() => expect(message()).toContain('网络中断'));
  expect([sorted(), state.purchaseResultsSort]).toEqual([['markup ascending'], { key: 'markup', direction: 'asc' }]);
});

// The drag ends at some time T and clicks count again from T + 400. Those at T and T + 399 are
// swallowed, the one at T + 401 sorts.
test('the click at the end of a drag does not sort', () => {
  bridge.sortPurchaseResults.mockClear();
  drag('unit_price', 60);
  label('cost_change_percent').click();
  clock += 399;
  label('cost_change_percent').click();
  expect(bridge.sortPurchaseResults).not.toHaveBeenCalled();
  clock += 2;
  label('cost_change_percent').click();
  expect(bridge.sortPurchaseResults).toHaveBeenCalledOnce();
});

// The cell loses its own title while the tip is up and has it back once apply hides the tip. The
// pattern turns odd spaces into plain ones but spares the line break between label and text.
test('the mouse is told the column and the whole text, a finger is not', () => {
  const tip = element('.pa-field-heading-hint');
  const enter = (pointerType: string) =>
    cell('retail_price').dispatchEvent(new PointerEvent('pointerover', { pointerType, bubbles: true }));
  enter('touch');
  expect(tip.hidden).toBe(true);
  enter('mouse');
  expect([tip.hidden, tip.textContent.replace(/[^\S\n]/g, ' ')]).toEqual([false, '本店售价\n$ 1.234,56']);
  expect(cell('retail_price').title).toBe('');
  window.VarnoPurchaseAnalysisSettings?.apply();
  expect([tip.hidden, cell('retail_price').title]).toEqual([true, expect.stringContaining('1.234,56')]);
});

// The new order is read from where the rows stand in the dialog. A font of 50 ends at 32 and a
// width of 20 at 300, and markup typed into a label must appear as text.
test('the dialog changes the table only when it is saved, and keeps sizes within their limits', () => {
  element('#purchaseAnalysisSettingsButton').click();
  expect(field('database_name', 'visible').disabled).toBe(true);
  field('unit_price', 'label').value = '<b>报价</b>';
  field('unit_price', 'fontSize').value = '50';
  field('database_name', 'width').value = '20';
  field('ean', 'visible').checked = true;
  element('[data-pa-key="ean"]').before(element('[data-pa-key="unit_price"]'));
  expect(label('unit_price').textContent).toContain('供货单价');
  element<HTMLFormElement>('#purchaseAnalysisSettingsDialog form').requestSubmit();
  expect(element<HTMLDialogElement>('#purchaseAnalysisSettingsDialog').open).toBe(false);
  expect(shownKeys(element<HTMLTableRowElement>('[data-purchase-row-id]').cells).slice(0, 3)).toEqual([
    'unit_price',
    'ean',
    'database_name',
  ]);
  expect(label('unit_price').textContent).toContain('<b>报价</b>');
  expect([getComputedStyle(cell('unit_price')).fontSize, head('database_name').offsetWidth]).toEqual(['32px', 300]);
  expect(bridge.reloadPurchaseResults).not.toHaveBeenCalled();
});

// Reset fills the form with 120 but touches neither table nor storage; closing the dialog drops
// it, and the dragged 180 stays.
test('the usual settings come back only once they are saved', () => {
  drag('unit_price', 60);
  const kept = localStorage.getItem(storageKey);
  element('#purchaseAnalysisSettingsButton').click();
  element('[data-pa-action="reset"]').click();
  expect(field('unit_price', 'width').value).toBe('120');
  element('[data-pa-action="close"]').click();
  expect([localStorage.getItem(storageKey), head('unit_price').offsetWidth]).toEqual([kept, 180]);
});

// The column is sorted by first, so hiding it has to clear the sort as well. The empty list shows
// that it was the only such figure visible by default.
test("without its column one of the shop's figures is neither sorted by nor asked for", async () => {
  label('sales_60_days').click();
  await vi.waitFor(() => expect(head('sales_60_days').ariaSort).toBe('ascending'));
  element('#purchaseAnalysisSettingsButton').click();
  field('sales_60_days', 'visible').checked = false;
  element<HTMLFormElement>('#purchaseAnalysisSettingsDialog form').requestSubmit();
  expect([current.sort, window.VarnoPurchaseAnalysisSettings?.getMetricFields()]).toEqual([null, []]);
  expect(bridge.reloadPurchaseResults).toHaveBeenCalledOnce();
});

// The form keeps the typed 200 for another try while the table stays at 120. The page outlives the
// test, so the dialog is closed at the end.
test('settings that the device cannot keep stay in the open dialog', () => {
  element('#purchaseAnalysisSettingsButton').click();
  field('unit_price', 'width').value = '200';
  refuseStorage();
  element<HTMLFormElement>('#purchaseAnalysisSettingsDialog form').requestSubmit();
  expect(element('.pa-settings-error').textContent).toContain('无法保存设置');
  expect([field('unit_price', 'width').value, head('unit_price').offsetWidth]).toEqual(['200', 120]);
  element('[data-pa-action="close"]').click();
});
