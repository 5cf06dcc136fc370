/*
 * Runs the table, its settings, the idle state and the sales summary together against a small
 * page. Requests and the phone's product copy are replaced by mocks, while state, storage and
 * markup are real and set up anew before each test. The tests check the drawn text as well as the
 * calls that were made.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SalesDetailLine, SalesDetails } from '../../../contract/sales';
import type { ScopedIdentity } from '../../core/identity';
import type { ApiOptions } from '../../core/requests/options';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import { salesState } from '../state';
import { readSalesDetailsTablePreferences } from './preferences';
import { loadSalesDetailsSummary } from './product-sales';
import { startDetails } from './start';
import { renderSalesDetailsTable } from './table';
import { renderSalesDetailsTableSettingsForm, saveSalesDetailsTablePreferencesFromForm } from './table-settings';

/** On a page that has no cards for the sold lines. */

const api = vi.fn(async (_path: string, _options?: ApiOptions) => ({
  today: { quantity: 3 },
  last_30_days: { quantity: 90 },
}));
/**
 * Knows a single product; null for other barcodes makes the table fall back to the line's own
 * name.
 */
const readCopy = vi.fn((barcode: string) => (barcode === '77912' ? { barcode, name: 'Leche entera' } : null));
const details = (...items: Partial<SalesDetailLine>[]): SalesDetails => ({ items }) as SalesDetails;
/**
 * Formatted amounts may contain no-break spaces, which are turned into ordinary ones so that
 * expected texts can be typed plainly.
 */
const texts = (selector: string): string[] =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent.replace(/\u00a0/g, ' '));

beforeEach(() => {
  vi.clearAllMocks();
  // Arrangements are kept in storage, so one saved by an earlier test would change the columns of
  // the next.
  localStorage.clear();
  document.body.innerHTML = `
    <input id="salesDetailsStart" value="2026-03-01"><input id="salesDetailsEnd" value="2026-03-04">
    <b id="salesDetailsToday"></b><b id="salesDetails30Days"></b><span id="salesDetailsPage"></span><button id="salesDetailsNext"></button>
    <div><table id="salesDetailsTable"><colgroup id="salesDetailsColgroup"></colgroup><thead id="salesDetailsHeader"></thead><tbody id="salesDetailsBody"></tbody></table></div>
    <form id="salesDetailsTableSettingsForm"><input name="header_font_size"><input name="body_font_size"><div id="salesDetailsColumnSettingsRows"></div></form>`;
  // A deep copy keeps what a test changes in nested values out of the initial state.
  Object.assign(state, structuredClone(salesState));
  provide({
    api: api as never,
    currentScopedIdentity: () => ({ account_key: '1' }) as ScopedIdentity,
    androidProductBackupResource: () => ({ id: '7' }) as never,
    readOfflineProductBackup: readCopy as never,
  });
  // Comes after the markup, because the settings bind their listeners to elements that must
  // already be there.
  startDetails();
});

test('names each line as the phone’s copy does, and asks it once for a product', () => {
  const line = { barcode: '77912', product_name: 'LECHE', specification: '1', unit: 'L', line_amount: 1234.5 };
  renderSalesDetailsTable(details(line, line, { barcode: '5', product_name: '<b>Pan</b>' }));
  expect(texts('[data-sales-key="name"]')).toEqual(['Leche entera', 'Leche entera', '<b>Pan</b>']);
  expect(texts('tr:first-child [data-sales-key="line_amount"]')).toEqual(['$ 1.234,50']);
  // Three lines lead to two reads, as the repeated barcode is answered from memory. That memory
  // belongs to the module and outlasts beforeEach, so a test that counts reads needs barcodes no
  // earlier test has asked for.
  expect(readCopy.mock.calls).toEqual([
    ['77912', { preview: true }],
    ['5', { preview: true }],
  ]);
});

test('without a search says what to do, and for which days', () => {
  // Lines are drawn first, so that the reset has something to replace.
  renderSalesDetailsTable(details({ barcode: '5' }));
  services.resetSalesDetailsIdleState();
  expect(element('#salesDetailsBody').textContent).toBe(
    '请输入或扫描具体商品后，查询该商品2026-03-01 至 2026-03-04销量',
  );
  expect([state.salesDetailsData, element<HTMLButtonElement>('#salesDetailsNext').disabled]).toEqual([null, true]);
});

test('keeps the columns as they were arranged', () => {
  renderSalesDetailsTableSettingsForm();
  const rows = element('#salesDetailsColumnSettingsRows');
  const field = (name: string): HTMLInputElement => element(`[name="${name}"]`);
  // With no column ticked, saving must throw.
  for (const tick of rows.querySelectorAll<HTMLInputElement>('[type="checkbox"]')) tick.checked = false;
  expect(saveSalesDetailsTablePreferencesFromForm).toThrow('至少');
  field('column_visible_quantity').checked = true;
  field('column_label_quantity').value = '件数';
  // Moving the row in the document is enough, since saving takes the order from there.
  rows.prepend(element('[data-column-key="quantity"]'));
  saveSalesDetailsTablePreferencesFromForm();
  expect(readSalesDetailsTablePreferences().columns[0]).toMatchObject({ key: 'quantity', label: '件数' });
  expect(texts('#salesDetailsHeader th')).toEqual(['件数']);
});

// Digits in the search are used without their spaces, whatever was found. Words need a single
// distinct barcode among the lines: 1 and 1 count as one, while 1 and 2 leave no code, so nothing
// is requested and the dashes stay.
test.each([
  ['779 12', [{ barcode: '1' }, { barcode: '2' }], '77912'],
  ['leche', [{ barcode: '1' }, { barcode: '1' }], '1'],
  ['leche', [{ barcode: '1' }, { barcode: '2' }], null],
])('%s found in %j asks how much was sold of %s', async (text, items, code) => {
  await loadSalesDetailsSummary(details(...items), text);
  expect(api.mock.calls.map(([path]) => path)).toEqual(code ? [`/api/pos-products/${code}/sales`] : []);
  expect(texts('b')).toEqual(code ? ['3', '90'] : ['—', '—']);
});
