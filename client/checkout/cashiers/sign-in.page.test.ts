/*
 * Drives the cashier dialog as a person would, by typing and clicking, and checks the status text,
 * the buttons and the requests that leave. The shop is played by two mocks, roster and enter,
 * which a fake api picks by path. Roster answers with the shared context object, so a test changes
 * what the shop says by changing that object before the answer is given. Defaults are set before
 * each test and dropped after it, while the page and the RSA key pair serve the whole run. That
 * pair lets unseal open a sent password and compare it with what was typed.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type CashierEntryContext, type CashierEntryRequest, checkoutPaths } from '../../../contract/checkout';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import { refreshPaymentPolicy } from '../payment-methods/policy';
import { policyTaking } from '../payment-methods/policy-under-test';
import type { CashierEntry, CheckoutApi, OfflineCashiers } from '../services';
import { whileQueueWaits } from '../session/queue-limit';
import { currentCheckoutScope } from '../session/scope';
import { cashierScope, openShift, openTillPage, scopeNow, signedIn } from '../till-under-test';
import { startCashiers } from './start';

const ana = { id: 7, number: '7', name: '林小红' };
const luis = { id: 8, number: '8', name: 'Luis' };
const keyId = 'key-1';
let keys: CryptoKeyPair;
let context: CashierEntryContext;

const roster = vi.fn<(query: URLSearchParams) => unknown>();
const enter = vi.fn<(request: CashierEntryRequest) => unknown>();
/**
 * A path other than these two fails with a 404 that carries the path as its message, so an
 * unexpected request can be recognized.
 */
const api = (async (path: string, options?: ApiOptions) => {
  const [route, query] = path.split('?');
  if (route === checkoutPaths.roster) return roster(new URLSearchParams(query));
  if (route === checkoutPaths.entry) return enter(received(options?.json));
  throw new ApiError(404, { message: path });
}) as CheckoutApi;

/**
 * The scope is handed over uncalled, so that a change to scopeNow during a sign-in can be noticed.
 */
const open = (): Promise<CashierEntry | null> =>
  window.VarnoCashierEntry?.open({ api, scope: currentCheckoutScope }) ?? Promise.resolve(null);
const dialog = () => element<HTMLDialogElement>('#cashierEntryDialog');
const submit = () => element<HTMLButtonElement>('#enterTill');
const status = (): string | null => element('#cashierEntryStatus').textContent;
const password = () => element<HTMLInputElement>('#cashierEntryPassword');
/** The key can be pressed from the beginning. */
const isReady = () =>
  vi.waitFor(() => expect([submit().disabled, status()]).toEqual([false, expect.not.stringMatching(/…$/)]));
/**
 * Takes the first row that contains the text, so a label such as “继续本机班次” works as well as a name.
 * Without a match nothing is clicked, and the choice stays as it was.
 */
const choose = (name: string): void => {
  element('.cashier-picker-trigger').click();
  [...document.querySelectorAll<HTMLElement>('.cashier-choice')]
    .find((row) => row.textContent?.includes(name))
    ?.click();
};
/**
 * Presses the key at once, without waiting for isReady; several tests depend on pressing it before
 * the cashiers are there.
 */
const send = (typed: string): void => {
  password().value = typed;
  submit().click();
};
/**
 * Without ids everybody is free. Tests for an open shift set resume_id to an id that is also
 * occupied.
 */
const occupied = (...ids: number[]) => ({ occupied_ids: ids, resume_id: null, blocked_reason: '' });

beforeAll(async () => {
  openTillPage();
  startCashiers();
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256', modulusLength: 2048, publicExponent: new Uint8Array([1, 0, 1]) };
  // Only the public half goes into the context; the private half stays here for unseal.
  keys = await crypto.subtle.generateKey(rsa, true, ['encrypt', 'decrypt']);
});

beforeEach(async () => {
  localStorage.clear();
  const spki = new Uint8Array(await crypto.subtle.exportKey('spki', keys.publicKey));
  // Built anew each time because tests change it in place. The expiry counts in seconds, hence the
  // division, and lies one minute ahead. The opening cash of 100_000 cents is 1000,00.
  context = {
    resource_id: 'shop-1',
    actor_id: 'ana',
    device_id: 'device-1',
    password_key: { key_id: keyId, spki: btoa(String.fromCharCode(...spki)), expires_at: Date.now() / 1000 + 60 },
    items: [ana, luis],
    items_included: true,
    list_required: false,
    supports_cashier_number: true,
    database_offline: false,
    cashier_availability: occupied(),
    opening_cash: { resource_id: 'shop-1', configured: true, total_cents: 100_000 },
  };
  // The function looks context up when it is called, so changes made after this setup still reach
  // the dialog.
  roster.mockImplementation(async () => context);
  enter.mockResolvedValue(signedIn);
});

afterEach(() => {
  // Real timers return first, for the tests that stopped them. Closing the dialog ends a sign-in
  // that a test left open, and the reset also drops answers queued for one call, which would
  // otherwise go to the next test.
  vi.useRealTimers();
  element('#closeCashierEntry').click();
  Object.assign(scopeNow, { account_key: 'ana' });
  vi.resetAllMocks();
  delete window.VarnoCashierOffline;
});

const bytes = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));

/** As the server does it. */
async function unseal(request: CashierEntryRequest): Promise<unknown> {
  const { wrapped_key, nonce, ciphertext, key_id } = request.password_envelope;
  // There are two layers: the private RSA key opens wrapped_key, and the AES key found inside
  // opens the password.
  const raw = await crypto.subtle.decrypt({ name: 'RSA-OAEP' }, keys.privateKey, bytes(wrapped_key));
  const key = await crypto.subtle.importKey('raw', raw, 'AES-GCM', false, ['decrypt']);
  const who = 'cashier_id' in request ? request.cashier_id : `number:${request.cashier_number}`;
  // These values are authenticated together with the password, so a different value, or the same
  // ones in another order, makes decrypt reject. The prefix keeps a typed number apart from an id:
  // id 7 is sealed as 7, number 7 as number:7.
  const sealedFor = ['shop-1', 'ana', 'device-1', request.operation_id, who, request.opening_cash_cents, key_id];
  const additionalData = new TextEncoder().encode(JSON.stringify(sealedFor));
  const plain = await crypto.subtle.decrypt(
    { name: 'AES-GCM', iv: bytes(nonce), additionalData },
    key,
    bytes(ciphertext),
  );
  return JSON.parse(new TextDecoder().decode(plain)).password;
}

/** The next opening asks for the cashiers, and they come when the test says so. */
function holdCashiers(): () => void {
  // The promise runs its function at once, so answer is already the real resolver when this helper
  // returns. Only the next request is held; later ones get the usual answer. The context is read
  // on release, with whatever the test changed by then.
  let answer = (_: unknown): void => {};
  roster.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  return () => answer(context);
}

/** The device has shown their names before. */
async function seeCashiers(): Promise<void> {
  // Opens and closes once, so that the next opening can show names before the shop has answered.
  void open();
  await isReady();
  element('#closeCashierEntry').click();
}

// The cursor goes to the password when the cashier is settled: there is only one, cashier 8 is
// busy and leaves 7, or the shift of 7 goes on. With two free cashiers no field has the focus, and
// the id found is empty.
test.each<[string, Partial<CashierEntryContext>, string]>([
  ['one cashier', { items: [ana] }, 'cashierEntryPassword'],
  ['one who isn’t at work yet', { cashier_availability: occupied(luis.id) }, 'cashierEntryPassword'],
  [
    'a shift that goes on',
    { cashier_availability: { ...occupied(ana.id), resume_id: ana.id } },
    'cashierEntryPassword',
  ],
  ['several to choose from', {}, ''],
])('with %s the cursor stands where something is missing', async (_, change, place) => {
  Object.assign(context, change);
  void open();
  await isReady();
  expect(document.activeElement?.id).toBe(place);
});

test('cash that was counted before the shop has told its own stays', async () => {
  const tellCashiers = holdCashiers();
  void open();
  const cash = element<HTMLInputElement>('#cashierEntryForm [name="opening_cash"]');
  cash.value = '7500';
  // Setting the value in code fires no event, so it is sent by hand, as typing would. The shop's
  // 1000,00 must then neither replace the 7500 nor lock the field.
  cash.dispatchEvent(new Event('input', { bubbles: true }));
  tellCashiers();
  await isReady();
  expect([cash.value, cash.readOnly]).toEqual(['7500', false]);
});

test('a sign-in that is sent before the cashiers are there goes on with them, and with what stands there then', async () => {
  await seeCashiers();
  let tellCashiers = holdCashiers();
  const left = open();
  send('1234');
  // Closing must also cancel the key that was pressed: the answer comes afterwards, and no request
  // may follow from it.
  element('#closeCashierEntry').click();
  tellCashiers();
  expect(await left).toBeNull();

  tellCashiers = holdCashiers();
  const entry = open();
  send('mal');
  // Changed after the key was pressed but before the answer. The field is read when the sign-in
  // goes on, so 1234 is sealed and not the first entry.
  password().value = '1234';
  tellCashiers();
  expect(await entry).toBe(signedIn);
  const sent = enter.mock.calls.map(([request]) => request);
  expect(sent).toEqual([expect.objectContaining({ cashier_id: ana.id })]);
  expect(await Promise.all(sent.map(unseal))).toEqual(['1234']);
});

// A key pressed early counts only for the cashier who was on show. In the second case 7 was shown
// and is now busy, in the third the open shift belongs to 8. The typed password stays, but no
// request leaves until the key is pressed again.
test.each([
  ['no name was shown', async () => {}],
  [
    'another name was shown',
    async () => {
      await seeCashiers();
      context.cashier_availability = occupied(ana.id);
    },
  ],
  [
    'another name was shown than that of the open shift',
    async () => {
      await seeCashiers();
      context.cashier_availability = { ...occupied(luis.id), resume_id: luis.id };
    },
  ],
])('nobody is signed in by a key that he pressed while %s', async (_, prepare) => {
  await prepare();
  const tellCashiers = holdCashiers();
  void open();
  send('1234');
  tellCashiers();
  await vi.waitFor(() => expect(status()).toBe('请核对收银员，再按一次。'));
  expect([password().value, submit().disabled, enter.mock.calls.length]).toEqual(['1234', false, 0]);
});

test('the till opens once it knows how customers pay: the line may break right then', async () => {
  // It waits three seconds for the shop, however long the rest takes.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let answer = (_: unknown): void => {};
  // Holds back the answer about payment methods, so the sign-in is accepted while the till still
  // lacks it.
  provide({ api: () => new Promise((resolve) => (answer = resolve as typeof answer)) });
  const opened = vi.fn();
  const entry = open().then(opened);
  await expect.poll(status).toBe('');
  send('1234');
  await expect.poll(() => enter.mock.calls.length).toBe(1);
  // Gives the till a frame in which it could open too early; without it the next check would prove
  // little.
  await nextFrame();
  expect(opened).not.toHaveBeenCalled();
  answer(policyTaking(['pesos']));
  await entry;
  // From here each request fails, so the payment methods below can only come from what was kept
  // before the till opened.
  provide({ api: () => Promise.reject(new TypeError('Failed to fetch')) });
  expect(await refreshPaymentPolicy()).toMatchObject({ platform_enabled: { windows: ['pesos'] } });
});

test('a wrong password is told and forgotten; the right one opens the till, under the same operation', async () => {
  enter.mockRejectedValueOnce(new ApiError(400, { message: '密码不正确，请重新输入。', field: 'password' }));
  const entry = open();
  // A second opening joins the first and gets the same promise, not a second dialog.
  expect(open()).toBe(entry);
  await isReady();
  send('mal');
  await vi.waitFor(() => expect(status()).toBe('密码不正确，请重新输入。'));
  expect([password().value, document.activeElement, dialog().open]).toEqual(['', password(), true]);
  send('1234');
  expect(await entry).toBe(signedIn);
  const [[wrong], [right]] = enter.mock.calls as [[CashierEntryRequest], [CashierEntryRequest]];
  // Both attempts carry one operation_id, so a repeated attempt counts as the same operation.
  expect(right).toMatchObject({ cashier_id: 7, opening_cash_cents: 100_000, operation_id: wrong.operation_id });
  expect([await unseal(wrong), await unseal(right)]).toEqual(['mal', '1234']);
  // The closing quote ties the search to the end of a JSON string, so the same digits in the
  // middle of encoded text don't fail the test.
  expect(JSON.stringify(right)).not.toContain('1234"');
  expect(dialog().open).toBe(false);
});

test('a key that the server has given up is read anew, and the password asked once more', async () => {
  // The password was sealed for a key that no longer counts, so it has to be typed again after the
  // new reading.
  enter.mockRejectedValueOnce(new ApiError(409, { message: '请重新读取后再试。', code: 'PASSWORD_KEY_EXPIRED' }));
  const entry = open();
  await isReady();
  send('1234');
  await vi.waitFor(() => expect(status()).toBe('已重新连接门店，请再输入一次密码。'));
  send('1234');
  expect(await entry).toBe(signedIn);
});

test('whoever types the password again before the new key is there is not asked for it once more', async () => {
  // This refusal has no code, only a message, and must lead to a new reading just the same.
  enter.mockRejectedValueOnce(new ApiError(409, { message: '密码验证连接已过期，请重新读取后再试。' }));
  let answer = (_: unknown): void => {};
  enter.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const entry = open();
  await isReady();
  // Set after the first reading has ended, so it holds the one that the refusal causes. The second
  // password is then typed while the new key is still on its way.
  const tellCashiers = holdCashiers();
  send('1234');
  await vi.waitFor(() => expect(roster).toHaveBeenCalledTimes(2));
  send('1234');
  tellCashiers();
  await vi.waitFor(() => expect(enter).toHaveBeenCalledTimes(2));
  // Noted while the second request is unanswered: the status must speak of checking and not ask
  // for the password again.
  const told = status();
  answer(signedIn);
  expect([await entry, told]).toEqual([signedIn, '正在验证密码…']);
});

test('whoever works elsewhere cannot be chosen, nor typed by number', async () => {
  context.cashier_availability = occupied(7);
  void open();
  await isReady();
  expect(element('.cashier-picker-trigger').textContent).toContain('Luis · 8');
  expect(element<HTMLButtonElement>('.cashier-choice[data-cashier="7"]').disabled).toBe(true);
  element('[data-entry-mode="number"]').click();
  // Leading zeros don't matter: 007 is cashier 7, who is busy, so the sign-in stops before any
  // request.
  element<HTMLInputElement>('[name="cashier_number"]').value = '007';
  send('1234');
  expect([status(), enter.mock.calls.length]).toEqual(['这位收银员已开班，请选其他人。', 0]);
});

test('an open shift goes on with its cashier and its cash, and with nobody else', async () => {
  context.cashier_availability = { occupied_ids: [7], resume_id: 7, blocked_reason: '' };
  // The shift's 123_450 cents must appear as 1234,50 and win over the shop's 1000,00. Noon UTC
  // falls on January 1 in every time zone from UTC−12 to just short of UTC+12, which keeps the
  // expected day steady there.
  context.current_shift = { ...openShift, opening_cash_cents: 123_450, opened_at: '2026-01-01T12:00:00.000Z' };
  enter.mockImplementation(async () => ({ ...signedIn, opening_cash_cents: 123_450 }));
  const entry = open();
  await isReady();
  const cash = element<HTMLInputElement>('#cashierOpeningCash');
  expect([submit().textContent, cash.value, cash.readOnly]).toEqual(['验证并继续本班', '1234,50', true]);
  // It was forgotten yesterday or before.
  expect(status()).toContain('1月1日开的班还没有交班');
  choose('Luis');
  expect([submit().disabled, element('#cashierEntryHelp p').textContent]).toEqual([
    true,
    '换人前，请先结束这台设备的当前班次。',
  ]);
  // Going back to the shift's own cashier lifts the block that choosing the other one caused.
  choose('继续本机班次');
  send('1234');
  expect((await entry)?.opening_cash_cents).toBe(123_450);
  expect(enter.mock.calls[0]?.[0]).toMatchObject({ cashier_id: 7, opening_cash_cents: 123_450 });
});

// The changes are functions because the table is built before beforeEach has made a context; each
// runs inside its own test.
test.each<[string, () => void, string, string]>([
  [
    'the drawer is another account’s',
    () => (context.cashier_availability = { ...occupied(), blocked_reason: '本班正在交班' }),
    '本班正在交班',
    '打开收银员管理',
  ],
  ['the shop has no cashiers', () => (context.items = []), '这家店还没有收银员。', '添加收银员'],
  [
    'all of them work elsewhere',
    () => (context.cashier_availability = occupied(7, 8)),
    '所有收银员都已在其他设备开班。',
    '打开收银员管理',
  ],
])('when %s, nobody gets in, and a key leads to where that changes', async (_, prepare, reason, key) => {
  prepare();
  void open();
  await vi.waitFor(() => expect(element('#cashierEntryHelp p').textContent).toContain(reason));
  expect([submit().disabled, element('#openCashierPage').textContent]).toEqual([true, key]);
});

test('who has just added the first cashier reads the list again, in place of a choice among nobody', async () => {
  const { items } = context;
  context.items = [];
  void open();
  await vi.waitFor(() => expect(element('#cashierEntryHelp p').textContent).toContain('还没有收银员'));
  expect(element('.cashier-picker-trigger').checkVisibility()).toBe(false);
  context.items = items;
  // An empty list is a successful reading, which sets no timer, so the key has to be pressed to
  // see the new cashier.
  element('#readCashiersAgain').click();
  await isReady();
  expect(element('.cashier-picker-trigger').checkVisibility()).toBe(true);
});

// A 403 withdraws the device's right and with it both names; a 500 may pass, so the names stay on
// show. Without a context nobody can sign in either way.
test.each([
  [403, 0],
  [500, 2],
])('after a refusal with %d the device still knows %d cashiers', async (code, known) => {
  void open();
  await isReady();
  element('#closeCashierEntry').click();
  // Rejects each further call too, so a repeated reading can't bring the names back.
  roster.mockRejectedValue(new ApiError(code, { message: '这台设备的授权已撤销。' }));
  void open();
  await vi.waitFor(() => expect(status()).toBe('这台设备的授权已撤销。'));
  expect([document.querySelectorAll('.cashier-choice').length, submit().disabled]).toEqual([known, true]);
});

test('an authorization that is renewed during the sign-in doesn’t end it', async () => {
  const renewed = new DOMException('这一步已停止', 'AbortError');
  // Answers for one call are used in order: the first reading loses the lease, the second gets it
  // back but is stopped as well, and the third receives the usual context.
  roster.mockImplementationOnce(async () => {
    Object.assign(scopeNow, { device_id: '', lease_id: '', lease_valid: false });
    throw renewed;
  });
  // Asked while there is none, answered under the new one.
  roster.mockImplementationOnce(async () => {
    Object.assign(scopeNow, cashierScope);
    throw renewed;
  });
  enter.mockRejectedValueOnce(renewed);
  const entry = open();
  await isReady();
  send('1234');
  expect(await entry).toBe(signedIn);
  // The stopped request is repeated unchanged, with the same operation and the same sealed
  // password.
  expect(enter.mock.calls[0]).toEqual(enter.mock.calls[1]);
});

test('a till that belongs to others by now opens for nobody', async () => {
  const entry = open();
  await isReady();
  enter.mockImplementation(async () => {
    // The account changes while the shop is answering. The sign-in itself succeeds, yet the dialog
    // must close with null.
    scopeNow.account_key = 'luis';
    return signedIn;
  });
  send('1234');
  expect([await entry, dialog().open]).toEqual([null, false]);
});

test('a shift from the time without a network keeps the till shut until the shop has taken it', async () => {
  // Offers a record of cashier 7, ignores what comes of it and then fails, as when the shop won't
  // take the shift. Until a later call succeeds, the till has to stay shut.
  const syncPending = vi.fn<OfflineCashiers['syncPending']>(async (_scope, hand) => {
    await hand('', { method: 'POST', json: { proof: { cashier_id: ana.id } } }).catch(() => {});
    throw new Error('这位收银员已在另一台设备开班');
  });
  const none = async () => null;
  window.VarnoCashierOffline = {
    prepareRequest: async () => ({ offline_key: 'sealed for me' }),
    syncPending,
    recordOnline: none,
    context: none,
    current: none,
    invalidate: none,
    remember: async () => true,
    enter: async () => signedIn,
  };
  vi.useFakeTimers();
  void open();
  await vi.advanceTimersByTimeAsync(100);
  expect([status(), submit().disabled]).toEqual([expect.stringContaining('正在等门店确认'), true]);
  expect(roster.mock.lastCall?.[0].get('offline_key')).toBe('sealed for me');
  // One retry interval of the reading. The shift is still refused, but by now the status can name
  // its cashier.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(status()).toContain('林小红 · 7 的开班记录正在等门店确认');
  // From now on nothing is left to hand in, so the reading after the next 20 seconds opens the
  // till.
  syncPending.mockResolvedValue(null);
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  await isReady();
  expect(status()).toBe('');
});

test('cashiers that didn’t come are asked for again by themselves', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  roster.mockReturnValueOnce(new Promise(() => {}));
  void open();
  await vi.waitFor(() => expect(roster).toHaveBeenCalledOnce());
  // The two jumps follow the reading's own limits: 15 seconds until it gives up, then 20 until it
  // asks again, which makes two requests.
  vi.advanceTimersByTime(15_000);
  await vi.waitFor(() => expect(status()).toContain('超过15秒没有回应'));
  vi.advanceTimersByTime(20_000);
  await isReady();
  expect(roster).toHaveBeenCalledTimes(2);
});

test('without a network a cashier whose password this device can’t check hears why she must wait', async () => {
  void open();
  await isReady();
  element('#closeCashierEntry').click();
  roster.mockRejectedValue(new TypeError('Failed to fetch'));
  // An own context may lack the password key because it is marked offline_local. It lists only
  // cashier 7, while the names kept from the first opening include 8 as well.
  const { password_key: _key, ...known } = context;
  const ownContext = { ...known, items: [ana], offline_local: true };
  const enterHere = vi.fn<OfflineCashiers['enter']>().mockResolvedValue({ ...signedIn, local_offline: true });
  window.VarnoCashierOffline = {
    context: async () => ownContext,
    enter: enterHere,
  } as Partial<OfflineCashiers> as never;
  // The second round shows that the shorter list of the device didn't replace the kept names:
  // cashier 8 must still be known and told why.
  for (const _opening of [1, 2]) {
    void open();
    await isReady();
    expect(status()).toMatch(/输入原密码即可继续收银。Luis：等网络恢复/);
    element('[data-entry-mode="number"]').click();
    // 08 means cashier 8, whom this device can't check, so the local sign-in must not even be
    // tried.
    element<HTMLInputElement>('[name="cashier_number"]').value = '08';
    send('1234');
    await vi.waitFor(() => expect(status()).toMatch(/^Luis：等网络恢复/));
    expect(enterHere).not.toHaveBeenCalled();
    element('#closeCashierEntry').click();
  }
  const entry = open();
  await isReady();
  send('1234');
  expect((await entry)?.local_offline).toBe(true);
  // Cashier 7 is checked on the device, with the opening cash of the own context.
  expect(enterHere.mock.lastCall?.[1]).toMatchObject({ cashier_id: ana.id, opening_cash_cents: 100_000 });
});

test('a device that can check no password of the shop doesn’t say that there are no cashiers', async () => {
  roster.mockRejectedValue(new TypeError('Failed to fetch'));
  window.VarnoCashierOffline = {
    context: async () => ({ ...context, items: [], offline_local: true }),
  } as Partial<OfflineCashiers> as never;
  void open();
  await vi.waitFor(() => expect(status()).toContain('收银员登录需要网络'));
  // An empty list from the device says nothing about the shop, so the help about missing cashiers
  // stays hidden, though nobody can sign in.
  expect([element('#cashierEntryHelp').hidden, submit().disabled]).toEqual([true, true]);
  delete window.VarnoCashierOffline;
});

test('a line that was dead a moment ago isn’t waited for at the next sign-in', async () => {
  // A time-out in the queue marks the shop as silent, which the next ordinary reading takes into
  // account.
  await whileQueueWaits(() => Promise.reject(new DOMException('', 'TimeoutError'))).catch(() => {});
  // Would hang if it were asked; the count of 0 below shows that the own context was used straight
  // away.
  roster.mockReturnValue(new Promise(() => {}));
  window.VarnoCashierOffline = {
    context: async () => ({ ...context, offline_local: true }),
  } as Partial<OfflineCashiers> as never;
  void open();
  await isReady();
  expect([status(), roster.mock.calls.length]).toEqual([expect.stringContaining('已使用本机验证资料'), 0]);
  // A wait that ends well takes the silence back. The cleanup after each test doesn't do this, and
  // the next test needs a shop that is asked.
  await whileQueueWaits(async () => {});
  delete window.VarnoCashierOffline;
});

test('when the cashiers don’t come, a key asks for them again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const again = element('#readCashiersAgain');
  roster.mockReturnValueOnce(new Promise(() => {}));
  void open();
  await vi.waitFor(() => expect(roster).toHaveBeenCalled());
  expect(again.hidden).toBe(true);
  vi.advanceTimersByTime(15_000);
  await vi.waitFor(() => expect(status()).toContain('超过15秒没有回应'));
  // Reads again at once, without the 20 seconds of the timer. The key is hidden while a reading
  // runs and again after it has succeeded.
  again.click();
  await isReady();
  expect(again.hidden).toBe(true);
});
