/*
 * Books two sales in an in-memory store and checks which payments the provider makes of them, once
 * switched on and once off. Opening comes first, since it may fill in a history, and the position
 * read after it marks where the test's own movements begin.
 */
import BetterSqlite3 from 'better-sqlite3';
import { expect, test } from 'vitest';
import { prepareStore } from '../../store/content';
import { bookSale } from '../../store/sales/book';
import { readingState } from '../records/book';
import { announcedAfter } from '../records/movements';
import { mainAccount } from './accounts';
import { DemonstrationProvider } from './provider';

const now = Date.parse('2026-03-12T18:42:00Z');

test.each([
  {
    isOn: true,
    title: 'what a till takes by QR and transfer arrives in the demonstration',
    amounts: [100_000, 150_000],
  },
  { isOn: false, title: 'a shop of its own is never told of money that nobody paid', amounts: [] },
])('$title', ({ isOn, amounts }) => {
  const db = new BetterSqlite3(':memory:');
  prepareStore(db, 20, now);
  const provider = new DemonstrationProvider({ isOn, accountOf: () => mainAccount });
  provider.open('shop', db, now);
  const { position } = readingState(db);
  const pay = (method: string, cents: number) => ({ method, amountCents: cents, pesosCents: cents });
  // The first sale is split, so it should give two movements; the second is paid in cash, a method
  // the provider passes over.
  for (const payments of [[pay('qr', 100_000), pay('transfer', 150_000)], [pay('pesos', 250_000)]])
    bookSale(db, {
      register: '1',
      cashierId: 1,
      soldAt: now,
      lines: [{ barcode: '', name: 'PAN', quantity: 1, priceCents: 250_000, amountCents: 250_000, scaleBarcode: '' }],
      payments,
    });
  // The second call must add nothing, because the first has stored the newest sale id.
  provider.readInto(db, now);
  provider.readInto(db, now);
  expect(
    announcedAfter(db, position, 10)
      .map(({ income_minor }) => income_minor)
      .sort(),
  ).toEqual(amounts);
});
