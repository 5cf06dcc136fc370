/*
 * Runs the phone's catalogue in a page with a pretended host: reads of the phone's copy and of the
 * database's list go to a test phone and a scripted server, and provide replaces the services
 * around them. Each test starts from a connected database and a whole copy, then changes the
 * shared phone, server, lease or state before or during a read. Results are mostly seen through
 * the text of shown, the number of requests in reads and the messages in said. A refresh can
 * answer while another read goes on, which allReadsEnded waits for.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { type InquiryRow, inquiryPaths } from '../../../contract/inquiry';
import { json, offline, openScriptedPage, refusal, type ScriptedServer } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHidden, pretendHost } from '../../ui/page-under-test';
import { startPhoneCopy } from '../phone-copy/start';
import { TestPhone } from '../phone-under-test';
import { startPhoneCatalogue } from './start';

/** More than fit into one page of the copy. */
const copied = Array.from({ length: 250 }, (_, index) => ({ barcode: String(index), name: 'copied' }));
/**
 * Shares its barcode with a product of the copy, so the name tells which source is shown, and a
 * count other than 1 or 250 would betray a mixture.
 */
const live: InquiryRow[] = [{ barcode: '0', name: 'live' }];

let phone: TestPhone;
let server: ScriptedServer;
let lease: { lease_id: string; permission_version: string; permissions: string[] };
/**
 * Whether the copy is the chosen source. Only markDatabaseBackupRecovered clears it by itself, so
 * it also shows whether an online read got as far as that call.
 */
let usesCopy: boolean;
/**
 * Titles of inquiry messages and texts of search and failure messages, in the order in which they
 * come. The detail text of an inquiry message isn't kept.
 */
let said: string[];

/** The phone app, connected to its database, with a whole copy of it. */
beforeEach(() => {
  document.body.innerHTML = '<select id="priceStoreSelect"><option>1<option>2</select>';
  pretendHost('VarnoAndroid/1.0.0');
  phone = new TestPhone(copied);
  window.VarnoAndroid = phone;
  server = openScriptedPage();
  server.answer(inquiryPaths.list, json(live), json(live));
  lease = { lease_id: 'a', permission_version: '1', permissions: ['view_products'] };
  usesCopy = false;
  said = [];
  startPhoneCopy();
  startPhoneCatalogue();
  provide({
    // An empty lease_id means no lease at all. The lease is read anew at each call, so a test
    // changes the rights by changing the object, and the user is whoever the caller names.
    activeOfflineAuthorizationLease: (user, resource) =>
      resource && lease.lease_id
        ? { ...JSON.parse(`{"device_id":"d","user_id":"${user?.id}","resource_id":"7"}`), ...lease }
        : null,
    usingChosenDatabaseBackup: () => usesCopy,
    databaseBackupChoice: () => null,
    databaseBackupReconnectPending: () => false,
    markDatabaseBackupRecovered: () => {
      usesCopy = false;
    },
    verifyDatabaseBackupConnection: async () => true,
    matrixProductReadDenied: () => false,
    hasActiveAndroidMissingProductPrompt: () => false,
    prepareInquiryCatalogue: async () => {},
    applyAndroidCatalogQuery: () => {},
    renderOfflineProductDraftCard: () => {},
    showInquiryMessage: (_kind, title) => said.push(title),
    showOfflineProductSearchMessage: (message) => said.push(message),
    showCatalogueFailure: (message) => said.push(message),
  });
});
afterEach(() => {
  // One test switches to fake timers and leaves it to this line to bring the real ones back.
  vi.useRealTimers();
  vi.unstubAllGlobals();
  delete window.VarnoAndroid;
  pretendHidden(false);
  pretendHost();
});

/** How many products, and where they are from. */
const shown = () => {
  // Null means that nothing may be shown at present, even if state still holds rows.
  const rows = services.androidCatalogAvailable() ? state.androidCatalogRows : null;
  return rows ? `${rows.length} ${rows[0]?.name}` : null;
};
const reads = () => server.to(inquiryPaths.list).length;
/**
 * Both kinds of read put their promise into this field, and a read clears it only if no later one
 * has replaced it.
 */
const allReadsEnded = () => vi.waitFor(() => expect(state.androidCatalogPromise).toBeNull());

describe('the connected phone', () => {
  test('shows its whole copy until the products of the database have come', async () => {
    expect(await services.refreshAndroidCatalog()).toBe(true);
    expect(shown()).toBe('250 copied');
    expect(state.androidCatalogPreview).toBe(true);
    // The refresh has answered with the preview, while the read of the database goes on; its
    // single product then replaces all 250 and isn't added to them.
    await allReadsEnded();
    expect(shown()).toBe('1 live');
    expect(state).toMatchObject({ androidCatalogPreview: false, androidCatalogOffline: false });
  });

  test('answers a search from what it has, and reads all products only where it has none', async () => {
    expect(await services.refreshAndroidCatalog({ searchRequested: true })).toBe(true);
    expect([reads(), state.androidCatalogFullRead]).toEqual([0, false]);
    // Without a complete copy and with nothing loaded, the same search has nothing to answer from,
    // so one request for all products follows.
    phone.status.complete = false;
    state.androidCatalogLoaded = false;
    expect(await services.refreshAndroidCatalog({ searchRequested: true })).toBe(true);
    expect([reads(), state.androidCatalogFullRead]).toEqual([1, true]);
    expect(shown()).toBe('1 live');
  });

  // The ages lie on both sides of a limit that depends on the connection: somewhere between 20 and
  // 60 seconds over lan, between 60 and 400 seconds over remote. The same 60 seconds are therefore
  // too old for one and recent enough for the other.
  test.each([
    ['lan', 20_000, 1],
    ['lan', 60_000, 2],
    ['remote', 60_000, 1],
    ['remote', 400_000, 2],
  ] as const)('over %s, who comes back to the list after %i ms has had it read %i times', async (mode, ago, times) => {
    state.databaseConnection = { mode, label: '', reason: '', resource_id: '7' };
    await services.scheduleAndroidCatalogNavigationRefresh();
    await allReadsEnded();
    // Moving the stored time back makes the list old without fake timers. A count of 1 is then the
    // first read alone.
    state.androidCatalogReadAt = Date.now() - ago;
    await services.scheduleAndroidCatalogNavigationRefresh();
    await allReadsEnded();
    expect(reads()).toBe(times);
  });

  test.each([
    ['lacks products', () => phone.products.delete('3')],
    ['changes while it is read', () => Object.assign(phone.status, { last_success: '2026-09-08T12:00:00Z' })],
    [
      'never ends',
      () => Object.assign(phone, { searchProductBackupProductsPage: () => '{"items":[],"has_more":true}' }),
    ],
  ])('never shows a copy that %s', async (_name, spoil) => {
    // Left unawaited, so that the copy is spoiled while the call is under way. It still answers
    // true, because the products of the database take the place of the failed preview.
    const read = services.refreshAndroidCatalog();
    spoil();
    expect(await read).toBe(true);
    expect(shown()).toBe('1 live');
  });

  test('looks for the database again after a read that took too long', async () => {
    const late = new DOMException('signal timed out', 'TimeoutError');
    // The list itself is answered; the timeout comes from the check that follows it. For such a
    // failure handleFailure returns false and records it instead of throwing.
    provide({ verifyDatabaseBackupConnection: () => Promise.reject(late) });
    expect(await services.loadAndroidOnlineCatalog()).toBe(false);
    // What the status says is missing is looked for.
    expect(state.catalogReadFailure).toMatchObject({ resourceId: '7' });
    expect(services.promptDatabaseBackup).toHaveBeenCalledOnce();
  });

  test('keeps the products that have come, though the database is slow to say that it is there', async () => {
    vi.useFakeTimers();
    // Twelve seconds are within the 20 000 ms that the online read allows for this check, so the
    // products already collected must survive the wait.
    const verify = vi.fn(() => new Promise<boolean>((say) => setTimeout(say, 12_000, true)));
    provide({ verifyDatabaseBackupConnection: verify });
    const read = services.loadAndroidOnlineCatalog();
    // The answer's timer exists only once the check has been asked for; moving the clock earlier
    // would not bring the answer nearer.
    await vi.waitFor(() => expect(verify).toHaveBeenCalled());
    await vi.advanceTimersByTimeAsync(12_000);
    expect(await read).toBe(true);
    expect(shown()).toBe('1 live');
  });

  test('asks for nothing that a new lease, being verified, is about to ask for again', async () => {
    // The abort runs as a microtask, when the load has already put its controller into state. The
    // load waits for this promise before its first request, finds itself aborted and asks for
    // nothing.
    const promise = Promise.resolve().then(() => state.androidCatalogAbort?.abort());
    state.pendingLeaseVerification = { isCurrent: () => true, promise };
    expect(await services.loadAndroidOnlineCatalog()).toBe(false);
    expect(reads()).toBe(0);
    state.pendingLeaseVerification = null;
    expect(await services.loadAndroidOnlineCatalog()).toBe(true);
  });

  test('drops what was read for another store, without a word', async () => {
    server.answer(inquiryPaths.list, () => {
      // The store changes while the answer is on its way, so the read no longer matches the store
      // it began with and the page is dropped.
      element<HTMLSelectElement>('#priceStoreSelect').value = '2';
      return json(live);
    });
    phone.status.complete = false;
    said = [];
    expect(await services.loadAndroidOnlineCatalog()).toBe(false);
    expect(shown()).toBeNull();
    // This is the waiting text from the start of the read. A dropped read returns false without
    // passing through handleFailure, so no failure follows it.
    expect(said).toEqual(['正在读取商品…']);
  });

  test('keeps its list when a quiet read fails', async () => {
    // A 500 is neither a denial nor a lost connection, so the read rejects. It adds no message
    // because the copy was already on screen when it began.
    server.answer(inquiryPaths.list, refusal(500, '', '坏了'));
    await services.refreshAndroidCatalog();
    await allReadsEnded();
    expect(shown()).toBe('250 copied');
    expect(said).toEqual(['正在打开手机里的商品…']);
  });

  test('goes on with its read when it is looked at again', async () => {
    const read = services.refreshAndroidCatalog();
    // Both kinds of read look at document.hidden on their way and give up without a result, so
    // this call answers false and only a resume with the page visible brings the products.
    pretendHidden(true);
    expect(await read).toBe(false);
    expect(await services.resumeAndroidCatalogRead()).toBe(false);
    pretendHidden(false);
    expect(await services.resumeAndroidCatalogRead()).toBe(true);
    expect(shown()).toBe('250 copied');
  });

  test.each([true, false])('reads its list again while it still asks how to go on (a copy: %s)', async (hasCopy) => {
    phone.status.complete = hasCopy;
    await services.loadAndroidOnlineCatalog();
    expect(await services.resumeAndroidCatalogRead()).toBe(false);
    // The open dialog is what makes the difference: without it the resume finds a loaded list and
    // does nothing, with it the list is requested a second time.
    document.body.insertAdjacentHTML('beforeend', '<dialog class="lumatra-backup-choice" open></dialog>');
    expect(await services.resumeAndroidCatalogRead()).toBe(true);
    await allReadsEnded();
    expect(reads()).toBe(2);
  });
});

describe('whose products they are', () => {
  test('a renewed lease leaves the list where it is; other rights, another account or store do not', async () => {
    await services.refreshAndroidCatalog({ searchRequested: true });
    const { lease_id } = lease;
    // For a moment there is no lease, but one is being verified, and that alone keeps the list
    // visible. The new id that follows counts as the same right because version, user and store
    // are unchanged.
    lease.lease_id = '';
    state.pendingLeaseVerification = { isCurrent: () => true, promise: Promise.resolve() };
    expect(shown()).toBe('250 copied');
    lease.lease_id = `${lease_id}, renewed`;
    state.pendingLeaseVerification = null;
    expect(shown()).toBe('250 copied');
    for (const change of [
      () => Object.assign(lease, { permission_version: '2' }),
      () => Object.assign(state, { account: { id: '2' } }),
      () => Object.assign(element('#priceStoreSelect'), { value: '2' }),
    ]) {
      // The changes add up, so each round first loads the list under the scope that the last
      // change left. Only then does the next change show its own effect.
      await services.refreshAndroidCatalog({ searchRequested: true });
      expect(shown()).toBe('250 copied');
      change();
      expect(shown()).toBeNull();
    }
  });

  test('a refusal shuts the copy too, though it ends the read that met it', async () => {
    provide({
      notifyDatabaseBackupDenial: () => {
        // Aborted and with another generation, the read is no longer current when the refusal
        // arrives. The denial is recorded all the same, because noticeRefusal compares only the
        // scope.
        state.androidCatalogAbort?.abort();
        state.androidCatalogGeneration = 99;
      },
    });
    server.answer(inquiryPaths.list, refusal(403, '', '没有权限'));
    await services.refreshAndroidCatalog();
    await allReadsEnded();
    expect(shown()).toBeNull();
    expect(said.at(-1)).toBe('没有权限');
    expect(services.canPreviewAndroidCatalogBackup()).toBe(false);
    // Choosing the copy makes no difference: the denial belongs to the scope, not to the source of
    // the products.
    usesCopy = true;
    expect(await services.loadAndroidOfflineCatalog()).toBe(false);
    expect(await services.resumeAndroidCatalogRead({ connectionSettled: true })).toBe(false);
  });
});

describe('without the database', () => {
  // The state after the copy was chosen for want of a connection. Tests in which the question is
  // still open set usesCopy back to false.
  const disconnect = (): void => {
    usesCopy = true;
    state.databaseConnection = { mode: 'unavailable', label: '', reason: '电脑关了', resource_id: '7' };
  };
  const connect = (): void => {
    state.databaseConnection = { mode: 'remote', label: '', reason: '', resource_id: '7' };
  };

  test('the copy is offered, and a search waits for the answer', async () => {
    disconnect();
    usesCopy = false;
    provide({ promptDatabaseBackup: async () => true });
    // Connection and answer of the prompt are the same for both calls; only searchRequested makes
    // the second one wait and succeed.
    expect(await services.refreshAndroidCatalog()).toBe(false);
    expect(await services.refreshAndroidCatalog({ searchRequested: true })).toBe(true);
    expect(said.at(-1)).toContain('电脑关了');
  });

  test('a phone that has lost its network doesn’t say that it is connected', async () => {
    // The stored reason still tells of a good connection. With the phone offline the message has
    // to fall back on a general sentence and not repeat it.
    state.databaseConnection = { mode: 'lan', label: '', reason: '已在店内网络直接连接数据库电脑', resource_id: '7' };
    vi.stubGlobal('LumatraOffline', { isOffline: true });
    provide({ promptDatabaseBackup: async () => false });
    await services.refreshAndroidCatalog();
    expect(said).toEqual(['暂时不能查询商品：商品数据库暂时无法连接。']);
  });

  test('a terminal no longer asks whether to use the copy once the database answers', async () => {
    vi.stubGlobal('VarnoSunmiHandheld', { enabled: () => true });
    document.body.insertAdjacentHTML('beforeend', '<dialog class="lumatra-backup-choice" open></dialog>');
    const recovered = vi.fn();
    provide({ markDatabaseBackupRecovered: recovered });
    disconnect();
    usesCopy = false;
    // A settled connection may also have settled as unavailable, so this first resume must leave
    // the question open; the one after connect ends it, once.
    await services.resumeAndroidCatalogRead({ connectionSettled: true });
    expect(recovered).not.toHaveBeenCalled();
    connect();
    await services.resumeAndroidCatalogRead({ connectionSettled: true });
    expect(recovered).toHaveBeenCalledOnce();
  });

  test('the chosen copy stays until the database has answered with all its products', async () => {
    disconnect();
    expect(await services.loadAndroidOfflineCatalog({ force: true })).toBe(true);
    expect(state.androidCatalogBackupTime).toBe(phone.status.last_success);

    connect();
    // Failures stand before the live list. The first resume must leave both the choice and the 250
    // rows alone, since the copy is given up only after a complete read; the second reaches the
    // list.
    server.answer(inquiryPaths.list, offline(), offline(), offline(), json(live));
    await services.resumeAndroidCatalogRead({ connectionSettled: true });
    expect([usesCopy, shown()]).toEqual([true, '250 copied']);
    await services.resumeAndroidCatalogRead({ connectionSettled: true });
    expect([usesCopy, shown()]).toEqual([false, '1 live']);
  });

  test('a copy that lacks products is refused in words', async () => {
    disconnect();
    // The status is taken before the call first waits, so the product removed next is still
    // counted: 249 rows stand against 250. Without the preview this failure is both said and
    // thrown.
    const read = services.loadAndroidOfflineCatalog();
    phone.products.delete('3');
    await expect(read).rejects.toThrow('不完整');
    expect(shown()).toBeNull();
    expect(said.at(-1)).toContain('不完整');
  });
});

// A status, an error's name or its text can each show a lost connection. Denials and aborts are
// ruled out first, so the 403 and the AbortError give false although their texts sound like one.
test.each([
  [{ status: 503 }, true],
  [new DOMException('', 'TimeoutError'), true],
  [new TypeError('Failed to fetch'), true],
  [{ message: '连接请求失败，请检查网络后重试' }, true],
  [{ message: '数据库主机已离线' }, true],
  [{ status: 403, message: '无法连接' }, false],
  [new DOMException('连接超时', 'AbortError'), false],
  [{ status: 500 }, false],
])('a copy helps where the database can’t be reached: %o', (failure, helps) => {
  expect(services.androidCatalogConnectionFailure(failure)).toBe(helps);
});
