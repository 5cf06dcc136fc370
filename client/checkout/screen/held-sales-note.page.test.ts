/*
 * Stores sales of another seller, Luis, on the device and reads what the page says about them. The
 * first test follows the text through its three places as the tab is shut and Luis himself comes
 * to the till. The second lets an owner settle by key what can't be sent any more, and checks the
 * stored records as well as the text.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { element } from '../../ui/page-under-test';
import { saveLocalTransaction } from '../ledger/sale';
import { openSellingTill, soldReceipt } from '../ledger/server-under-test';
import { readStoredRecord } from '../session/device-database';
import { scopeNow } from '../till-under-test';
import { bindHeldSales, showHeldSales } from './held-sales-note';

const text = (id: string): string => element(`#${id}`).textContent;
const key = (): HTMLElement => element('#settleHeldSales');

beforeEach(async () => {
  await openSellingTill();
  document.body.insertAdjacentHTML(
    'afterbegin',
    '<button class="tab" data-tab="outage"></button><p id="checkoutShutNote"></p>',
  );
  bindHeldSales();
});

test('whoever may not enter the till reads on the page what it holds; all others at the till and its sign-in', async () => {
  await saveLocalTransaction(soldReceipt(1, { account_key: 'luis', seller_name: 'Luis' }));
  await showHeldSales();
  for (const id of ['outageHeldSales', 'cashierEntryHeldSales']) expect(text(id)).toContain('Luis 1 笔');
  expect(text('checkoutShutNote')).toBe('');
  element<HTMLButtonElement>('[data-tab="outage"]').disabled = true;
  await showHeldSales();
  expect(text('checkoutShutNote')).toContain('Luis 1 笔');
  // The tab is still disabled here, so the note empties because the sale is now the present
  // account's own, not because the door opened.
  scopeNow.account_key = 'luis';
  await showHeldSales();
  for (const id of ['outageHeldSales', 'cashierEntryHeldSales', 'checkoutShutNote']) expect(text(id)).toBe('');
});

test('the owner ends what no sign-in can send; what its seller can still send stays', async () => {
  const luis = { account_key: 'luis', seller_name: 'Luis' };
  await saveLocalTransaction(soldReceipt(1, { ...luis, seller_shut_out: true }));
  await saveLocalTransaction(soldReceipt(2, luis));
  await showHeldSales();
  expect(key().hidden).toBe(true);
  // The key needs both a sale for the owner to end and a role of owner or manager; until now only
  // the role was lacking.
  scopeNow.offline_lease = { staff_role: 'owner' } as never;
  await showHeldSales();
  key().click();
  await vi.waitFor(() => expect(key().hidden).toBe(true));
  expect(text('outageHeldSales')).toMatch(/：Luis 1 笔，.*，请Luis在这里登录一次。$/);
  // Settling marks the record and leaves it stored.
  expect(await readStoredRecord('receipts', 'sale-1')).toHaveProperty('settled_at');
  expect(await readStoredRecord('receipts', 'sale-2')).not.toHaveProperty('settled_at');
});
