/*
 * Tests the choice between database and backup without a page: the scope, the backup, the switch,
 * the retry and the dialog are all replaced by simple ones held here. A test reports failures or
 * recoveries to `runtime`, answers the recorded dialogs and then looks at the results and at how
 * many dialogs there were. Reassigning `scope` or `backup` in a test is how the world changes
 * under the runtime, since both are read anew through functions.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DatabaseBackupSnapshot } from '../../../contract/backup';
import type { BackupChoiceDialogOptions, DatabaseBackupChoiceRuntime, DatabaseBackupScope } from '../services';
import { backupScope, backupSnapshot } from '../snapshot-under-test';
import { createDatabaseBackupChoice } from './runtime';

type Answer = 'backup' | 'retry' | 'close';

let scope: DatabaseBackupScope;
let backup: DatabaseBackupSnapshot;
let runtime: DatabaseBackupChoiceRuntime;
/** The dialogs so far; the last one may still be open. */
let dialogs: (BackupChoiceDialogOptions & { answer(given: Answer): void })[];
const switchBackup = vi.fn(async () => {});
const retry = vi.fn(async () => false);
const readBackup = vi.fn(async () => backup);

// A fresh runtime for each test, because it remembers what was offered, chosen and refused. The
// mocks are reset too, or a rejection set in one test would reach the next.
beforeEach(() => {
  scope = { ...backupScope };
  backup = { ...backupSnapshot };
  dialogs = [];
  switchBackup.mockReset();
  retry.mockReset().mockResolvedValue(false);
  readBackup.mockReset().mockImplementation(async () => backup);
  runtime = createDatabaseBackupChoice({
    getScope: () => scope,
    readBackup,
    switchBackup,
    retry,
    // Records the options in place of opening a dialog. `close` answers 'close', as the real
    // dialog does, so a reset of the runtime settles a waiting question.
    present(options) {
      let answer: (given: Answer) => void = () => {};
      const result = new Promise<Answer>((resolve) => {
        answer = resolve;
      });
      dialogs.push({ ...options, answer });
      return { result, close: () => answer('close') };
    },
  });
});

const lost = { status: 503 };
const dialog = async (count = 1) => {
  // The dialog comes only after the backup has been read, so the test has to wait for it.
  await vi.waitFor(() => expect(dialogs).toHaveLength(count));
  const open = dialogs.at(-1);
  if (!open) throw new Error('No dialog is open.');
  return open;
};
/** Fails once and answers the dialog that comes. */
async function offer(answer: Answer): Promise<boolean> {
  // The dialog isn't recorded yet when this call returns, so one more than the present number is
  // the one to wait for.
  const result = runtime.handleFailure(lost);
  (await dialog(dialogs.length + 1)).answer(answer);
  return result;
}

test('the backup is offered once for each scope, however many reads fail', async () => {
  // The second failure comes while the first is still being handled and shares its question.
  const results = [runtime.handleFailure(lost), runtime.handleFailure(lost)];
  (await dialog()).answer('close');
  expect(await Promise.all(results)).toEqual([false, false]);
  // The closed dialog has used up the offer for this scope: the answer is false and no dialog
  // comes.
  expect(await runtime.handleFailure(lost)).toBe(false);
  expect(dialogs).toHaveLength(1);

  // The permission key is part of the scope's key, so this counts as a new scope, with a new
  // offer.
  scope = { ...scope, permissionKey: 'none|4' };
  expect(await offer('backup')).toBe(true);
  expect(await runtime.handleFailure(lost)).toBe(true);
  expect(dialogs).toHaveLength(2);
  expect(runtime.chosenSnapshot()).toEqual(backup);
});

test('whoever asks for the backup beside the question hears what came of the question', async () => {
  const offered = runtime.handleFailure(lost);
  // This call joins the open question, so the backup is switched to once and not twice.
  const chosen = runtime.chooseAvailableBackup();
  (await dialog()).answer('backup');
  expect(await Promise.all([offered, chosen])).toEqual([true, true]);
  expect([dialogs.length, switchBackup.mock.calls.length]).toEqual([1, 1]);
});

test('a backup that changed since it was offered is not taken, and the user hears why', async () => {
  const result = runtime.handleFailure(lost);
  const offered = await dialog();
  // The runtime reads the backup again after the answer, and now finds another snapshot than the
  // one it showed.
  backup = { ...backup, snapshotId: 'b' };
  offered.answer('backup');
  const failure = await dialog(2);
  expect(failure).toMatchObject({ backup: null, message: expect.stringContaining('更新') });
  failure.answer('close');
  expect(await result).toBe(false);
  expect(switchBackup).not.toHaveBeenCalled();
  expect(runtime.isUsingBackup()).toBe(false);
});

test('without a readable backup the dialog only helps to find the fault', async () => {
  readBackup.mockRejectedValue(new Error());
  // Even the answer 'backup' gives false when there was no backup to show.
  expect(await offer('backup')).toBe(false);
  expect(dialogs[0]?.backup).toBeNull();
});

test('a refused device loses the backup, and is offered none until the database answers', async () => {
  await offer('backup');
  // The refusal drops the chosen backup and closes the scope to further offers and to a direct
  // request, until `handleHealthy` lifts it.
  expect(await runtime.handleFailure({ status: 401 })).toBe(false);
  expect(runtime.isUsingBackup()).toBe(false);
  expect(await runtime.handleFailure(lost)).toBe(false);
  expect(await runtime.chooseAvailableBackup()).toBe(false);
  expect(dialogs).toHaveLength(1);
  runtime.handleHealthy();
  expect(await offer('backup')).toBe(true);
});

test.each(['accountId', 'resourceId', 'deviceId'] as const)('another %s ends the choice', async (field) => {
  await offer('backup');
  scope = { ...scope, [field]: 'other' };
  // Nobody reported the change; asking is enough for the runtime to notice it.
  expect(runtime.isUsingBackup()).toBe(false);
});

test('a change of scope closes the open dialog', async () => {
  const result = runtime.handleFailure(lost);
  await dialog();
  scope = { ...scope, authorized: false };
  // Closing the dialog answers 'close', and the work behind it is out of date, so the waiting
  // failure ends with false.
  runtime.scopeChanged();
  expect(await result).toBe(false);
});

test('a retry that brings the database back counts as success, also when the page has reported it first', async () => {
  retry.mockImplementation(async () => {
    // The report comes before the retry returns and makes the waiting work out of date. The retry
    // must count as a success all the same, because the scope is unchanged.
    runtime.handleHealthy();
    return true;
  });
  expect(await offer('retry')).toBe(true);
  expect(await offer('backup')).toBe(true);

  const reminder = runtime.remind();
  const shown = await dialog(3);
  expect(shown).toMatchObject({ backup, backupInUse: true });
  shown.answer('retry');
  // The reminder tells whether the backup is still in use, and after a successful retry it isn't.
  expect(await reminder).toBe(false);
});

test('who asks for the backup gets it without a question', async () => {
  expect(await runtime.chooseAvailableBackup()).toBe(true);
  expect(await runtime.handleFailure(lost)).toBe(true);
  expect(dialogs).toHaveLength(0);
  runtime.handleHealthy();
  // The backup is marked as chosen before the switch, so a failed switch has to take that back.
  switchBackup.mockRejectedValue(new Error());
  expect(await runtime.chooseAvailableBackup()).toBe(false);
  expect(runtime.isUsingBackup()).toBe(false);
});
