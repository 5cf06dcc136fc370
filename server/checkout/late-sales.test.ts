/*
 * Tests which shift a sale belongs to when it arrives after closing. The till's clock is five
 * minutes fast, so by date both sales came after the closing, and only the list of unsent receipts
 * handed in then tells them apart.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestShop } from '../shop-under-test';
import { receiptOf, soldLine, TestTill } from './till-under-test';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 10 });
});
afterAll(() => shop.close());

test('a sale that was unsent when its shift was closed belongs to it, though the till’s clock is fast', async () => {
  const till = await TestTill.open(shop);
  const { body: entry } = await till.enter();
  const inFiveMinutes = new Date(Date.now() + 300_000).toISOString();
  const [unsent, later] = [1000, 2000].map((pesos) => ({
    ...receiptOf([soldLine('', pesos * 100)], undefined, entry),
    created_at: inFiveMinutes,
  }));
  if (!unsent || !later) throw new Error('Nothing was sold.');
  const { id } = entry.shift;
  // The 1000 pesos counted have no sale yet, hence 100,000 cents too much.
  expect((await till.close(id, 1000, [unsent.client_receipt_id])).body.shift.difference_cents).toBe(100_000);
  expect((await till.upload(unsent)).body.shift_id).toBe(id);
  // The till hadn't heard yet that somebody had closed its shift.
  expect((await till.upload(later)).body.shift_id).toBeNull();
  // Closing again with the same count gives 0: the late sale now accounts for the cash, and the
  // 2000 pesos of the other aren't expected in this drawer.
  expect((await till.close(id, 1000)).body.shift.difference_cents).toBe(0);
});
