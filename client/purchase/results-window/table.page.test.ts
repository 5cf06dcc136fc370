/*
 * Runs the results table in a page with real layout: cell texts, which rows can be opened, drawing
 * while scrolling, the keyboard path into a product and back, and the marks on visited links. One
 * table body and one start serve all tests, because window.ts keeps its table, rows and drawn
 * range in module variables. Tests that need rows in the page call `show` first, which replaces
 * those of the test before. Only `localStorage` and the mock's calls are reset in between.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { PurchaseResultRow } from '../../../contract/purchase';
import { provide } from '../../core/services';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import { groups } from '../results-offers/price-tiers';
import type { PurchaseTableRow } from '../services';
import { editableBarcode } from './product-edit';
import { rowsHtml } from './rows';
import { startResultsWindow } from './start';
import { createVisitStore } from './visits';
import { show } from './window';

/**
 * An ordinary offer that `fields` overrides; id 1 gets barcode 7790000000001.
 */
const row = (id: number, fields: object = {}): PurchaseResultRow =>
  ({
    id,
    match_barcode: String(7790000000000 + id),
    database_name: `Yerba ${id}`,
    retail_price: 1300,
    product_profit_percent: 30,
    unit_price: 900,
    min_quantity: 1,
    price_tiers: [],
    ...fields,
  }) as unknown as PurchaseResultRow;

const editPurchaseProduct = vi.fn(async () => true);
const cells = (): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>('#resultsBody [data-purchase-column="database_name"]'),
];
const press = (key: string): boolean =>
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })) ??
  false;

beforeAll(() => {
  // Has to precede `startResultsWindow`, which asks for the host once to choose its listeners.
  pretendHost('VarnoWindows/1.0');
  // `table-wrap` and `pa-page` on one element make it the scroller at any window width.
  document.body.innerHTML = `
    <div class="table-wrap pa-page" style="height:400px;overflow:auto"><table><tbody id="resultsBody"></tbody></table></div>
    <p id="purchaseResultsStatus"></p><dialog id="posProductEditor"></dialog>`;
  window.LumatraAppBridge = { editPurchaseProduct, notice: vi.fn() } as never;
  provide({ notice: vi.fn() });
  startResultsWindow();
});
beforeEach(() => {
  localStorage.clear();
  editPurchaseProduct.mockClear();
});

test.each<[key: string, row: object, expected: string]>([
  ['ean', { display_code: '', ean: '', supplier_key: 'LU19' }, 'LU19'],
  ['specification', { specification: '0.500' }, '0,5'],
  ['specification', { specification: '6 x 354 ml' }, '6 x 354 ml'],
  ['retail_price', { retail_price: 1234.5 }, '$ 1.234,50'],
  ['cost_change_percent', { cost_change_percent: 12.345 }, '+12,35%'],
  ['cost_change_percent', { cost_change_percent: 0 }, '0,00%'],
  ['cost_change_percent', { cost_change_percent: -3 }, '-3,00%'],
  ['markup', { markup: -0.004 }, '0%'],
  ['markup', { markup: 12.5 }, '1250%'],
  ['stock', { stock_unknown: true, in_stock: true }, '未说明'],
  ['stock', { in_stock: false }, '缺货'],
  ['min_quantity', { min_quantity: 0 }, '—'],
  ['store_stock', { store_stock: '1234.56789' }, '1.234,5679'],
  ['store_stock', {}, '—'],
  ['total_fee_percent', { total_fee_percent: 1021.456 }, '1021,46%'],
  ['source', { product_url: 'https://ejemplo.test/1', source_page: '12' }, '第 12 页'],
  ['source', { product_url: '/demo/1' }, '查看'],
  ['source', { product_url: '//ejemplo.test/1' }, '无链接'],
  ['source', { product_url: 'javascript:alert(1)' }, '无链接'],
  ['database_name', { database_name: '<img src=x onerror=alert(1)>' }, '<img src=x onerror=alert(1)>'],
  ['database_name', { _hasPriceTiers: true, _tierCondition: { quantity: 12, label: '' } }, 'Yerba 1≥ 12 件'],
  ['database_name', { result_status: '价格异常', _hasPriceTiers: true }, 'Yerba 1价格异常'],
  ['database_name', { database_name: '', supplier_name: 'YERBA X 500' }, 'YERBA X 500'],
  ['database_name', { _tierChild: true, _tierCondition: { quantity: 12, label: 'Bulto' } }, '↳ 满 12 件 · Bulto'],
  ['retail_price', { _tierChild: true }, ''],
])('the cell %s of %j says "%s"', (key, fields, expected) => {
  // A template takes bare `<tr>` elements, which a `<div>` would drop while parsing.
  const template = document.createElement('template');
  template.innerHTML = rowsHtml([row(1, fields) as PurchaseTableRow]);
  const cell = template.content.querySelector(`[data-purchase-column="${key}"]`);
  // `\s` also matches no-break spaces, so the expected texts can use plain ones.
  expect(cell?.textContent.replace(/\s/g, ' ')).toBe(expected);
});

// Spaces around a barcode are cut; a dash for a name, 33 digits or letters rule the product out.
test.each([
  [{ database_name: 'Yerba', match_barcode: ' 779 ' }, '779'],
  [{ database_name: '—', match_barcode: '779' }, ''],
  [{ database_name: 'Yerba', match_barcode: '1'.repeat(33) }, ''],
  [{ database_name: 'Yerba', match_barcode: 'LU19' }, ''],
])('%j can be opened as "%s"', (product, barcode) => {
  expect(editableBarcode(product)).toBe(barcode);
});

test('of ten thousand rows a few dozen are in the page; those that stay keep their focus', async () => {
  show(groups(Array.from({ length: 10_000 }, (_, index) => row(index + 1))), { editableBarcode });
  await nextFrame();
  const box = element('.table-wrap');
  const first = cells()[5];
  first?.focus();
  const rowHeight = first?.offsetHeight ?? 0;
  // A redraw here would start at row 12 - 10 = 2, so the row at index 5 has to stay the same
  // element.
  box.scrollTop = rowHeight * 12;
  await nextFrame();
  expect(document.activeElement).toBe(first);
  box.scrollTop = rowHeight * 9000;
  await nextFrame();
  const { top } = box.getBoundingClientRect();
  // Index 9000 holds id 9001; 2 pixels allow for rounding.
  const atTop = cells().find((cell) => Math.abs(cell.getBoundingClientRect().top - top) < 2);
  expect(atTop?.textContent).toBe('Yerba 9001');
  // With rows 48 high, 400 shows 9 of them, and 22 more make 31.
  expect(cells().length).toBeLessThan(60);
  show(groups([row(1)]), { editableBarcode });
  expect([box.scrollTop, cells().length]).toEqual([0, 1]);
});

test('the keyboard leads into a product, once, and back to its row', async () => {
  show(groups([row(1), row(2, { database_name: '' }), row(3)]), { editableBarcode });
  cells()[0]?.focus();
  press('Enter');
  // Comes while the first opening is still awaited and must be ignored.
  press('Enter');
  // `aria-busy` was set during the press, so null means that the opening has ended and the close
  // listener is attached.
  await vi.waitFor(() => expect(cells()[0]?.ariaBusy).toBeNull());
  expect(editPurchaseProduct.mock.calls).toEqual([['7790000000001']]);
  // Without this the focus could still be on the cell and prove nothing.
  (document.activeElement as HTMLElement | null)?.blur();
  element('dialog').dispatchEvent(new Event('close'));
  expect(document.activeElement).toBe(cells()[0]);
  // Row 2 has no shop name and is skipped.
  press('ArrowDown');
  press('Enter');
  expect(editPurchaseProduct).toHaveBeenLastCalledWith('7790000000003');
});

test('opened pages are marked, and stay so on this device', () => {
  // Same address, but page 3 against none: two keys, so only the first link is marked.
  show(groups([row(1, { product_url: '/p/1', source_page: '3' }), row(2, { product_url: '/p/1' })]), {});
  const links = [...document.querySelectorAll<HTMLElement>('[data-pa-source-key]')];
  // A middle click arrives as `auxclick`, not `click`.
  links[0]?.dispatchEvent(new MouseEvent('auxclick', { button: 1, bubbles: true }));
  expect(links.map(({ textContent, ariaLabel }) => [textContent, ariaLabel])).toEqual([
    ['已查看', '已查看，打开价目表第 3 页'],
    ['查看', '打开供应商的商品页'],
  ]);
  expect(createVisitStore(localStorage).has(links[0]?.dataset.paSourceKey ?? '')).toBe(true);
  // Holds text that isn't JSON and refuses writing, yet `mark` has to answer false instead of
  // throwing.
  const full = {
    getItem: () => 'no list',
    setItem: () => {
      throw new Error('full');
    },
  };
  expect([createVisitStore(full).mark('a'), createVisitStore(null).mark('a')]).toEqual([false, false]);
});
