/*
 * Sets up a till on emptied browser storage and answers its requests from memory, so that sending,
 * posting and restored books can be tried without a network. The till's page gets the server's
 * api: reads are answered from fields that a test may set, other requests change the map of sales.
 * Each place in the books begins with a chapter number; putting back a copy raises it, and from
 * then on places told earlier are refused.
 */
import {
  booksPlaces,
  booksRestored,
  type CheckoutReceiptUpload,
  checkoutPaths,
  type PostingStatus,
} from '../../../contract/checkout';
import type { ScopedIdentity } from '../../core/identity';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { policyTaking } from '../payment-methods/policy-under-test';
import type { CheckoutReceipt } from '../services';
import { openOutageDatabase } from '../session/device-database';
import { resetStateForCurrentScope } from '../session/scope';
import { checkout } from '../state';
import { cashierScope, openShift, openTillPage, scopeNow, signedIn } from '../till-under-test';

/** For tests: a till with an empty device, its sales, and a server that takes them. */

export async function openSellingTill(): Promise<SalesServer> {
  localStorage.clear();
  await emptyDevice();
  const server = new SalesServer();
  openTillPage({ api: server.api as never });
  checkout.activeScopeKey = '';
  resetStateForCurrentScope();
  // Comes after the reset, so the signed-in cashier stands whatever the reset clears.
  checkout.cashierEntry = signedIn;
  window.LumatraDialog = { confirm: async () => true } as never;
  return server;
}

async function emptyDevice(): Promise<void> {
  const database = await openOutageDatabase();
  const stores = [...database.objectStoreNames];
  const transaction = database.transaction(stores, 'readwrite');
  for (const store of stores) transaction.objectStore(store).clear();
  // The clearing is done only when the transaction completes; a test that began before could still
  // meet old rows.
  await new Promise((resolve) => transaction.addEventListener('complete', resolve));
  database.close();
}

export function soldReceipt(number: number, change: Partial<CheckoutReceipt> = {}): CheckoutReceipt {
  const { account_key, store_id, resource_id, device_id, permission_version, lease_id } = cashierScope;
  const client_receipt_id = `sale-${number}`;
  // Date.UTC rolls seconds over: 3 gives 12:00:03 and 75 gives 12:01:15, so a higher number is
  // always a later sale, which matters for the order of sending.
  const created_at = new Date(Date.UTC(2026, 4, 7, 12, 0, number)).toISOString();
  const payload: CheckoutReceiptUpload = {
    client_receipt_id,
    store_id,
    receipt_number: `TD-${number}`,
    created_at,
    paid_amount: '10.00',
    cash_paid_amount: '10.00',
    transfer_paid_amount: '0.00',
    shift_id: openShift.id,
    cashier_entry_id: null,
    offline_authorization_lease: null,
    payments: [{ method: 'pesos', amount_minor: 1000 }],
    items: [],
  };
  // `change` comes last and replaces whole fields: a changed payload has to be complete, and a
  // changed id doesn't reach the payload.
  return {
    ...{ account_key, store_id, resource_id, device_id, permission_version, lease_id, client_receipt_id, created_at },
    ...{ item_count: 1, total_cents: 1000, cash_paid_cents: 1000, transfer_paid_cents: 0 },
    status: 'pending',
    auto_post: true,
    payload,
    ...change,
  };
}

export const refusal = (status: number, message = '拒绝'): Error => Object.assign(new Error(message), { status });

/** Keeps what it is sent, and enters it. `fail` says what goes wrong with a request. */
export class SalesServer {
  readonly sales = new Map<string, PostingStatus>();
  /**
   * Holds entries such as "send sale-1" and "post sale-1", failed ones included. Reads and
   * questions about known sales aren't noted.
   */
  readonly asked: string[] = [];
  ofShift: object[] = [];
  shift: object = { requires_open_shift: true, shift: openShift };
  /**
   * Gets the same text that `asked` notes. An error it returns is thrown before the sale is
   * stored.
   */
  fail: (request: string) => Error | undefined = () => undefined;

  constructor(readonly scope: () => ScopedIdentity = () => scopeNow) {}

  /** With each copy that is put back. */
  #chapter = 1;

  /** A copy of its data from before these sales is put back. */
  putBack(...lost: string[]): void {
    // The chapter rises even when no sale is named, so a restore that lost nothing can be tried
    // too.
    for (const id of lost) this.sales.delete(id);
    this.#chapter += 1;
  }

  /**
   * An arrow function, because it is handed over without its object and still needs `this`.
   */
  readonly api = async (path: string, { method = 'GET', body, json }: ApiOptions = {}): Promise<unknown> => {
    if (method === 'GET') return this.#read(path);
    // Counted before the request takes effect: the first sale sent gets "1-0", and posting it then
    // gets "1-1".
    const books_place = `${this.#chapter}-${this.sales.size}`;
    if (path === checkoutPaths.knownSales) {
      const asked: string[] = received(json).client_receipt_ids;
      const unknown = asked.filter((id) => !this.sales.has(id));
      // Unknown sales count as posted here, which keeps them out of the second list. With sale-1
      // posted, sale-2 not posted and sale-3 missing, unknown is sale-3 and not_posted is sale-2.
      return { unknown, not_posted: asked.filter((id) => (this.sales.get(id) ?? 'posted') !== 'posted'), books_place };
    }
    const posted = /receipts\/([^/]+)\/post$/.exec(path)?.[1];
    const id: string = posted ?? JSON.parse(String(body)).client_receipt_id;
    const request = `${posted ? 'post' : 'send'} ${id}`;
    this.asked.push(request);
    const failure = this.fail(request);
    if (failure) throw failure;
    // A sale that is sent again keeps its status, so a repeated upload doesn't undo a posting.
    this.sales.set(id, posted ? 'posted' : (this.sales.get(id) ?? 'not_posted'));
    const posting_status = this.sales.get(id);
    return { id: `server-${id}`, client_receipt_id: id, posting_status, pos_register: '98', books_place };
  };

  #read(path: string): unknown {
    if (path.startsWith(checkoutPaths.shiftStatus)) return this.shift;
    const { pathname, searchParams } = new URL(path, 'http://shop');
    if (pathname === checkoutPaths.receipts) return this.#salesOfShift(searchParams.get(booksPlaces) ?? '');
    if (!path.startsWith(checkoutPaths.paymentPolicy)) return null;
    const { account_key, resource_id, device_id, permission_version, lease_id } = this.scope();
    return { ...policyTaking(), scope: { account_key, resource_id, device_id, permission_version, lease_id } };
  }

  #salesOfShift(places: string): object[] {
    // One place from another chapter is enough for a refusal. A till that was told none sends an
    // empty list, which splits into one empty place and is refused as well.
    const isKnown = places.split(',').every((place) => place.startsWith(`${this.#chapter}-`));
    if (!isKnown) throw Object.assign(refusal(409), { code: booksRestored });
    return this.ofShift;
  }
}
