/*
 * Draws the inquiry table with a faked catalogue and checks what the supplier cells show and how
 * often the links are read. `showColumns` chooses the visible columns, `draw` moves the clock and
 * redraws, and `reads` counts the requests so far. The clock runs on from one `draw` to the next
 * within a test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { purchasePaths } from '../../../contract/purchase';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { type OpenInquiry, openInquiry, product, settled } from '../inquiry-under-test';
import { readInquiryTablePreferences } from './preferences-store';

let page: OpenInquiry;
let scope = 0;
const relation = (barcode: string, supplier_name: string, item_code: string) => ({ barcode, supplier_name, item_code });

beforeEach(() => {
  // Only `Date` is faked, so timers and promises go on running while a test waits for the page.
  vi.useFakeTimers({ toFake: ['Date'] });
  // The cache of links lives in its module and outlasts a test. A new scope makes it start empty,
  // without an old reading or pause.
  scope += 1;
  page = openInquiry({ posProductMetadataCacheKey: () => `scope ${scope}` });
  state.marketSearchRows = [product('1', { supplier_name: 'Propio' }), product('2')];
});
afterEach(() => {
  vi.useRealTimers();
});

function showColumns(...keys: string[]): void {
  const preferences = readInquiryTablePreferences();
  for (const column of preferences.columns) column.visible = ['name', ...keys].includes(column.key);
  state.inquiryTablePreferences = preferences;
}

async function draw(afterSeconds = 0): Promise<(string | null)[]> {
  vi.setSystemTime(Date.now() + afterSeconds * 1000);
  services.renderMarketSearchRows();
  await settled();
  return [...document.querySelectorAll('td[data-column-key="supplier_name"]')].map(({ textContent }) => textContent);
}
const reads = () => page.catalogue.to(purchasePaths.suppliers).length;

it('are filled from one reading of all links, which holds for a minute', async () => {
  page.catalogue.answer(purchasePaths.suppliers, {
    relations: [relation('1', 'Norte', 'A1'), relation('1', '', 'A2'), relation('', 'Nadie', '')],
  });
  showColumns('supplier_name');
  expect(await draw()).toEqual(['Norte / —', '—']);
  // 59 seconds are still within the minute; the 2 after them make 61, so the links are read again.
  await draw(59);
  expect(reads()).toBe(1);
  await draw(2);
  expect(reads()).toBe(2);
});

it('cost no reading while they are hidden', async () => {
  showColumns('unit');
  await draw();
  expect(reads()).toBe(0);
});

it('say what the rows know when the reading fails, which is said once and tried again after a pause', async () => {
  page.catalogue.answer(purchasePaths.suppliers, new Error('断线'));
  showColumns('supplier_name');
  expect(await draw()).toEqual(['Propio', '—']);
  // The pause after a failure is 30 seconds: at 29 nothing is read or said, at 31 the next attempt
  // starts.
  await draw(29);
  expect([reads(), page.said]).toEqual([1, ['供应商资料没有读取成功：断线']]);
  await draw(2);
  expect(reads()).toBe(2);
});
