/*
 * Runs the polling against a scripted `api` with fake timers, and reads the outcome from the card
 * and from the list of requests. The setup gives both a user and a database, because without
 * either one there is no scope and no question. Nothing here resets what the polling module
 * remembers, such as its last scope, so that carries over from test to test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { backupPaths } from '../../../contract/backup';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHidden } from '../../ui/page-under-test';
import { askForCopy } from './polling';

const api = vi.fn();
const whole = { enabled: true, state: 'completed', complete: true, counts: { products: 12 } };
const asked = () => api.mock.calls.map(([path, { method }]) => `${method} ${path}`);

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div data-settings-pane="system"><div class="settings-column"><p>…</p></div></div>';
  provide({ api, androidProductBackupResource: () => null, maybeStartAndroidProductBackup: vi.fn() });
  Object.assign(state, {
    dashboard: { current_user: { id: '1' } },
    databaseConnection: { mode: 'lan', resource_id: '7' },
  });
});
afterEach(() => {
  vi.useRealTimers();
  api.mockReset();
  pretendHidden(false);
});

test('the settings show how the copy is doing while there is one, and try again on demand', async () => {
  // Used up in order: the first question, the one 2 seconds later because the copy was running,
  // the POST from the button, and the question 30 seconds after the success, which fails and so
  // hides the card.
  api.mockResolvedValueOnce({ ...whole, state: 'running', complete: false });
  api.mockResolvedValueOnce({ ...whole, state: 'failed', complete: false });
  api.mockResolvedValueOnce(whole);
  api.mockRejectedValueOnce(new Error('offline'));
  askForCopy();
  await vi.advanceTimersByTimeAsync(0);
  const card = element('.settings-column > :first-child');
  expect(card.textContent).toContain('正在备份');
  await vi.advanceTimersByTimeAsync(2000);
  element('button', card).click();
  await vi.advanceTimersByTimeAsync(0);
  expect(card.textContent).toContain('12 种商品');
  expect(asked()).toEqual([
    `GET ${backupPaths.compatibleStatus}`,
    `GET ${backupPaths.compatibleStatus}`,
    `POST ${backupPaths.compatibleRetry}`,
  ]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(card.classList).toContain('hidden');
});

test('nobody asks while the page is hidden or has no database', async () => {
  api.mockResolvedValue(whole);
  // A hidden page sets no further timer. Without a database the check comes back every 2 seconds,
  // but finds no scope and leaves `api` alone.
  pretendHidden(true);
  askForCopy();
  await vi.advanceTimersByTimeAsync(60_000);
  pretendHidden(false);
  state.databaseConnection = null;
  askForCopy();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked()).toEqual([]);
});

test('the computer that shares its database with an older program asks for the copy of it', async () => {
  api.mockResolvedValue(whole);
  // With no resource id, the mode `local` stands in for it in the scope, so the copy can be asked
  // for.
  Object.assign(state, { databaseConnection: { mode: 'local', resource_id: '' } });
  askForCopy();
  await vi.advanceTimersByTimeAsync(2000);
  expect(element('.settings-column > :first-child').textContent).toContain('12 种商品');
});
