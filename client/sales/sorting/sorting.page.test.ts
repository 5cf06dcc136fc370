/*
 * Drives salesReportSort against a server played by read(), which cuts pages from rows and notes
 * each query in asked. beforeAnswer runs while a request is on its way, so a test can change the
 * rows, the shop or the filters at a chosen moment. The tests follow a list through the whole
 * read, page turns, the limit on length, changes on the way and a missing payment filter; the last
 * one presses the column keys and watches the loads they start.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { ApiOptions } from '../../core/requests/options';
import { element } from '../../ui/page-under-test';
import { salesReportSort } from './report-sort';
import { startSorting } from './start';

interface Row {
  receipt_no: string;
  sale_amount: number;
}

/** The newest receipts first; their amounts rise with their age, but for the last. */
const receipts = (count: number): Row[] =>
  Array.from({ length: count }, (_, index) => ({ receipt_no: `${count - index}`, sale_amount: (index + 1) % count }));

let rows: Row[] = [];
let scope = 'shop 1';
const asked: URLSearchParams[] = [];
let running = 0;
let mostAtOnce = 0;
let beforeAnswer = (_query: URLSearchParams): void => {};

async function read<Reply>(path: string, { signal }: ApiOptions): Promise<Reply> {
  const query = new URLSearchParams(path.split('?')[1]);
  asked.push(query);
  running += 1;
  mostAtOnce = Math.max(mostAtOnce, running);
  // Gives reads that start together the time to overlap; without it mostAtOnce could not rise
  // above 1.
  await Promise.resolve();
  running -= 1;
  // Comes before the signal is checked and the rows are cut, so both see the change.
  beforeAnswer(query);
  signal?.throwIfAborted();
  const [page, size] = [Number(query.get('page')), Number(query.get('page_size'))];
  const items = rows.slice((page - 1) * size, page * size);
  return { items, total: rows.length, page, page_size: size, payment_method: query.get('payment_method') } as Reply;
}

const query = (page = 1, more: Record<string, string> = {}) =>
  salesReportSort.query<{ items: Row[]; total: number; page: number; page_size: number }>(
    'documents',
    new URLSearchParams({ start_date: '2026-03-01', page: String(page), page_size: '20', ...more }),
    {},
    read,
    () => scope,
  );

const byAmount = { key: 'sale_amount', direction: 'desc' };

beforeEach(() => {
  document.body.innerHTML = `
    <form id="salesDocumentsFilters"><input></form>
    <div id="salesDocumentsSortControls"></div><p id="salesDocumentsSortStatus" hidden></p>`;
  // Setting the order also drops the rows kept from the test before.
  for (const kind of ['documents', 'details'] as const) salesReportSort.restore(kind, null);
  scope = 'shop 1';
  rows = receipts(1990);
  asked.length = 0;
  mostAtOnce = 0;
  beforeAnswer = () => {};
});

describe('a list in an order of its own', () => {
  test('is read whole once, at most three pages at a time, and then turned without that', async () => {
    salesReportSort.restore('documents', byAmount);
    const first = await query();
    expect([first.total, first.items.length, first.items[0]?.sale_amount]).toEqual([1990, 20, 1989]);
    // One request for the sorted page and four for 1990 rows at 500 each; page 1 goes alone, the
    // other three together.
    expect([asked.length, mostAtOnce]).toEqual([5, 3]);
    const second = await query(2);
    // The kept rows serve page 2, whose first amount is 1989 - 20 = 1969; the sixth request
    // confirms the total.
    expect([second.page, second.items[0]?.sale_amount, asked.length]).toEqual([2, 1969, 6]);
    const beyondTheLast = await query(500);
    expect([beyondTheLast.page, beyondTheLast.items.length]).toEqual([100, 10]);
  });

  test('comes page by page in the server’s order when it is too long for a phone', async () => {
    // One row over the limit of 2000, so the single sorted reply is passed on as it is.
    rows = receipts(2001);
    salesReportSort.restore('documents', byAmount);
    await query(3);
    expect(asked.map(String)).toEqual([
      'start_date=2026-03-01&page=3&page_size=20&sort_key=sale_amount&sort_direction=desc',
    ]);
  });

  test('isn’t put together from pages between which something was sold', async () => {
    salesReportSort.restore('documents', byAmount);
    beforeAnswer = (sent) => {
      // Page 3 of the whole read then reports 1991 where page 1 reported 1990.
      if (sent.get('page') === '3') rows = receipts(1991);
    };
    await expect(query()).rejects.toThrow('新的销售');
    expect(element('#salesDocumentsSortStatus').hidden).toBe(true);
  });

  test.each([
    [
      'another shop',
      () => {
        scope = 'shop 2';
      },
    ],
    ['changed filters', () => element('#salesDocumentsFilters').dispatchEvent(new Event('change'))],
  ])('is given up for %s', async (_, change) => {
    startSorting();
    salesReportSort.restore('documents', byAmount);
    beforeAnswer = () => {
      // The second request is page 1 of the whole read. A new shop aborts no signal: the reply
      // arrives and is refused by the check after it.
      if (asked.length === 2) change();
    };
    await expect(query()).rejects.toHaveProperty('name', 'AbortError');
  });

  test('isn’t shown as filtered by a payment that the server left out', async () => {
    // The reply echoes the query, so it now names no payment. No order is set here: the plain read
    // makes this check too.
    beforeAnswer = (sent) => sent.delete('payment_method');
    await expect(query(1, { payment_method: 'qr' })).rejects.toThrow('付款方式');
  });
});

test('a column’s key sorts by it, and turns the order round when it is pressed again', async () => {
  const load = vi.fn(async () => {});
  window.VarnoSalesDocumentsQuery = { query: load, invalidate: () => {} };
  startSorting();
  salesReportSort.render('documents', [
    { key: 'sold_at', label: '时间' },
    { key: 'sale_amount', label: '总金额' },
    { key: 'item_count', label: '数量', visible: false },
  ]);
  const keys = (): (string | null)[] =>
    [...document.querySelectorAll('[data-sales-report-sort]')].map((key) => key.ariaLabel);
  const press = (key: string): void => element(`[data-sales-report-sort="${key}"]`).click();
  expect(keys()).toEqual(['时间排序', '总金额排序']);
  press('sold_at');
  expect(keys()).toEqual(['时间降序', '总金额排序']);
  press('sale_amount');
  // The first press on the amount sorts upwards and the second downwards, while the time starts
  // downwards, newest first.
  press('sale_amount');
  expect(keys()).toEqual(['时间排序', '总金额降序']);
  expect(load.mock.calls).toEqual([
    [1, true],
    [1, true],
    [1, true],
  ]);
});
