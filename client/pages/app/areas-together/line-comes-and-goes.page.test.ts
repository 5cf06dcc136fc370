/*
 * Rings up and pays orders while the connection drops and returns at random moments, then compares
 * the cart and the stored receipts with what was typed. Line plays the network: requests made
 * through services.api wait some turns in it and fail if it is down. The page is built once for
 * all tests, and beforeEach only renews the authorization, the user and the ways to pay, so
 * receipts pile up from test to test. Randomness is drawn from one seed, which the test names
 * carry so that a failing run can be repeated.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { corePaths, type OfflineAuthorizationLease, type User } from '../../../../contract/core';
import { type DatabaseAccessSession, databasePaths } from '../../../../contract/database';
import { addCartLine } from '../../../checkout/cart/adding';
import { openSellingTill, SalesServer } from '../../../checkout/ledger/server-under-test';
import { keepPaymentPolicy } from '../../../checkout/payment-methods/policy';
import type { CheckoutReceipt } from '../../../checkout/services';
import { readAllFromStore } from '../../../checkout/session/device-database';
import { hasAuthorizedDatabaseScope } from '../../../checkout/session/scope';
import { start as startTill } from '../../../checkout/start';
import { checkout } from '../../../checkout/state';
import { cashierScope, openTillPage, signedIn } from '../../../checkout/till-under-test';
import { Chance, seedOfTest } from '../../../core/chance-under-test';
import { holdCurrent } from '../../../core/current';
import { $ } from '../../../core/dom';
import { InstallCard } from '../../../core/install/prompt';
import { nextTurn } from '../../../core/next-turn';
import { type TestSigner, testSigner } from '../../../core/offline/lease-under-test';
import { createOffline } from '../../../core/offline/start';
import type { ApiOptions } from '../../../core/requests/options';
import { accessSession } from '../../../core/requests-under-test';
import { currentScopedIdentity } from '../../../core/rights/scoped-identity';
import { type OfflineClient, type Services, services } from '../../../core/services';
import { mobilePostingAuthorization } from '../../../core/sessions/access-session';
import {
  rememberDatabaseAccessSession,
  rememberOfflineAuthorizationLease,
} from '../../../core/sessions/lease-bookkeeping';
import { state } from '../../../core/state';
import { selectedDatabaseResource } from '../../../database/chosen/resource';

/** A till that started without a network, with all that decides whose it is. Only the server and its line are made up. */

const { account_key, resource_id, device_id, permission_version } = cashierScope;
const ana = { id: account_key, user_number: '100001', username: 'ana' } satisfies Partial<User>;
const luis = { id: 'luis', user_number: '100002', username: 'luis' } satisfies Partial<User>;

const seed = seedOfTest();

/**
 * The server together with the way to it. A test moves it with goUp and goDown, and takes the
 * right to sell away by clearing mayOpenTill, which changes both the leases signed from then on
 * and the answer about the old one.
 */
class Line {
  isUp = false;
  chance = new Chance(seed);
  readonly sales = new SalesServer(() => services.currentScopedIdentity());
  mayOpenTill = true;
  /** How often the server was asked whether the authorization still holds. */
  reconciled = 0;
  /**
   * Numbers the leases, so that no two carry the same lease_id.
   */
  #leases = 0;

  constructor(readonly signer: TestSigner) {}

  lease(): Promise<OfflineAuthorizationLease> {
    this.#leases += 1;
    const permissions = this.mayOpenTill ? ['view_products', 'checkout_sale'] : ['view_products'];
    // The version changes along with the permissions, so a lease without the right to sell also
    // differs in its version from the one the cashier signed in with.
    const rights = this.mayOpenTill ? permission_version : 'rights-2';
    const place = { user_id: account_key, resource_id, device_id, permission_version: rights };
    return this.signer.sign({ ...place, lease_id: `lease-${this.#leases}`, permissions: permissions as never });
  }

  /** Each question takes a while, and is lost when the line goes down meanwhile. */
  readonly api = async (path: string, options: ApiOptions = {}): Promise<unknown> => {
    await this.#travel();
    const answer = await this.#answer(path, options);
    // The way back can fail too. The server has then done its work, such as booking a sale, while
    // the till sees only a failed request.
    await this.#travel();
    return answer;
  };

  async #travel(): Promise<void> {
    await turns(this.chance.whole(0, 4));
    // Looked at only after the wait: a request fails if the line is down at that moment, even if
    // it was up when the request set out. The error has the form that a browser's fetch gives when
    // there is no network.
    if (!this.isUp) throw new TypeError('Failed to fetch');
  }

  async #answer(path: string, options: ApiOptions): Promise<unknown> {
    if (path === databasePaths.sessions) {
      const lease_signing_key = this.signer.key;
      return accessSession({ resource_id, remote: true, offline_lease: await this.lease(), lease_signing_key });
    }
    if (path !== corePaths.reconcileLease) return this.sales.api(path, options);
    this.reconciled += 1;
    return { status: this.mayOpenTill ? 'active' : 'reauthorization_required' };
  }

  /** As the browser tells it; the page then looks for its database. */
  goUp(): void {
    // Set before the event, because navigator.onLine is read from this field and listeners must
    // already find it true.
    this.isUp = true;
    window.dispatchEvent(new Event('online'));
    // Taken before the request leaves. goDown raises the generation, so a session that is answered
    // after an outage can be told from one of the present connection.
    const isCurrent = holdCurrent(() => state.connectionGeneration);
    services
      .api<DatabaseAccessSession>(databasePaths.sessions, { method: 'POST' })
      .then((session) => services.rememberDatabaseAccessSession(session, isCurrent))
      .catch(() => {});
  }

  goDown(): void {
    this.isUp = false;
    state.connectionGeneration = (state.connectionGeneration ?? 0) + 1;
    window.dispatchEvent(new Event('offline'));
  }
}

async function turns(count: number): Promise<void> {
  for (let turn = 0; turn < count; turn += 1) await nextTurn();
}

const order = (): number[] => [...checkout.cart.values()].map((line) => line.unit_price_cents);
const isPaying = (): boolean => $('#outagePaymentDialog[open]') !== null;
/**
 * Handed to expect as its message, so a failure shows what the till told the cashier.
 */
const said = (): string => `${$('#outageCheckoutMessage')?.textContent}|${$('#outagePaymentMessage')?.textContent}`;

async function pay(): Promise<void> {
  if (!isPaying()) $('#openOutagePayment')?.click();
  // Opening is a task that may end without a dialog, so the wait also ends when no task is left.
  // Without that, a refused payment would run into the timeout.
  await vi.waitUntil(() => isPaying() || !checkout.paymentOpeningTask, { interval: 1 });
  $('#confirmOutagePayment')?.click();
  await vi.waitUntil(() => !checkout.paymentCommitting, { interval: 1 });
}

async function sold(): Promise<number[]> {
  const receipts = await readAllFromStore<CheckoutReceipt>('receipts');
  // Receipts hold the price in whole units, the tests in cents. Rounding removes the error of the
  // multiplication: 1.1 * 100 gives 110.00000000000001, and becomes 110.
  return receipts.flatMap(({ payload }) => payload.items.map((item) => Math.round(Number(item.unit_price) * 100)));
}

let line: Line;
let offline: OfflineClient;

beforeAll(async () => {
  line = new Line(await testSigner());
  // Only the date is faked. Real timers go on running, which the turns and vi.waitUntil depend on.
  vi.useFakeTimers({ toFake: ['Date'] });
  // A getter, so each reading follows the line as it is then.
  vi.spyOn(navigator, 'onLine', 'get').mockImplementation(() => line.isUp);
  vi.spyOn(navigator.serviceWorker, 'register').mockRejectedValue(new Error('no worker in this test'));
  // Whatever goes past line.api finds no network.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  await openSellingTill();
  openTillPage({
    ...{ currentScopedIdentity, selectedDatabaseResource, mobilePostingAuthorization },
    ...{ rememberDatabaseAccessSession, rememberOfflineAuthorizationLease },
    api: line.api as Services['api'],
  });
  window.lumatraApi = line.api as Services['api'];
  window.LumatraOffline = offline = createOffline(new InstallCard());
  // The offline store has to be ready before the till starts, since the till starts without a
  // network.
  await offline.initialize();
  startTill();
  $<HTMLDialogElement>('#outageCheckoutDialog')?.showModal();
});
afterAll(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Yesterday the device was online, and has kept its authorization and the ways to pay. */
beforeEach(async () => {
  line.chance = new Chance(seed);
  line.isUp = false;
  line.mayOpenTill = true;
  // No session is left from the test before, so the right to sell can rest only on the lease
  // remembered below.
  Object.assign(state, { databaseAccess: null, databaseAccessSession: null, databaseConnection: null });
  Object.assign(state, { dashboard: { current_user: ana, stores: [] } });
  await offline.clear();
  await offline.rememberAuthenticatedData(corePaths.me, ana);
  // lease() is called directly and not through api, so it works while the line is down.
  await offline.rememberOfflineLease(await line.lease(), line.signer.key);
  checkout.cashierEntry = signedIn;
  expect(hasAuthorizedDatabaseScope()).toBe(true);
  // Up only while the ways to pay are fetched; the test itself begins offline.
  line.isUp = true;
  await keepPaymentPolicy();
  line.isUp = false;
});

test(`the order stays as it was rung up, and every payment is taken, whenever the line comes and goes (SEED=${seed})`, async () => {
  const { chance } = line;
  const rungUp: number[] = [];
  const paid: number[] = [];
  for (let round = 0; round < 100; round += 1) {
    // Each round has a price of its own, from 100000 to 109900, so a lost or doubled line shows up
    // by its number.
    const price = 100_000 + 100 * round;
    if (!isPaying()) {
      expect(addCartLine({ unit_price_cents: price, source: 'manual' }), said()).not.toBeNull();
      rungUp.push(price);
    }
    line.goUp();
    // Not awaited here: the payment runs alongside the turns below, and may begin before or after
    // the line drops.
    const payment = chance.happens(4) ? turns(chance.whole(0, 10)).then(pay) : null;
    for (let turn = chance.whole(1, 60); turn > 0; turn -= 1) {
      await nextTurn();
      expect(hasAuthorizedDatabaseScope()).toBe(true);
      // During a payment the order may be emptied at any turn, so it is compared only in rounds
      // without one.
      if (!payment) expect(order()).toEqual(rungUp);
    }
    // The faked date stands still by itself and has to be moved on by hand.
    vi.setSystemTime(Date.now() + chance.whole(50, 5000));
    // The line drops before the payment is awaited, so a payment still under way must finish
    // without the server.
    line.goDown();
    await payment;
    if (payment) {
      expect(order(), said()).toEqual([]);
      // splice(0) empties rungUp and returns all its prices, so the next order starts from
      // nothing, as the cart does.
      paid.push(...rungUp.splice(0));
    }
  }
  // sort() compares as text, which agrees with the order of the numbers here because all prices
  // have six digits.
  expect((await sold()).sort()).toEqual(paid);
});

// The changes are functions because line is still unset when this table is built; beforeAll fills
// it later.
test.each<[string, () => void]>([
  ['the owner has taken the right away', () => Object.assign(line, { mayOpenTill: false })],
  ['somebody else has signed in', () => Object.assign(state, { dashboard: { current_user: luis, stores: [] } })],
])(`when %s nothing is sold any more, whatever the line does (SEED=${seed})`, async (_, happens) => {
  const before = await sold();
  for (let round = 0; round < 10; round += 1) {
    // Three rounds go by with the right in place and without a payment, so there is already an
    // order that must not be sold afterwards.
    if (round === 3) {
      happens();
      // Long enough to hear of it.
      line.goUp();
      await vi.waitUntil(() => !hasAuthorizedDatabaseScope());
      line.goDown();
    }
    addCartLine({ unit_price_cents: 5000 + round, source: 'manual' });
    line.goUp();
    await turns(line.chance.whole(1, 60));
    if (round >= 3) await pay();
    line.goDown();
    // Paid once with the line up and once with it down, since each takes another way through the
    // till.
    if (round >= 3) await pay();
  }
  expect(await sold()).toEqual(before);
  expect(hasAuthorizedDatabaseScope()).toBe(false);
});
