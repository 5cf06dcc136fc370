/*
 * Drives the stock history dialog through its buttons, while the test itself answers or fails each
 * recorded request. That lets replies arrive late or out of turn.
 */
import { beforeEach, expect, test } from 'vitest';
import { element } from '../../ui/page-under-test';
import { barcode, openPanels, type PanelsUnderTest } from '../panels-under-test';
import { startInventoryHistory } from './history';
import dialogHtml from './history.html?raw';

let page: PanelsUnderTest;
const dialog = (): HTMLDialogElement => element('#posInventoryHistoryDialog');
const status = (): string => element('#posInventoryHistoryStatus').textContent;
const rows = (): string[][] =>
  [...element('#posInventoryHistoryBody').children].map((row) => [...row.children].map((cell) => cell.textContent));
const open = (): void => element('#openPosInventoryHistory').click();
const filter = (direction: string): void => element(`[data-inventory-direction="${direction}"]`).click();
const change = (delta: number, reason: string) => ({ changed_at: '2024-03-05T10:11:12-03:00', delta, reason });

// The dialog's markup has to be in the page before the start, which looks up the buttons once to
// attach its listeners.
beforeEach(() => {
  page = openPanels();
  document.body.insertAdjacentHTML('beforeend', dialogHtml);
  startInventoryHistory();
});

test('the changes of the stock are read on demand and filtered by their direction', async () => {
  open();
  expect(page.requests[0]?.path).toBe(`/api/pos-products/${barcode}/inventory-changes`);
  await page.requests[0]?.answer({ items: [change(1234.5, '进货'), change(-2, '<b>破损</b>')], notes: ['不含销售'] });
  // The markup in the second reason has to come out as plain text, not as a bold element.
  expect(rows()).toEqual([
    ['2024-03-05 10:11', '进货', '+1.234,5'],
    ['2024-03-05 10:11', '<b>破损</b>', '-2'],
  ]);
  // Filtering works on the reply already held: the next request, index 1, is the one made by
  // reopening.
  filter('decrease');
  expect([rows().length, status()]).toEqual([1, '不含销售']);
  dialog().close();
  open();
  // Before the second answer arrives, the old rows are gone and the filter is back on all.
  expect([rows(), element('[data-inventory-direction="all"]').ariaPressed]).toEqual([[], 'true']);
  await page.requests[1]?.answer({ items: [change(-2, '破损')], notes: ['不含销售'] });
  // The only change is -2, so nothing is left, and the message for that stands before the server's
  // note.
  filter('increase');
  expect(status()).toBe('没有符合条件的库存变动 · 不含销售');
});

test('a reply that comes after the dialog was closed is dropped, a failure is told', async () => {
  open();
  dialog().close();
  open();
  // The dialog is open again for the same product, so only the replaced controller tells that this
  // answer belongs to the first opening.
  await page.requests[0]?.answer({ items: [change(1, '旧')], notes: [] });
  expect(rows()).toEqual([]);
  await page.requests[1]?.fail(new Error('网络断开'));
  expect(status()).toBe('读取失败：网络断开');
});
