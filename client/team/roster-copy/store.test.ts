/*
 * Runs the store on a `Map` in place of device storage, with mocked readers and a context that
 * each test may replace. `beforeEach` builds all of it anew, and the store asks for the context
 * through a callback, so assigning `context` is enough to sign out, change shops or go offline.
 * Tests fill the store through its `remember…` calls or its guarded requests, change something,
 * then look at `cached`. Where it matters what was really written, they look into `texts` itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CashierList } from '../../../contract/cashier';
import { type PaymentPolicy, usualPaymentOrder } from '../../../contract/checkout';
import type { StaffWorkspaceReply, TeamPeopleList } from '../../../contract/people';
import { listOf, person } from '../people-under-test';
import type { TeamBackupContext } from './reads';
import { create, type TeamBackupStore } from './store';

/**
 * One person, so a backup that keeps this list has to report a `people_count` of 1.
 */
const list = listOf([person('ana')], { enabled: true });
/**
 * Holds more than a copy may keep: the capabilities, `at_work` and the password flags are there so
 * that a test can see them dropped. Its `resource_id` is also the one that shortcuts and payment
 * are copied against.
 */
const cashiers: CashierList = {
  resource_id: 'shop',
  supported: true,
  version: '3',
  total: 1,
  items: [
    {
      id: 1,
      number: '1',
      name: 'Ana',
      note: '',
      disabled: false,
      has_password: true,
      has_short_password: false,
      at_work: null,
    },
  ],
  capabilities: { create: true, edit: true, payment_policy: true, opening_cash: true },
};
/**
 * `can_edit` is true on purpose, because the copy has to come back with false.
 */
const shortcuts = {
  resource_id: 'shop',
  supported: true,
  version: 'a'.repeat(64),
  can_edit: true,
  items: [{ key: 'A', category_id: 4, name: '蔬菜' }],
  categories: [{ id: 4, name: '蔬菜' }],
};
const both = <Value>(value: Value) => ({ android: value, windows: value });
/**
 * Methods, orders and enabled lists are all built from `usualPaymentOrder`, so they agree with
 * each other. A test that changes one of them alone gets a policy that contradicts itself.
 */
const payment: PaymentPolicy = {
  resource_id: 'shop',
  store_id: 's1',
  scope: { account_key: '7', resource_id: 'shop', device_id: 'd', permission_version: '1', lease_id: '' },
  version: null,
  can_edit: true,
  methods: usualPaymentOrder.map((code) => ({ code, enabled: true })),
  platform_ordering_supported: true,
  platform_orders: both([...usualPaymentOrder]),
  platform_versions: both('b'.repeat(64)),
  platform_enabled_supported: true,
  platform_enabled: both([...usualPaymentOrder]),
};
/**
 * Ready, but without `initial_people`, so a backup has to ask `readPeople` unless a test brings
 * the people along. The changes are spread last and win over the defaults.
 */
const workspace = (changes: Partial<StaffWorkspaceReply> = {}): StaffWorkspaceReply => ({
  state: 'ready',
  resource_id: 'shop',
  store_id: 's1',
  can_enable: false,
  ...changes,
});
/**
 * Failures of the team's routes carry a `status`, and the store decides by it which copies to
 * drop.
 */
const refused = (status: number) => Object.assign(new Error('refused'), { status });

let texts: Map<string, string>;
let context: TeamBackupContext | null;
let store: TeamBackupStore;
/**
 * The three mocks live as long as the module, so `beforeEach` resets them; otherwise calls counted
 * in one test would show up in the next one's `toHaveBeenCalledTimes`.
 */
const readContext = vi.fn();
const readPeople = vi.fn();
const readCashiers = vi.fn();

beforeEach(() => {
  texts = new Map();
  context = { key: 'ana@shop', legacyKey: '', resource: 'shop', online: true };
  readContext.mockReset().mockResolvedValue(workspace());
  readPeople.mockReset().mockResolvedValue(list);
  readCashiers.mockReset().mockResolvedValue(cashiers);
  store = create({
    storage: {
      // A `Map` gives undefined for a missing key, which is turned into null as browser storage
      // would answer.
      read: (key) => texts.get(key) ?? null,
      write: (key, text) => texts.set(key, text),
      remove: (key) => texts.delete(key),
    },
    // A function rather than the value, so a store that already exists sees a context assigned in
    // the middle of a test.
    context: () => context,
    readContext,
    readPeople,
    readCashiers,
    now: () => 1000,
  });
});
afterEach(() => {
  // Fake timers would otherwise stay on after the test that asked for them, and later tests would
  // run on a stopped clock.
  vi.useRealTimers();
});

/**
 * Keeps one copy of each kind. The cashiers go in before shortcuts and payment, which are checked
 * against the resource of the kept cashiers.
 */
async function fill(): Promise<void> {
  store.rememberPeople(list, 's1');
  store.rememberCashiers(cashiers);
  store.rememberSetting('shortcuts', shortcuts);
  store.rememberSetting('payment', payment);
  await store.summaryRequest(1, '2027-01-01', 'day', () => '12 笔');
}
/**
 * The result follows the order of this list, so expected lists have to name the kinds in the same
 * order.
 */
const kept = (): string[] =>
  (['people', 'cashiers', 'shortcuts', 'payment', 'summaries'] as const).filter((kind) => store.cached(kind));

test('a copy grants no right and tells nobody’s secrets', async () => {
  const secretive = { ...person('ana', { feature_permissions: ['team', 'team'] }), identity_document: '30123456' };
  store.rememberPeople(listOf([secretive], { can_create: true }), 's1');
  await fill();
  expect(store.cached('cashiers')).toMatchObject({ capabilities: {}, items: [{ name: 'Ana' }] });
  expect([store.cached('shortcuts')?.can_edit, store.cached('payment')?.can_edit]).toEqual([false, false]);
  // `cached` applies the copying rules once more to what it reads, so only the raw texts show what
  // was stored, such as `at_work` of a cashier or a `can_edit` that is still true.
  expect([...texts.values()].join()).not.toMatch(/can_create|"can_edit":true|30123456|at_work/);
});

test.each<[string, Partial<TeamBackupContext> | null]>([
  ['another account or other rights', { key: 'luis@shop' }],
  ['another database', { resource: 'bazar' }],
  ['nobody', null],
])('%s gets nothing of what was kept', async (_who, change) => {
  await fill();
  // Makes sure that all five were there, so the empty result below comes from the new context and
  // not from a failed filling.
  expect(kept()).toHaveLength(5);
  // A null change ends the chain at once and leaves no context; the other rows change one field
  // and keep the rest.
  context = change && context && { ...context, ...change };
  expect([kept(), store.cachedSummary(1, '2027-01-01', 'day')]).toEqual([[], null]);
});

test('who asks the same at the same time gets the same answer', async () => {
  const second = vi.fn();
  const answers = await Promise.all([
    store.settingRequest('payment', async () => payment),
    store.settingRequest('payment', second),
  ]);
  // The second fetch never runs: both callers get the answer of the first.
  expect([answers, second.mock.calls]).toEqual([[payment, payment], []]);
});

test.each<[string, () => void]>([
  ['the store was changed', () => store.invalidate()],
  ['the rights were taken away', () => store.forget()],
  [
    'another shop was chosen',
    () => {
      context = { key: 'ana@bazar', legacyKey: '', resource: 'bazar', online: true };
    },
  ],
])('an answer is refused when it comes after %s', async (_what, change) => {
  const answerLate = async () => {
    // The change happens inside the fetch, after the read has begun and before its answer is
    // handed back.
    change();
    return cashiers;
  };
  await expect(store.cashiersRequest(answerLate)).rejects.toThrow('账号、门店或人员权限已变化');
  // Refusing the answer isn't enough; nothing of it may have reached storage either.
  expect(texts.size).toBe(0);
});

// A 403 about a setting costs only that setting's copy, while a 403 about the cashiers or any 401
// in these rows costs all five. A 500 says nothing about rights, so every copy stays.
test.each([
  [403, 'payment', ['people', 'cashiers', 'shortcuts', 'summaries']],
  [401, 'payment', []],
  [403, 'cashiers', []],
  [500, 'cashiers', ['people', 'cashiers', 'shortcuts', 'payment', 'summaries']],
])('a %d about the %s leaves %j', async (status, asked, left) => {
  await fill();
  const fail = () => Promise.reject(refused(status));
  const reading = asked === 'payment' ? store.settingRequest('payment', fail) : store.cashiersRequest(fail);
  await expect(reading).rejects.toThrow('refused');
  expect(kept()).toEqual(left);
});

test('offline nothing is asked, and without a store a setting is read as if there were no copies', async () => {
  const fetch = vi.fn(async () => shortcuts);
  context = context && { ...context, online: false };
  // Nothing is kept yet, so the message says that there is no backup. Once the shortcuts are
  // remembered, the same request fails with the message that points to the copy.
  await expect(store.settingRequest('shortcuts', fetch)).rejects.toThrow('当前离线，这台设备上也没有备份');
  store.rememberSetting('shortcuts', shortcuts);
  await expect(store.settingRequest('shortcuts', fetch)).rejects.toThrow('当前离线，显示上次人员备份');
  // Has to come before the context is taken away, because without one the setting request calls
  // `fetch` directly.
  expect(fetch).not.toHaveBeenCalled();
  context = null;
  await expect(store.settingRequest('shortcuts', fetch)).resolves.toBe(shortcuts);
  await expect(store.cashiersRequest()).rejects.toThrow('请先选择门店和账号');
  expect(() => [store.forget(), store.invalidate()]).not.toThrow();
});

test('a read that takes too long is given up', async () => {
  vi.useFakeTimers();
  let signal: AbortSignal | undefined;
  const reading = store.cashiersRequest((given) => {
    signal = given;
    return new Promise(() => {});
  });
  const failure = expect(reading).rejects.toThrow('太久没有答复');
  await vi.advanceTimersByTimeAsync(20_000);
  await failure;
  expect(signal?.aborted).toBe(true);
});

test('people who were kept before the device had its lease move to their new name', () => {
  store.rememberPeople(list, 's1');
  context = { key: 'ana@shop+lease', legacyKey: 'ana@shop', resource: 'shop', online: true };
  // This read is what moves the copy: afterwards a single key is left, and it is the one with the
  // lease.
  expect(store.cached('people')?.items).toMatchObject([{ display_name: 'ana' }]);
  expect([...texts.keys()]).toEqual([expect.stringContaining('lease')]);
  expect(store.cached('people')?.store_id).toBe('s1');
});

test('a copy has its limits, and the one before it stays', () => {
  const people = (name: string): TeamPeopleList => listOf([person('ana', { display_name: name })]);
  // The 19,000 people are refused for their size. Doubled to 38,000, with each person in it twice,
  // the list is refused with another message.
  const long = Array.from({ length: 19_000 }, (_, index) => person(`n${index}`));
  store.rememberPeople(people('x'.repeat(3000)), 's1');
  expect(store.cached('people')?.items[0]?.display_name).toHaveLength(2048);
  expect(() => store.rememberPeople(listOf(long), 's1')).toThrow('人员备份过大');
  expect(() => store.rememberPeople(listOf([...long, ...long]), 's1')).toThrow('不完整');
  expect(() => store.rememberPeople({ ...list, original_devices_sync: 'unavailable' }, 's1')).toThrow('未核对完整');
  // Each of the three refusals came before anything was written, so the one person from the first
  // call is still there.
  expect(store.cached('people')?.items).toHaveLength(1);
});

// The second row puts the first method in twice and leaves out the last, so the number of methods
// stays right and counting alone wouldn't notice.
test.each([
  ['eleven ways to pay', { ...payment, methods: payment.methods.slice(1) }],
  ['one way twice', { ...payment, methods: [payment.methods[0], ...payment.methods.slice(0, -1)] as never }],
  ['another database', { ...payment, resource_id: 'bazar' }],
])('payment settings with %s are shown, not kept', async (_what, reply) => {
  // Gives the policy a database to be held against; the row with `bazar` differs from the `shop`
  // kept here.
  store.rememberCashiers(cashiers);
  await expect(store.settingRequest('payment', async () => reply)).resolves.toBe(reply);
  await expect(store.settingRequest('payment', async () => reply, { requireBackup: true })).rejects.toThrow();
  expect(store.cached('payment')).toBeNull();
});

test('payment settings with a way to pay that this page doesn’t know are kept whole', () => {
  // The unknown code stands first, so the comparison also shows that the order of the methods is
  // kept.
  const codes = ['of-later', ...usualPaymentOrder] as never;
  const methods = [{ code: 'of-later' as never, enabled: true }, ...payment.methods];
  store.rememberCashiers(cashiers);
  store.rememberSetting('payment', { ...payment, methods, platform_orders: both(codes) });
  expect(store.cached('payment')?.methods).toEqual(methods);
});

test('only one day of the cashiers is kept', async () => {
  await store.summaryRequest(1, '2027-01-01', 'day', () => '12 笔');
  await store.summaryRequest(2, '2027-01-01', 'day', () => '3 笔');
  expect(store.cachedSummary(1, '2027-01-01', 'day')).toBe('12 笔');
  // A new day replaces the whole record, so cashier 2 loses her entry although only cashier 1 was
  // asked about. The 600 characters are cut to 500.
  await store.summaryRequest(1, '2027-01-02', 'day', () => 'x'.repeat(600));
  expect(store.cachedSummary(2, '2027-01-01', 'day')).toBeNull();
  expect(store.cachedSummary(1, '2027-01-02', 'day')).toHaveLength(500);
});

const whole = '/api/identity/profiles?store_id=s1&search=&job_key=&status=';

test('the list of people is kept when it is whole', async () => {
  const api = store.peopleApi(async <Reply>() => list as Reply, 'shop', 's1');
  // A filtered list is passed on but not kept, since it would pass for the whole team later.
  await api(whole.replace('search=', 'search=ana'));
  expect(store.cached('people')).toBeNull();
  await api(whole);
  expect(store.cached('people')?.items).toHaveLength(1);
  context = context && { ...context, resource: 'bazar' };
  // The request function was made for `shop` and refuses to work once the context names another
  // resource.
  await expect(api(whole)).rejects.toThrow('门店已经切换');
});

test('a list from before a change is refused; two changes at once are both made', async () => {
  const writes: Promise<unknown>[] = [];
  const answer = async <Reply>(_path: string, body?: object): Promise<Reply> => {
    // Lets the calls below fill `writes` first. Without this pause the read would wait for an
    // empty array and could end before the changes.
    await null;
    if (!body) await Promise.all(writes);
    return list as Reply;
  };
  const api = store.peopleApi(answer, 'shop', 's1');
  const reading = api(whole);
  // Each change makes the running read stale, but not the other change, so the read is rejected
  // and both changes are fulfilled.
  writes.push(api('/api/identity/profiles/1/save', {}), api('/api/identity/profiles/2/save', {}));
  const ends = await Promise.allSettled([reading, ...writes]);
  expect(ends.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
});

test('a refusal about the people takes all copies away', async () => {
  await fill();
  const api = store.peopleApi(() => Promise.reject(refused(403)), 'shop', 's1');
  await expect(api(whole)).rejects.toThrow();
  expect(kept()).toEqual([]);
});

// Each row gives what differs in the workspace reply, what the result must contain and how often
// `readPeople` may be called.
test.each<[string, Partial<StaffWorkspaceReply>, object, number]>([
  ['asks for the people', {}, { people: true, complete: true, people_count: 1 }, 1],
  [
    'takes the people who came along',
    { initial_people: { version: 1, resource_id: 'shop', store_id: 's1', data: list } },
    { people: true, people_count: 1 },
    0,
  ],
  ['forgets the people of a store without a team', { state: 'not_enabled' }, { people: true, people_count: 0 }, 0],
  ['refuses another store', { resource_id: 'bazar' }, { people: false, complete: false, cashiers: true }, 0],
])('a backup %s', async (_what, reply, result, reads) => {
  // An earlier copy has to exist, or the row about a store without a team would count 0 people
  // even if nothing were removed.
  store.rememberPeople(list, 's1');
  readContext.mockResolvedValue(workspace(reply));
  expect(await store.backup()).toMatchObject({ cashier_count: 1, ...result });
  expect(readPeople).toHaveBeenCalledTimes(reads);
});
