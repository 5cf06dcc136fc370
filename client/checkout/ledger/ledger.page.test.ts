/*
 * Runs the till's ledger against a pretend server, from keeping a sale through sending and
 * entering it to settling it by hand. Each test opens a new till, lets the server fail for chosen
 * requests, and starts rounds of sending. It then looks at three places: the requests in the order
 * they were asked, what the server holds, and what the device or the page shows. Sending and
 * entering are separate requests, and much here depends on which of the two failed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cashierRequired, checkoutPaths, type ServerReceipt } from '../../../contract/checkout';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import type { CheckoutReceipt } from '../services';
import { readAllFromStore, readStoredRecord, writeStoredRecord } from '../session/device-database';
import { onSignInNeeded } from '../session/new-sign-in';
import { resetStateForCurrentScope } from '../session/scope';
import { scopeNow } from '../till-under-test';
import { findLostSales } from './lost-sales';
import { confirmReceiptPosting, openReceiptDetail, settleByHand } from './receipt-detail';
import { saveLocalTransaction } from './sale';
import { uploadReceipt } from './sending';
import { openSellingTill, refusal, type SalesServer, soldReceipt } from './server-under-test';
import { syncAfterOutage, syncLeftovers, syncPendingReceipts } from './sync';

let server: SalesServer;

beforeEach(async () => {
  server = await openSellingTill();
});
// Several tests replace the clock or the timers, and a failed expectation would otherwise leave
// them replaced for the next one.
afterEach(() => vi.useRealTimers());

const kept = (number: number): Promise<CheckoutReceipt | undefined> => readStoredRecord('receipts', `sale-${number}`);
/**
 * Headings and receipt numbers come in page order, so one comparison covers both the grouping and
 * the sorting.
 */
const rows = (): string[] =>
  [...document.querySelectorAll('#outageReceiptList h3, #outageReceiptList b')].map((row) => row.textContent);

test('a sale is kept whole and once; another one under its number is refused', async () => {
  await saveLocalTransaction(soldReceipt(1));
  await saveLocalTransaction(soldReceipt(1));
  // The number is the same but the amount differs. Only an identical repetition passes quietly;
  // this must not overwrite the first sale.
  const other = { ...soldReceipt(1).payload, paid_amount: '99.00' };
  await expect(saveLocalTransaction(soldReceipt(1, { payload: other }))).rejects.toThrow(
    '同一交易编号的内容不同，已阻止重复或覆盖',
  );
  // The repeated saving must not have doubled the rows beside the receipt either, or sums would
  // count the sale twice.
  for (const store of ['receipts', 'sales', 'payments', 'outbox'] as const) {
    expect(await readAllFromStore(store), store).toHaveLength(1);
  }
  expect((await kept(1))?.payload.paid_amount).toBe('10.00');
});

test.each<[string, Error, string[]]>([
  [
    'the line is down: the others wait',
    new TypeError('Failed to fetch'),
    ['send sale-1', 'post sale-1', 'send sale-2'],
  ],
  [
    'it is refused for good: the others go',
    refusal(422),
    ['send sale-1', 'post sale-1', 'send sale-2', 'send sale-3', 'post sale-3'],
  ],
])('sales are sent from the oldest on. One fails because %s', async (_, failure, asked) => {
  // Only the date stands still, so that the wait after a failure can't run out between the two
  // rounds, while real timers go on working.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Saved out of order, so the order of sending can't simply be that of saving.
  for (const number of [3, 1, 2]) await saveLocalTransaction(soldReceipt(number));
  server.fail = (request) => (request === 'send sale-2' ? failure : undefined);
  await syncPendingReceipts();
  // A dead line ends the round at sale-2, as sale-3 would fail as well. A refusal concerns that
  // one sale, and the round goes on.
  expect(server.asked).toEqual(asked);
  // It waits two seconds, and holds nobody up.
  await syncPendingReceipts();
  expect(server.asked.filter((request) => request === 'send sale-2')).toHaveLength(1);
  expect(server.sales.get('sale-3')).toBe('posted');
});

test('once the line is back nothing waits: sales arrive in the order in which they were made', async () => {
  for (const number of [1, 2]) await saveLocalTransaction(soldReceipt(number));
  server.fail = (request) => (request === 'send sale-1' ? new TypeError('Failed to fetch') : undefined);
  await syncPendingReceipts();
  server.fail = () => undefined;
  // Sale-1 has just failed and would still have to wait. Going on without it would let sale-2
  // arrive first, and the server's map, which lists sales as they were added, would show it.
  await syncAfterOutage();
  expect([...server.sales.keys()]).toEqual(['sale-1', 'sale-2']);
});

test('a question that the line swallows keeps no sale back for good', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { api } = server;
  const swallow = vi.fn(() => new Promise(() => {}));
  // Requests with a method still reach the server; plain questions get a promise that never
  // settles.
  provide({
    api: ((path: string, options: { method?: string } = {}) =>
      options.method ? api(path, options) : swallow()) as never,
  });
  // Not awaited, since this round hangs on the swallowed question.
  void syncPendingReceipts();
  await vi.waitFor(() => expect(swallow).toHaveBeenCalled());
  await saveLocalTransaction(soldReceipt(1));
  void syncPendingReceipts();
  // Half a minute is enough for the till to give up the question, after which the round that was
  // asked for meanwhile sends the sale.
  vi.advanceTimersByTime(30_000);
  await vi.waitFor(() => expect(server.sales.get('sale-1')).toBe('posted'));
});

test('a page that a network puts in between has taken no sale', async () => {
  await saveLocalTransaction(soldReceipt(1));
  // The request succeeds, but with a web page in place of the server's reply. Taking that for a
  // receipt would mark the sale as sent and lose it for the shop.
  provide({ api: async () => new Response('<!doctype html>') as never });
  await syncPendingReceipts();
  expect((await kept(1))?.status).toBe('pending');
});

test('what was sent but not entered is entered later, without being sent again', async () => {
  await saveLocalTransaction(soldReceipt(1));
  server.fail = (request) => (request.startsWith('post') ? refusal(503, '门店电脑没有响应') : undefined);
  await syncPendingReceipts();
  expect(await kept(1)).toMatchObject({ status: 'uploaded', posting_error: '门店电脑没有响应' });
  server.fail = () => undefined;
  await syncPendingReceipts();
  // The sale is sent once and entered twice: the state 'uploaded' makes the second round start at
  // the entering.
  expect(server.asked).toEqual(['send sale-1', 'post sale-1', 'post sale-1']);
});

test('who asks while sales are being sent is heard afterwards, and waits until then', async () => {
  await saveLocalTransaction(soldReceipt(1));
  // Only the second request fails, which is the first attempt to enter sale-1. The call made
  // during that round therefore has something left to do.
  server.fail = () => (server.asked.length === 2 ? refusal(503) : undefined);
  void syncPendingReceipts();
  await syncPendingReceipts();
  expect(server.asked).toEqual(['send sale-1', 'post sale-1', 'post sale-1']);
});

test('who may not sell any more hands in what was sold until then, as soon as that is known', async () => {
  await saveLocalTransaction(soldReceipt(1));
  await saveLocalTransaction(soldReceipt(2, { account_key: 'luis' }));
  Object.assign(scopeNow, { lease_valid: false, resource_id: '', permissions: [] });
  // Null means that the rights are not known yet, so nothing may be handed in.
  state.databaseAccess = null;
  await syncLeftovers();
  expect(server.asked).toEqual([]);
  // A known list without the shop means that the right has ended. Sale-1 goes; sale-2 was sold by
  // Luis and stays until he is here.
  state.databaseAccess = { resources: [] } as never;
  await syncLeftovers();
  expect(server.asked).toEqual(['send sale-1', 'post sale-1']);
  state.databaseAccess = null;
});

test('a server that has lost a sale gets it once more', async () => {
  await saveLocalTransaction(soldReceipt(1));
  // Not found means that the server no longer has the sale, so entering alone can't succeed and
  // sending has to start over. After a 503 only the entering is repeated.
  server.fail = (request) => (request.startsWith('post') ? refusal(404) : undefined);
  await syncPendingReceipts();
  server.fail = () => undefined;
  await syncPendingReceipts();
  expect(server.asked).toEqual(['send sale-1', 'post sale-1', 'send sale-1', 'post sale-1']);
});

test('new rights don’t keep back what was sold under the old ones; another account’s sales wait for it', async () => {
  await saveLocalTransaction(soldReceipt(1));
  await saveLocalTransaction(soldReceipt(2, { account_key: 'luis' }));
  // Another version of the rights changes the scope but not the seller. Sale-1 must still count as
  // her own.
  scopeNow.permission_version = 'rights-2';
  resetStateForCurrentScope();
  await syncPendingReceipts();
  expect([...server.sales.keys()]).toEqual(['sale-1']);
});

test('sales of a closed shift stay in the list until they are entered or settled by hand', async () => {
  const earlier = { ...soldReceipt(101).payload, shift_id: 'shift-0', receipt_number: 'EARLIER' };
  await saveLocalTransaction(soldReceipt(101, { payload: earlier }));
  for (let number = 1; number <= 25; number += 1) await saveLocalTransaction(soldReceipt(number));
  server.fail = (request) => (request === 'send sale-101' ? refusal(400, '金额不对') : undefined);
  await syncPendingReceipts();
  // The present shift shows its latest twenty, TD-25 down to TD-6. The unsettled sale of shift-0
  // stands above them under its own heading.
  const newest = Array.from({ length: 20 }, (_, index) => `TD-${25 - index}`);
  expect(rows()).toEqual(['以前班次还没有入账的收银', 'EARLIER', '本次班次', ...newest]);

  expect(openReceiptDetail(0)).toBe(true);
  expect(document.querySelector('#outageReceiptPostingStatus')?.textContent).toBe('店里没有接受 · 待处理：金额不对');
  await settleByHand();
  // With the old sale settled, both headings go too, as nothing is left to separate.
  expect(rows()).toEqual(newest);
  await syncPendingReceipts();
  // Settled means that somebody has entered it by hand, so sending it again would book it twice.
  expect(server.asked.filter((request) => request.endsWith('sale-101'))).toHaveLength(1);
});

test('a sale that is looked at stays the one that is settled, whatever is sold meanwhile', async () => {
  server.fail = () => new TypeError('Failed to fetch');
  await saveLocalTransaction(soldReceipt(1));
  await syncPendingReceipts();
  openReceiptDetail(0);
  // The new sale moves the rows. Settling must go by the receipt that was opened, not by its place
  // in the list.
  await saveLocalTransaction(soldReceipt(2));
  await syncPendingReceipts();
  await settleByHand();
  expect(await kept(1)).toHaveProperty('settled_at');
  expect(await kept(2)).not.toHaveProperty('settled_at');
});

test('a refused sale stays in sight, however many are sold after it', async () => {
  for (let number = 1; number <= 25; number += 1) await saveLocalTransaction(soldReceipt(number));
  server.fail = (request) => (request === 'send sale-2' ? refusal(422, '金额不对') : undefined);
  await syncPendingReceipts();
  // Sale-2 is older than the twenty that are shown, yet it comes first because somebody has to
  // deal with it.
  expect(rows().slice(0, 2)).toEqual(['TD-2', 'TD-25']);
  expect(document.querySelector('#openOutageSettings')?.getAttribute('data-unsettled')).toBe('1');
});

test('a sale that an earlier release has kept is found and sent', async () => {
  // Written straight into the store, without the sale, payment and outbox rows that saving adds.
  // The round has to find it by its receipt alone.
  await writeStoredRecord('receipts', soldReceipt(1));
  await syncPendingReceipts();
  expect(server.sales.get('sale-1')).toBe('posted');
});

test('goods from a scale that an older release sold are entered after somebody has looked', async () => {
  // The line has a scale's code but no ordinary barcode, so it is sent and then left for a person
  // to confirm.
  const items = [{ scale_barcode: '2000001012345', line_total: '10.00', unit_price: '10.00', quantity: 1 }] as never;
  await saveLocalTransaction(soldReceipt(1, { payload: { ...soldReceipt(1).payload, items } }));
  await syncPendingReceipts();
  expect(server.asked).toEqual(['send sale-1']);
  openReceiptDetail(0);
  await confirmReceiptPosting();
  expect(server.asked).toEqual(['send sale-1', 'post sale-1']);
  expect(document.querySelector<HTMLElement>('#postOutageReceipt')?.hidden).toBe(true);
});

test('the detail of a sale says how many dollars were given, and at which rate', async () => {
  const payments = [
    { method: 'dollars', amount_minor: 123_450, exchange_rate: '1050.5' },
  ] as CheckoutReceipt['payments'];
  await saveLocalTransaction(soldReceipt(1, { payments }));
  await syncPendingReceipts();
  openReceiptDetail(0);
  const paid = document.querySelector('.outage-receipt-payments p')?.textContent;
  expect(paid).toContain('US$ 1.234,50 × 1.050,5 = ');
});

test('the server’s sales of this shift come back when the device has lost them', async () => {
  const record = { ...soldReceipt(5), shift_id: 'shift-1', items: [], posting_status: 'pending', paid_cents: 1000 };
  // Same shift but another device: that sale belongs to the other till and must not be copied
  // here.
  const others = { ...record, client_receipt_id: 'sale-6', device_id: 'device-2' };
  server.ofShift = [record, others] as unknown as ServerReceipt[];
  await syncPendingReceipts();
  expect(await kept(5)).toMatchObject({ status: 'uploaded', auto_post: true, payload: { shift_id: 'shift-1' } });
  expect(await kept(6)).toBeUndefined();
});

test('what the shop lost with an old copy of its data is sent and entered once more, and nothing else is', async () => {
  element<HTMLDialogElement>('#outageCheckoutDialog').showModal();
  for (const number of [1, 2, 3]) await saveLocalTransaction(soldReceipt(number));
  await saveLocalTransaction(soldReceipt(9, { resource_id: 'another-shop' }));
  await syncPendingReceipts();
  await syncPendingReceipts();
  server.putBack('sale-2', 'sale-3');
  // Three kinds of loss side by side: sale-1 is still there but not entered, and sales 2 and 3 are
  // put back. Sale-1 therefore needs entering only.
  server.sales.set('sale-1', 'not_posted');
  // Emptied in place, because the server goes on writing into this same list.
  server.asked.length = 0;
  // Before the till hears of it, the next customer pays.
  await saveLocalTransaction(soldReceipt(4));
  server.fail = (request) => (request === 'send sale-3' ? new TypeError('Failed to fetch') : undefined);
  await syncPendingReceipts();
  expect(element('#outageCheckoutMessage').textContent).toBe('店里的数据恢复过，正在补传 3 笔收银');
  expect(await kept(3)).toMatchObject({ status: 'pending' });
  // The number came from the entry that is gone, so it must not stay on a sale that is pending
  // again.
  expect(await kept(3)).not.toHaveProperty('pos_receipt_number');
  server.fail = () => undefined;
  await syncAfterOutage();
  // Sale-4 goes first as an ordinary new sale, then the lost ones from the oldest on. Sale-3
  // appears twice because its first sending failed, and sale-9 not at all, as it is another
  // shop's.
  expect(server.asked).toEqual([
    ...['send sale-4', 'post sale-4', 'post sale-1', 'send sale-2', 'post sale-2', 'send sale-3'],
    ...['send sale-3', 'post sale-3'],
  ]);
  await syncPendingReceipts();
  // Still the same eight requests: once repaired, nothing is taken for lost again.
  expect(server.asked).toHaveLength(8);
});

test('the very first sale of a device, still on its way when the shop is asked, isn’t taken for lost', async () => {
  await saveLocalTransaction(soldReceipt(1));
  const sold = await kept(1);
  if (!sold) throw new Error('Nothing was sold.');
  const { api } = server;
  const sendMeanwhile = async (path: string, options?: ApiOptions): Promise<unknown> => {
    // The shop answers before the sale is uploaded, so its reply doesn't know a sale that has
    // arrived by the time it is read. Sending that one again would be wrong.
    const reply = await api(path, options);
    if (path === checkoutPaths.knownSales) await uploadReceipt(sold);
    return reply;
  };
  provide({ api: sendMeanwhile as never });
  expect(await findLostSales([])).toBe(0);
  expect(await kept(1)).toMatchObject({ posting_status: 'posted' });
});

test('a sale without a cashier whom the shop knows asks for the sign-in', async () => {
  const asked = vi.fn();
  onSignInNeeded(asked);
  await saveLocalTransaction(soldReceipt(1));
  server.fail = (request) =>
    request === 'post sale-1' ? Object.assign(refusal(409), { code: cashierRequired }) : undefined;
  await syncPendingReceipts();
  expect(asked).toHaveBeenCalledWith('needed');
});
