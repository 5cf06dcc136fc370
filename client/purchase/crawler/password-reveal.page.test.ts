/*
 * Follows a supplier's password from the request in the dialog to its disappearance from the
 * settings form. The server's answer is held back until a test gives it, so that a test can leave
 * the dialog in between. Time is simulated, and the tests share one document and one set of
 * listeners, so each has to end with no password timer pending.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { RevealedPassword } from '../../../contract/crawlers';
import type { Dashboard } from '../../../contract/database';
import { supplierNames } from '../../../contract/purchase';
import type { ScopedIdentity } from '../../core/identity';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { startPasswordVisibility } from '../../ui/text-fields/password-visibility';
import { fillSettings } from './accounts';
import { guardPassword, openSupplierPasswordDialog, startPasswordReveal } from './password-reveal';

const notice = vi.fn();
/** Answers the request for a password. */
let answer = (_: Partial<RevealedPassword>): void => {};
/**
 * Stays pending until `answer` is called; each request puts its own resolver there.
 */
const api = () => new Promise((resolve) => (answer = resolve));

const field = (supplier: string): HTMLInputElement => element(`[name="${supplier}_password"]`);
const dialog = (): HTMLDialogElement => element('#supplierPasswordDialog');
const shown = (supplier: string): string[] => [field(supplier).value, field(supplier).type];

/**
 * requestSubmit validates and fires the submit event, which submit() wouldn't, so both required
 * fields are filled first.
 */
function ask(supplier: string): void {
  openSupplierPasswordDialog(supplier);
  element<HTMLInputElement>('#supplierRevealLoginNumber').value = 'demo';
  element<HTMLInputElement>('#supplierRevealAccountPassword').value = 'clave';
  element<HTMLFormElement>('#supplierPasswordDialog form').requestSubmit();
}

/**
 * Advancing by 0 ms lets the promise handlers run without using up any of the time the password
 * may be seen.
 */
async function reveal(supplier: string, reply: Partial<RevealedPassword> = {}): Promise<void> {
  ask(supplier);
  answer({ password: `of ${supplier}`, ...reply });
  await vi.advanceTimersByTimeAsync(0);
}

beforeAll(() => {
  document.body.innerHTML = `<form id="settingsForm">
      <input id="v" type="password" name="vital_password"><input id="n" type="password" name="nini_password"></form>
    <dialog id="supplierPasswordDialog"><form><h2 id="supplierPasswordTitle"></h2>
      <input type="hidden" id="supplierPasswordName"><input id="supplierRevealLoginNumber" required>
      <input id="supplierRevealAccountPassword" type="password" required>
      <button type="button" id="cancelSupplierPassword"></button><button id="confirmSupplierPassword"></button></form></dialog>`;
  provide({ api: api as never, notice, supplierLabel: (key) => supplierNames[key] ?? key });
  provide({ renderOwnDatabaseStatus: () => {}, currentScopedIdentity: () => ({ resource_id: '7' }) as ScopedIdentity });
  startPasswordVisibility();
  startPasswordReveal();
  // Only this field is guarded, so the test of copying has to use it.
  guardPassword(field('vital'));
});
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  notice.mockClear();
});
afterEach(() => {
  // Runs timers that are left over while they are still simulated, so that none is carried into
  // the next test.
  vi.runAllTimers();
  vi.useRealTimers();
});

// No time or 0 means 30 seconds, 5 is raised to 10, and 45 stays as it is.
test.each([
  [undefined, 30],
  [0, 30],
  [5, 10],
  [45, 45],
])('a password that may be seen for %s seconds is gone after %i', async (visible_seconds, seconds) => {
  await reveal('vital', { visible_seconds });
  expect(dialog().open).toBe(false);
  // Stops one millisecond short. In the row with 5 that is 9,999 ms, with the password still
  // readable; the next millisecond hides it.
  vi.advanceTimersByTime(seconds * 1000 - 1);
  expect(shown('vital')).toEqual(['of vital', 'text']);
  vi.advanceTimersByTime(1);
  expect(shown('vital')).toEqual(['', 'password']);
});

test('who asks for another password no longer sees the first one', async () => {
  await reveal('vital');
  // Opening the dialog is enough; no second request has been sent yet.
  openSupplierPasswordDialog('nini');
  expect(shown('vital')).toEqual(['', 'password']);
});

test.each([
  ['cancelled', () => element('#cancelSupplierPassword').click()],
  ['closed by its key', () => dialog().close()],
  ['opened for another wholesaler', () => openSupplierPasswordDialog('nini')],
])('a password that comes after the dialog was %s is shown nowhere', async (_, leave) => {
  ask('vital');
  leave();
  // Leaving must also empty the account password that was typed, and the late answer comes only
  // after that.
  await vi.waitFor(() => expect(element<HTMLInputElement>('#supplierRevealAccountPassword').value).toBe(''));
  answer({ password: 'late' });
  // Gives the handlers of the late answer their turn. Without it the check could pass before they
  // had run.
  await Promise.resolve();
  await Promise.resolve();
  expect([...shown('vital'), ...shown('nini')]).toEqual(['', 'password', '', 'password']);
  expect(notice).not.toHaveBeenCalled();
});

test('a new password typed after the cards were filled anew is hidden, and outlives the old timer', async () => {
  await reveal('vital');
  fillSettings({} as Dashboard);
  expect(shown('vital')).toEqual(['', 'password']);
  field('vital').value = 'nueva';
  // Twice the usual 30 seconds: a timer left from the first password would have emptied the field
  // by now.
  vi.advanceTimersByTime(60_000);
  expect(field('vital').value).toBe('nueva');
});

test('a shown password stays in its field', async () => {
  await reveal('vital');
  for (const type of ['copy', 'cut', 'dragstart']) {
    // dispatchEvent returns false when a listener has prevented the default action, so here the
    // copy, cut or drag was stopped.
    expect(field('vital').dispatchEvent(new Event(type, { cancelable: true }))).toBe(false);
  }
  // Three attempts are stopped, but only one notice is marked as an error.
  expect(notice.mock.calls.filter(([, isError]) => isError)).toHaveLength(1);
});
