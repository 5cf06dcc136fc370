/*
 * Tests the backup dialog in a real document, from the click or key to the answer that its promise
 * gives. The cases cover the ways to choose or close, the wait while someone types, the wording
 * for phones and computers, and what assistive technology and the keyboard meet first. Dialogs are
 * found through the document, so what one test leaves there must be gone before the next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { presentDialog } from './dialog';

const backup = {
  accountId: '1',
  resourceId: '7',
  complete: true,
  lastSuccess: '2026-09-07T12:05:00Z',
  itemCount: 5000,
  snapshotId: 'a',
};
const dialog = () => element<HTMLDialogElement>('.lumatra-backup-choice');

afterEach(() => document.body.replaceChildren());

test.each([
  ['the backup', { backup }, '.primary', 'backup'],
  ['another try', { backup }, '.secondary', 'retry'],
  ['nothing, by the cross', { backup }, '.lumatra-backup-choice-close', 'close'],
  ['to know, without a backup', { backup: null }, '.primary', 'close'],
])('the user chooses %s', async (_name, options, key, answer) => {
  const { result } = presentDialog(options);
  // The dialog has to be in the page as soon as `presentDialog` returns, since nobody is typing
  // here.
  element(key, dialog()).click();
  expect(await result).toBe(answer);
  expect(document.querySelector('dialog')).toBeNull();
});

// Each dialog is answered before the next is presented, so `dialog()` finds the new one. A click
// sent to the dialog element itself stands for a click on the ground behind it.
test('Escape, the ground behind the dialog and the page itself close it without a choice', async () => {
  const byKey = presentDialog({ backup });
  dialog().dispatchEvent(new Event('cancel', { cancelable: true }));
  const byGround = presentDialog({ backup });
  dialog().click();
  const byPage = presentDialog({ backup });
  byPage.close();
  expect(await Promise.all([byKey.result, byGround.result, byPage.result])).toEqual(['close', 'close', 'close']);
});

test('whoever types keeps the keyboard until he pauses, and is asked nothing that is settled by then', () => {
  vi.useFakeTimers();
  const field = document.body.appendChild(document.createElement('input'));
  const isAsked = (): boolean => document.querySelector('dialog') !== null;
  field.focus();
  // This dialog is closed while it still waits for the pause, so it must not appear later.
  presentDialog({ backup }).close();
  presentDialog({ backup });
  vi.advanceTimersByTime(900);
  // The input at 900 ms starts the wait again. At 1800 ms only 900 ms have passed since then, and
  // the dialog comes by 1900 ms, a full second after the input.
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  vi.advanceTimersByTime(900);
  expect([isAsked(), document.activeElement]).toEqual([false, field]);
  vi.advanceTimersByTime(100);
  expect(document.querySelectorAll('dialog')).toHaveLength(1);
  vi.useRealTimers();
});

test.each([
  ['a computer', null, '不能修改'],
  ['a phone', {}, '连上后自动同步'],
])('on %s it says what becomes of changes', (_, scope, words) => {
  // An empty object is enough for a scope that exists, since the dialog only looks at whether
  // there is one.
  provide({ offlineProductDraftScope: () => scope as never });
  presentDialog({ backup, backupInUse: true });
  expect(element('[id$="BackupWarning"]').textContent).toContain(words);
});

test('it announces itself, says what the backup is, and a hasty Enter changes nothing', () => {
  provide({ offlineProductDraftScope: () => null });
  const opening = vi.fn();
  document.addEventListener('lumatradatabasebackupopening', opening, { once: true });
  presentDialog({ backup, backupInUse: true });
  expect(opening).toHaveBeenCalledOnce();
  // The focus is on the key that reconnects, so Enter doesn't choose the backup.
  expect(document.activeElement?.textContent).toBe('重新连接');
  const described = dialog().getAttribute('aria-describedby')?.split(' ') ?? [];
  // The first id in the description is that of the message with the time and the count.
  const [message] = described.map((id) => element(`#${id}`).textContent);
  expect(message).toContain('5.000');
  expect(message).toContain('2026-09-07');
});
