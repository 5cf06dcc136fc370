/*
 * Runs the storage card in a page as its user would, with a scripted server at the computer and a
 * pretended app bridge on the phone. Each `open` prepares the host and services before it calls
 * `start`; the tests then press buttons and poll, because reports arrive later. They cover
 * choosing and deleting, paging, late or refused answers from the app, and the names given to
 * folders.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { DatabaseAccessData } from '../../../contract/database';
import { localStoragePaths, type StorageItem, type StorageReport } from '../../../contract/local-storage';
import type { AndroidBridge } from '../../core/host/bridges';
import { json, openScriptedPage, refusal, type ScriptedServer } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import access from '../access/panel.html?raw';
import { start } from './start';

const item = (id: string, changes: Partial<StorageItem> = {}): StorageItem => ({
  id,
  name: `Copia ${id}`,
  bytes: 1024,
  deletable: true,
  reason: '',
  ...changes,
});

/**
 * The angle brackets in the device's name show whether it reaches the page as text instead of
 * markup.
 */
const report = (items: StorageItem[], changes: Partial<StorageReport> = {}): StorageReport => ({
  device: 'CAJA <1>',
  total_bytes: 2048,
  scan_id: 'scan-1',
  complete: true,
  categories: [{ title: '备份', file_count: items.length, bytes: 2048, items }],
  last_cleanup: { deleted_bytes: 0 },
  ...changes,
});

const text = (selector: string) => element(selector).textContent.trim();
/**
 * Polls, since the status changes only after an awaited report or deletion.
 */
const status = () => expect.poll(() => text('[data-storage="status"]'));
const press = (selector: string) => element(selector).click();
const boxes = () => [...document.querySelectorAll<HTMLInputElement>('[data-storage-id]')];
const deletion = () => element<HTMLButtonElement>('[data-storage="delete"]');

beforeEach(() => {
  document.body.innerHTML = access;
});
// The bridge, the report receiver and the shared state outlive a test, so they are cleared for the
// next one.
afterEach(() => {
  delete window.VarnoAndroid;
  delete window.VarnoStorageReport;
  pretendHost();
  state.databaseAccess = null;
  document.body.replaceChildren();
});

describe('at the store’s computer', () => {
  let server: ScriptedServer;

  // Order matters: `start` wraps the `renderDatabaseAccess` it finds in the services, so the stub
  // has to be provided first, and the access data must be there when the card is shown.
  function open(isOwner = true): void {
    server = openScriptedPage();
    provide({ renderDatabaseAccess: () => {} });
    state.databaseAccess = JSON.parse(
      `{"is_store_computer":true,"local_resource_id":"7","resources":[{"id":"7","is_owner":${isOwner}}]}`,
    );
    start();
  }

  test('only its owner finds the card', () => {
    open(false);
    expect(document.querySelector('#accountStorageCard')).toBeNull();
  });

  test('what is chosen is deleted under the scan that showed it, and the result stays to be read', async () => {
    open();
    const files = [item('b'), item('a', { bytes: 512 }), item('db', { deletable: false })];
    // Two reports are queued: one for opening the dialog, one for the refresh that follows the
    // deletion.
    server.answer(localStoragePaths.report, json(report(files)), json(report([])));
    const reply = { deleted_count: 1, deleted_bytes: 512, errors: ['Copia b：文件已变化'] };
    server.answer(localStoragePaths.deletion, json(reply));
    press('[data-storage="open"]');
    await status().toBe('占用明细已更新。');
    expect(text('[data-storage="summary"]')).toBe('CAJA <1>2,00 KB');
    expect(boxes().map(({ disabled }) => disabled)).toEqual([false, false, true]);
    expect(deletion().disabled).toBe(true);
    // Ticks the second file, then the first: 512 + 1024 = 1536 bytes, or 1,50 KB. The ids are
    // later sent as a, b, in the order of choosing and not of the list.
    for (const place of [1, 0]) boxes()[place]?.click();
    expect(text('[data-storage="selection"]')).toContain('1,50 KB');
    deletion().click();
    press('[data-storage="confirm"]');
    // The refresh writes its own status, so this also proves that the result is put back
    // afterwards, along with the error for the file that stayed.
    await status().toBe('已删除 1 份，释放 512 B。 Copia b：文件已变化');
    const [sent] = server.to(localStoragePaths.deletion);
    expect(JSON.parse(sent?.body ?? '')).toEqual({ scan_id: 'scan-1', ids: ['a', 'b'], confirmed: true });
    expect(boxes()).toEqual([]);
  });

  test('after a deletion that failed nothing more can be deleted without a new report', async () => {
    open();
    server.answer(localStoragePaths.report, json(report([item('a')])));
    // A refusal makes the panel drop its report and choice, which is why no boxes are left and the
    // button is disabled below.
    server.answer(localStoragePaths.deletion, refusal(409, 'SCAN_OUTDATED', '存储明细已经更新'));
    press('[data-storage="open"]');
    await expect.poll(boxes).toHaveLength(1);
    boxes()[0]?.click();
    deletion().click();
    press('[data-storage="confirm"]');
    await status().toBe('存储明细已经更新；请刷新后重新选择。');
    expect(deletion().disabled).toBe(true);
    expect(boxes()).toEqual([]);
  });

  test('250 files come in three pages', async () => {
    open();
    // Pages hold 100 files, so the last press adds only 50 and hides the button.
    const items = Array.from({ length: 250 }, (_, place) => item(String(place)));
    server.answer(localStoragePaths.report, json(report(items)));
    press('[data-storage="open"]');
    await expect.poll(boxes).toHaveLength(100);
    press('.storage-more');
    expect(boxes()).toHaveLength(200);
    press('.storage-more');
    expect(boxes()).toHaveLength(250);
    expect(element('.storage-more').hidden).toBe(true);
  });
});

describe('on the phone', () => {
  // The bridge is in place before `start`, which installs the receiver for the app's answers only
  // when the host looks like the app.
  function open(bridge: AndroidBridge): void {
    pretendHost('VarnoAndroid/1.0.0');
    window.VarnoAndroid = bridge;
    openScriptedPage();
    provide({ renderDatabaseAccess: () => {} });
    start();
  }

  test('the app answers when it has counted, and an answer to an earlier question changes nothing', async () => {
    const asked: string[] = [];
    // `push` returns the new length, so the bridge notes the id and answers true, meaning that it
    // accepted the question.
    open({ getStorageReport: () => '', requestStorageReport: (id) => asked.push(id) > 0 });
    expect(element('#databaseAccessBody').hidden).toBe(true);
    expect(element('#storageSpacePanel').hidden).toBe(true);
    press('#storageEntryTitle');
    const answer = (id: string, device: string) =>
      window.VarnoStorageReport?.complete(id, JSON.stringify(report([], { device })));
    expect(asked).toHaveLength(1);
    // This id belongs to no pending question. The frame that follows gives a wrongly accepted
    // answer time to show before the loading note is checked.
    answer('1-1', 'otro');
    await nextFrame();
    expect(element('[data-storage="loading"]').hidden).toBe(false);
    answer(asked[0] ?? '', 'teléfono');
    await status().toBe('占用明细已更新。');
    expect(text('[data-storage="summary"]')).toContain('teléfono');
  });

  test('who has no database yet finds the card open that takes the owner’s code, until he closes it', () => {
    open({ getStorageReport: () => '' });
    const none: DatabaseAccessData = JSON.parse('{"resources":[]}');
    state.databaseAccess = none;
    services.renderDatabaseAccess(none);
    expect(element('#databaseAccessBody').hidden).toBe(false);
    press('#databaseAccessCard .storage-toggle');
    // Drawing the access data again must not reopen what the user has just closed.
    services.renderDatabaseAccess(none);
    expect(element('#databaseAccessBody').hidden).toBe(true);
  });

  test('folders of the pages get a name, and keep their place for who asks', async () => {
    const largest_files = [{ path: 'app_webview\\Default\\Cookies', bytes: 3 }];
    const part = { kind: 'web', name: '网页', file_count: 1, bytes: 3, reason: '', largest_files };
    // An item that can't be deleted but has parts is drawn as a group, not as a row, so no
    // checkboxes are expected at the end.
    const group = item('web', { name: 'app_webview/Default', deletable: false, file_count: 1, parts: [part] });
    // Without `requestStorageReport` the report is read directly from `getStorageReport`, after a
    // short wait.
    open({ getStorageReport: () => JSON.stringify(report([group])) });
    press('#storageEntryTitle');
    await expect.poll(() => document.querySelector('.storage-breakdown b')?.textContent).toBe('网页资料');
    expect(element('.storage-breakdown b').title).toContain('app_webview/Default');
    const file = element('.storage-largest-file > span');
    expect(file.ariaLabel).toBe('登录状态，原始位置：app_webview\\Default\\Cookies');
    expect(boxes()).toEqual([]);
  });

  // In the first case the bridge turns the question down by returning false; in the second it
  // answers with an error record. Either way the refresh button has to be usable again.
  test.each<[string, AndroidBridge]>([
    ['refuses', { getStorageReport: () => '', requestStorageReport: () => false }],
    ['fails', { getStorageReport: () => '{"error":"手机正在统计"}' }],
  ])('an app that %s leaves a way to ask again', async (_how, bridge) => {
    open(bridge);
    press('#storageEntryTitle');
    await status().toContain('手机正在统计');
    expect(element<HTMLButtonElement>('[data-storage="refresh"]').disabled).toBe(false);
  });
});
