/*
 * Checks `readWholeReceipt` against a fake paged server: joining and ordering the pages, refusing
 * inconsistent results, and stopping early. The mock's call count shows how many pages were really
 * requested.
 */
import { expect, test, vi } from 'vitest';
import type { SalesDetailLine, SalesDetails } from '../../../contract/sales';
import { readWholeReceipt } from './reading';

/**
 * Only `record_id` is filled in, as the reader looks at nothing else in a line; 250 of them need
 * three pages of a hundred.
 */
const lines = Array.from({ length: 250 }, (_, index) => ({ record_id: String(index) }) as SalesDetailLine);
const totals = { line_count: 250, product_count: 9, amount: 10, quantity: 9, receipt_amount: 10 };

/** A server that gives a hundred lines at once, whatever it is asked for. */
function serverWith(items: SalesDetailLine[], change: (reply: SalesDetails) => Partial<SalesDetails> = () => ({})) {
  // `change` overrides parts of a single reply, so a test can alter one page and leave the others
  // as they were.
  return vi.fn(async (query: URLSearchParams): Promise<SalesDetails> => {
    const page = Number(query.get('page'));
    const reply = {
      items: items.slice((page - 1) * 100, page * 100),
      total: items.length,
      page,
      page_size: 100,
      totals,
    };
    return { ...reply, ...change(reply) };
  });
}

/**
 * Page 3 is asked for on purpose: the reader has to replace it and begin with the first page.
 */
const receipt = new URLSearchParams({ receipt_no: '98-7', page: '3' });

test('a long receipt becomes one page, in the user’s order', async () => {
  const read = serverWith(lines);
  const reply = await readWholeReceipt(read, receipt, { orderItems: (items) => [...items].reverse() });
  expect(reply).toMatchObject({ total: 250, page: 1, page_size: 250 });
  expect([reply.items[0]?.record_id, reply.items[249]?.record_id]).toEqual(['249', '0']);
  expect(read).toHaveBeenCalledTimes(3);
});

// In the first case ten rows arrive and the total says ten, so only the repeated id "0" gives the
// duplicate away. In the second, the last page reports an amount of 11 instead of 10.
test.each([
  ['a line comes twice', serverWith([...lines.slice(0, 9), ...lines.slice(0, 1)]), '没有读完整'],
  [
    'it changes meanwhile',
    serverWith(lines, ({ page }) => (page === 3 ? { totals: { ...totals, amount: 11 } } : {})),
    '有变化',
  ],
])('it isn’t shown when %s', async (_, read, message) => {
  await expect(readWholeReceipt(read, receipt)).rejects.toThrow(message);
});

test('nobody reads on once another receipt is wanted', async () => {
  const read = serverWith(lines);
  // True until the first request is made, so the check before page one passes and the next one
  // aborts.
  const isCurrent = (): boolean => read.mock.calls.length === 0;
  await expect(readWholeReceipt(read, receipt, { isCurrent })).rejects.toMatchObject({ name: 'AbortError' });
  expect(read).toHaveBeenCalledOnce();
});
