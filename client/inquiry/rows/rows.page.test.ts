/*
 * Tries the product table in a real browser, with its style sheets, since heights, focus and
 * marked text are part of what is checked. One page is opened for all tests, and some of the
 * shared state is set back before each. A test puts rows into the state with show, acts through
 * clicks or press, and then reads the rows on screen or the barcodes gathered in page.opened.
 */
import { beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { page as screen } from 'vitest/browser';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import '../panel.css';
import './table.css';
import '../columns/widths.css';
import './table-phone.css';
import type { InquiryRow } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame } from '../../ui/page-under-test';
import { type OpenInquiry, openInquiry, product, products } from '../inquiry-under-test';
import { renderedMarketRows } from './rows';

let page: OpenInquiry;
beforeAll(async () => {
  // The width matters: below 761px openSelectedMarketProduct refuses, and Enter would open
  // nothing.
  await screen.viewport(1280, 800);
  page = openInquiry();
});
beforeEach(() => {
  // Emptied in place, so that it stays the same array the page holds.
  page.opened.length = 0;
  Object.assign(state, {
    marketSelectedBarcode: null,
    marketSort: undefined,
    marketSearchMode: 'keyword',
    batchRetailEditMode: false,
  });
  state.inquiryTablePreferences = null;
});

/**
 * The rows must be in the state before the redraw, which reads them from there.
 */
function show(...rows: InquiryRow[]): void {
  state.marketSearchRows = rows;
  services.renderMarketSearchRows();
}

/**
 * The default row is looked up at each call, so it is the first row after the latest redraw.
 */
const cell = (key: string, row = renderedMarketRows()[0]): HTMLElement => element(`[data-column-key="${key}"]`, row);
/**
 * Answers false when a handler took the key, because dispatchEvent reports a prevented default
 * that way; this needs cancelable.
 */
const press = (key: string, target: Element = document.body): boolean =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
const selected = () =>
  renderedMarketRows()
    .filter((row) => row.ariaSelected === 'true')
    .map((row) => row.dataset.barcode);

it.each([
  '<img src=x onerror="document.title=1">"\'&amp;',
  '🍎👩‍👩‍👧 Manzana 🇦🇷',
  'حليب كامل الدسم ‮1L‬ خبز',
  'Leche'.padEnd(200, ' entera larga vida'),
  'x'.repeat(200),
])('a name is shown as it is written and leaves the table as it was: %s', (name) => {
  show(product('1', { name: 'Pan' }), product('2', { name }));
  const rows = renderedMarketRows();
  const names = rows.map((row) => element('.market-product-name', row));
  expect(names[1]?.textContent).toBe(name);
  // No child elements means that the name with the img tag stayed text and was not read as markup.
  expect(names[1]?.childElementCount).toBe(0);
  // Equal heights show that even a name of 200 characters doesn't wrap, and equal left edges below
  // that it doesn't push the price column aside.
  expect(rows.map((row) => row.offsetHeight)).toEqual([38, 38]);
  const [first, second] = rows.map((row) => cell('retail_price', row).getBoundingClientRect().left);
  expect(first).toBe(second);
});

it.each<[key: string, product: Partial<InquiryRow>, expected: string]>([
  ['retail_price', { retail_price: 1234.5 }, '$ 1.234,50'],
  ['retail_price', {}, '—'],
  ['specification', { specification: '1500.50' }, '1.500,5'],
  ['stock', { stock: 1234.5 }, '1.234,5'],
  ['tax_rate', { tax_rate: 10.5 }, '10,5%'],
  ['profit_percent', { profit_percent: 33.333 }, '33,33%'],
  ['promotion_info', { promotion_start_quantity: 3, promotion_price: 1000 }, '满 3 件，优惠价 $ 1.000,00'],
  [
    'promotion_info',
    { promotion_info: '第二件半价', promotion_start_quantity: 3, promotion_price: 1000 },
    '第二件半价',
  ],
  ['unit', { unit: '' }, '—'],
])('the cell %s of %j says %s', (key, changes, expected) => {
  // A template accepts a table row on its own; most other elements would drop the tr and td tags
  // while parsing.
  const row = document.createElement('template');
  row.innerHTML = services.marketRowHtml(product('1', changes), services.readInquiryTablePreferences(), false, false);
  const text = row.content.querySelector(`[data-column-key="${key}"]`)?.textContent;
  // Non-breaking spaces are made plain, so that the expected texts can be typed with ordinary
  // ones.
  expect(text?.replaceAll('\u00a0', ' ')).toBe(expected);
});

it('rows that say the same stay when others come and go', () => {
  show(...products(3));
  const [, second] = renderedMarketRows();
  show(product('2'), product('9'));
  expect(renderedMarketRows().map(({ dataset }) => dataset.barcode)).toEqual(['2', '9']);
  // Compares the element itself, not its text: the row of product 2 must have been kept and moved
  // up, not made again.
  expect(renderedMarketRows()[0]).toBe(second);
});

it('an empty list says so across the whole table', () => {
  show();
  const [message] = element<HTMLTableSectionElement>('#marketSearchBody').rows;
  expect(message?.textContent).toContain('没有找到商品');
  expect(message?.cells[0]?.colSpan).toBe(6);
});

describe('the keyboard', () => {
  it('goes through the products to either end, and Enter opens the chosen one', () => {
    show(...products(3));
    // With nothing chosen, the step up counts from behind the end: 3 - 1 is index 2, product 3.
    // The step down would reach index 3 and is held at 2. The next step up gives index 1, product
    // 2, which Enter opens.
    press('ArrowUp');
    expect(selected()).toEqual(['3']);
    press('ArrowDown');
    expect(selected()).toEqual(['3']);
    press('ArrowUp');
    expect(press('Enter')).toBe(false);
    expect(page.opened).toEqual(['2']);
  });

  it('opens the row that was chosen last, also from within the table', () => {
    show(...products(2));
    cell('name').focus();
    // The focus moves along with the chosen row, so the active element is asked for again before
    // each key. The first step down chooses product 1, the second product 2.
    press('ArrowDown', document.activeElement ?? undefined);
    press('ArrowDown', document.activeElement ?? undefined);
    press('Enter', document.activeElement ?? undefined);
    // Both key handlers see this Enter; a single entry shows that the second one stood back.
    expect(page.opened).toEqual(['2']);
  });

  it('leaves a list of choices its keys', () => {
    show(...products(2));
    state.marketSelectedBarcode = '1';
    // True means that no handler took the key, so the select can use it itself.
    expect(press('ArrowDown', element('#priceStoreSelect'))).toBe(true);
    expect(state.marketSelectedBarcode).toBe('1');
  });

  it('rests while a dialog is open', () => {
    show(...products(2));
    const dialog = element<HTMLDialogElement>('#posProductEditor');
    dialog.showModal();
    expect(press('ArrowDown')).toBe(true);
    dialog.close();
    expect(selected()).toEqual([]);
  });
});

it('a press on a row opens its product, once', async () => {
  show(...products(2));
  cell('name', renderedMarketRows()[1]).click();
  await nextFrame();
  expect([page.opened, selected()]).toEqual([['2'], ['2']]);
});

it('a code that is marked to be copied opens nothing', async () => {
  show(...products(2));
  const code = cell('barcode', renderedMarketRows()[1]);
  getSelection()?.selectAllChildren(code);
  code.click();
  getSelection()?.removeAllRanges();
  expect(page.opened).toEqual([]);
  // The same cell is pressed again without a marked text, which shows that the marking alone had
  // held back the first click.
  code.click();
  await nextFrame();
  expect(page.opened).toEqual(['2']);
});

it('while products are chosen for a common price, only their names can be pressed, and nothing opens', async () => {
  state.batchRetailEditMode = true;
  show(...products(2));
  // The press on the barcode must do nothing; the one on the name chooses product 1.
  cell('barcode').click();
  cell('name').click();
  await nextFrame();
  expect([...state.batchSelectedBarcodes]).toEqual(['1']);
  expect(page.opened).toEqual([]);
  expect(renderedMarketRows()[0]?.className).toContain('batch-retail-selected');
  // Space on the focused check takes the choice back. That also leaves the set empty, which
  // beforeEach doesn't do.
  element<HTMLElement>('.batch-retail-check').focus();
  press(' ', document.activeElement ?? undefined);
  expect([...state.batchSelectedBarcodes]).toEqual([]);
});
