/*
 * Runs real backup runs against a scripted server and a simulated phone, and checks what is asked,
 * what is kept and what is shown. Each test queues replies per path, starts a run through
 * services, then reads back the feed queries, localStorage, the recorded history and the shared
 * state. The setup gives each test an empty phone and answers for the metadata and the offers, so
 * a test queues these only where they matter. Tests that involve waits replace setTimeout and push
 * the time on step by step.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { backupPaths, type ProductFeedPage } from '../../../contract/backup';
import { checkoutPaths } from '../../../contract/checkout';
import { editorPaths } from '../../../contract/editor';
import { json, offline, openScriptedPage, type ScriptedServer } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { pretendHidden, pretendHost } from '../../ui/page-under-test';
import { createAttempt, createStore } from '../copy-card/records';
import { copiedPurchaseOffers } from '../phone-copy/purchase-offers';
import { TestPhone } from '../phone-under-test';
import { maybeStartAndroidProductBackup } from './automatic';
import { runAndroidProductBackup } from './run';

const metadata = { categories: [{ code: '1' }], units: [], subcategories: [] };
const metadataKey = 'offline-metadata:7';

/**
 * The run asks for the next page with next_cursor, so page(['1'], 10, true) leads to a request
 * with cursor 10. The item_count here is 2 on every page; a result of 3 after a third product
 * therefore shows that the run's count doesn't come from the page.
 */
const page = (barcodes: string[], next_cursor: number, has_more = false): Response =>
  json({
    events: barcodes.map((barcode) => ({ operation: 'upsert', barcode, product: { barcode } })),
    next_cursor,
    has_more,
    remaining: has_more ? 1 : 0,
    item_count: 2,
  } as ProductFeedPage);

let server: ScriptedServer;

/** The phone app, connected, with an empty phone. */
beforeEach(() => {
  localStorage.clear();
  pretendHost('VarnoAndroid/1.0.0');
  window.VarnoAndroid = new TestPhone();
  server = openScriptedPage();
  server.answer(editorPaths.metadata, json(metadata), json(metadata), json(metadata));
  // Three separate replies, because the body of a Response can be read only once and some tests
  // run more than one copy.
  server.answer(checkoutPaths.catalog, ...[1, 2, 3].map(() => json({ purchase_rules: [] })));
  provide({
    runAndroidProductBackup,
    maybeStartAndroidProductBackup,
    androidCatalogOnline: () => true,
    posProductMetadataCacheKey: () => `7|remote||${state.account?.id}`,
    loadPosProductMetadata: () => services.api(editorPaths.metadata),
    offlineProductMetadataKey: (id) => `offline-metadata:${id}`,
    renderAndroidProductBackup: () => {},
    renderAndroidBackupHistory: () => {},
    reconcileSyncedProductDrafts: vi.fn(),
    refreshAndroidCashierBackups: async () => {},
  });
  vi.stubGlobal('VarnoBackupHistory', { createAttempt, createStore });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  delete window.VarnoAndroid;
  pretendHidden(false);
  pretendHost();
});

const feed = () => server.to(backupPaths.feed).map(({ address }) => new URL(address, location.origin).searchParams);
const cursors = () => feed().map((query) => query.get('cursor'));
/** Real replies take real time; the waits between them don't. */
async function passTime(isOver: () => boolean): Promise<void> {
  // Goes on in steps of 400 ms until the condition holds, so a test needn't know how many waits a
  // run has. The async variant lets pending promises settle between the timers. A condition that
  // never comes true ends only with the test's own time limit.
  while (!isOver()) await vi.advanceTimersByTimeAsync(400);
}
const history = () => createStore(localStorage).list('7|1');
const kept = () => JSON.parse(localStorage.getItem(metadataKey) ?? 'null');

test('a copy counts once it is whole, and its categories with it; who asks meanwhile shares the run', async () => {
  // The second reply is a function, so its check runs while the last page is being requested. The
  // categories are only staged by then: copyProducts keeps them after the page loop has ended.
  server.answer(backupPaths.feed, page(['1'], 10, true), () => {
    expect(kept()).toBeNull();
    return page(['2'], 20);
  });
  const running = services.runAndroidProductBackup({ manual: true });
  // The first call reaches startRun without an await, so its promise is already in the state when
  // this one looks. This call joins it, which is why the feed sees two requests and the history
  // gets one record.
  expect(await services.runAndroidProductBackup()).toMatchObject({ complete: true, item_count: 2 });
  expect(await running).toMatchObject({ complete: true });
  // Only the first page of a run asks the server to refresh; the page after it reads on with
  // false.
  expect(feed().map((query) => query.get('refresh'))).toEqual(['true', 'false']);
  expect(kept()).toEqual(metadata);
  expect(services.reconcileSyncedProductDrafts).toHaveBeenCalledExactlyOnceWith('7', expect.any(Number));
  expect(history()).toMatchObject([
    { trigger: 'manual', mode: 'full', status: 'success', pages: 2, upserts: 2, categories: 1, item_count: 2 },
  ]);
  // The key shows how it ended, and a second press means that.
  expect(await services.runAndroidProductBackup({ manual: true })).toBeUndefined();
});

test('a press while the page still looks for the database waits for it', async () => {
  let find = (): void => {};
  const found = new Promise<void>((resolve) => (find = resolve));
  let isOnline = false;
  // Parsing an empty object gives a value without a type, so it can stand in for the whole
  // service; the next line adds the one method needed here.
  provide({ androidCatalogOnline: () => isOnline, databaseDetection: JSON.parse('{}') });
  services.databaseDetection.whenSettled = () => found;
  state.databaseDetectionPending = true;
  server.answer(backupPaths.feed, page(['1'], 10));
  const running = services.runAndroidProductBackup({ manual: true });
  expect(state.productBackupRun?.state).toBe('running');
  // Both values must change before the promise resolves: once the wait is over, joinOrStart asks
  // whether the catalogue is online and throws if it isn't.
  state.databaseDetectionPending = false;
  isOnline = true;
  find();
  expect(await running).toMatchObject({ complete: true });
});

test('what the network breaks off leaves the earlier copy as it is, and goes on from there', async () => {
  server.answer(backupPaths.feed, page(['1'], 10));
  await services.runAndroidProductBackup();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  server.answer(editorPaths.metadata, json({ ...metadata, units: [{ code: 'kg' }] }), json(metadata));
  // Three broken replies use up one read: the first try and two more, after waits of 800 and 1600
  // ms. With fewer, the run would recover and not fail.
  server.answer(backupPaths.feed, page(['2'], 20, true), offline(), offline(), offline(), page(['3'], 30));
  // The expectation is attached before the time moves on, so the rejection has a handler when it
  // comes; otherwise it would count as unhandled.
  const failed = expect(services.runAndroidProductBackup()).rejects.toThrow('连接请求失败');
  await passTime(() => state.productBackupRun?.state === 'failed');
  await failed;
  expect(kept()).toEqual(metadata);
  expect(Object.keys(localStorage).filter((key) => key.includes('staging'))).toEqual([]);

  const resumed = services.runAndroidProductBackup();
  await passTime(() => state.productBackupRun?.state === 'complete');
  expect(await resumed).toMatchObject({ complete: true, item_count: 3 });
  // The first 20 is followed by its two repeats, and the last 20 belongs to the resumed run. Page
  // 20 had been taken over before the failure, so nothing starts again from 10.
  expect(cursors()).toEqual(['0', '10', '20', '20', '20', '20']);
  expect(history().map(({ mode, status }) => [mode, status])).toEqual([
    ['resume', 'success'],
    ['incremental', 'failed'],
    ['full', 'success'],
  ]);
});

test('the offers on whole purchases come with the last page, for whoever may sell', async () => {
  const kept = (): unknown => copiedPurchaseOffers()?.map(({ id }) => id);
  server.answer(backupPaths.feed, page(['1'], 10, true), page(['2'], 20));
  server.answer(checkoutPaths.catalog, json({ purchase_rules: [{ id: '7' }] }));
  await services.runAndroidProductBackup();
  // Two pages but one request for the offers: they are read only when has_more is false.
  expect([kept(), server.to(checkoutPaths.catalog).length]).toEqual([['7'], 1]);
  state.account = { id: '2' } as never;
  expect(kept()).toBeUndefined();
  state.account = { id: '1' } as never;

  // The phone doesn't take over a page that an offer may have come with: the next run asks for both again.
  server.answer(backupPaths.feed, page(['3'], 30));
  // Any status but 403 is thrown on by readPurchaseOffers, before the page is handed to the
  // copying loop. The phone thus stays at cursor 20 instead of 30, and the earlier offers stay
  // too.
  server.answer(checkoutPaths.catalog, json({}, 500));
  await expect(services.runAndroidProductBackup()).rejects.toThrow();
  expect([kept(), cursors().at(-1), JSON.parse(window.VarnoAndroid?.getProductBackupStatus?.('7') ?? '')]).toEqual([
    ['7'],
    '20',
    expect.objectContaining({ cursor: 20 }),
  ]);

  server.answer(backupPaths.feed, page(['3'], 30));
  // A 403 means no offers and not a failure: the run completes, and null replaces the offers kept
  // before.
  server.answer(checkoutPaths.catalog, json({}, 403));
  expect(await services.runAndroidProductBackup()).toMatchObject({ complete: true });
  expect(kept()).toBeUndefined();
});

test.each([
  ['another person signs in', () => Object.assign(state, { account: { id: '2' } }), '已经切换', undefined],
  ['the page is hidden', () => pretendHidden(true), '已暂停', 'failed'],
  ['the app ends the run', () => state.productBackupAbort?.abort(), '已暂停', 'failed'],
])('nothing more is copied once %s', async (_name, change, message, shown) => {
  server.answer(
    backupPaths.feed,
    () => {
      // The change happens while the first page is on its way. The check after the read then
      // throws in place of the reply, so the page never reaches the phone and no second one is
      // requested.
      change();
      return page(['1'], 10, true);
    },
    page(['2'], 20),
  );
  await expect(services.runAndroidProductBackup()).rejects.toThrow(message);
  expect(cursors()).toEqual(['0']);
  expect(kept()).toBeNull();
  // After a change of account the run no longer belongs to what is shown, so its state is cleared;
  // in the other two cases it is still current and is shown as failed.
  expect(state.productBackupRun?.state).toBe(shown);
});

test('a handheld terminal copies only when its user asks for it', async () => {
  vi.stubGlobal('VarnoSunmiHandheld', { enabled: () => true });
  expect(await services.runAndroidProductBackup()).toEqual({ complete: false, paused: true });
  expect(server.sent).toEqual([]);
  server.answer(backupPaths.feed, page(['1'], 10));
  expect(await services.runAndroidProductBackup({ manual: true })).toMatchObject({ complete: true });
});

describe('by itself', () => {
  // Date is replaced as well, so that a test can move the clock past the minute between two
  // questions.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] }));

  // Gives the check flag of each feed request made on this occasion: 'true' only asks whether the
  // copy is behind, 'false' fetches a page. An empty list means that the server wasn't asked.
  async function occasion(...replies: Response[]): Promise<(string | null)[]> {
    const before = feed().length;
    server.answer(backupPaths.feed, ...replies);
    services.maybeStartAndroidProductBackup();
    await passTime(() => !state.productBackupAutomaticStarted);
    return feed()
      .slice(before)
      .map((query) => query.get('check'));
  }

  test('the phone asks whether its copy is behind, and not again for a minute once it is not', async () => {
    // A server that isn't ready starts no copy, even with changed set, and doesn't begin the quiet
    // minute: the next occasion asks again at once.
    expect(await occasion(json({ ready: false, changed: true }))).toEqual(['true']);
    expect(await occasion(json({ ready: true, changed: true }), page(['1'], 10))).toEqual(['true', 'false']);
    expect(await occasion()).toEqual([]);
    vi.setSystemTime(Date.now() + 60_000);
    expect(await occasion(json({ ready: true, changed: false }))).toEqual(['true']);
    expect(await occasion()).toEqual([]);
  });

  test('a copy that is known to be behind is brought up to date at the next occasion', async () => {
    // The question finds the copy behind, but the page is refused. That finding outlives the
    // failed run, so the next occasion fetches without asking first.
    expect(await occasion(json({ ready: true, changed: true }), json({}, 403))).toEqual(['true', 'false']);
    expect(await occasion(page(['1'], 10))).toEqual(['false']);
  });

  test('it waits until the user has done with what he does', async () => {
    state.marketSearchLoading = true;
    server.answer(backupPaths.feed, json({ ready: true, changed: false }));
    services.maybeStartAndroidProductBackup();
    await vi.advanceTimersByTimeAsync(5000);
    expect(feed()).toEqual([]);
    state.marketSearchLoading = false;
    // Nothing calls the start again: the attempt begun above is still waiting and goes on by
    // itself once the search has ended.
    await passTime(() => !state.productBackupAutomaticStarted);
    expect(feed()).not.toEqual([]);
  });
});
