/*
 * Runs the connection dialog on its real markup: the tests feed states to `render`, ask for the
 * dialog with `open` and read whether it is showing. `startDatabaseFeedback` looks its dialog up
 * once, so the body has to be written before each start. The `explain` mock is shared by the tests
 * and cleared after each one, which keeps the call counts separate.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { element, pretendHidden } from '../../ui/page-under-test';
import type { ConnectionFeedback, DatabaseFeedback } from '../services';
import dialogs from './dialogs.html?raw';
import { networkState, startDatabaseFeedback } from './feedback';

/**
 * An attempt still under way, the state in which `open` may show the dialog. Tests spread it and
 * change single fields.
 */
const connecting: ConnectionFeedback = {
  enabled: true,
  pending: true,
  failed: false,
  needsSetup: false,
  resourceId: '7',
};
const explain = vi.fn();
let feedback: DatabaseFeedback;

beforeEach(() => {
  document.body.innerHTML = dialogs;
  startDatabaseFeedback(explain);
  if (!window.VarnoDatabaseFeedback) throw new Error('The feedback is not there.');
  feedback = window.VarnoDatabaseFeedback;
});
afterEach(() => {
  pretendHidden(false);
  vi.unstubAllGlobals();
  explain.mockClear();
});

const isOpen = (): boolean => element<HTMLDialogElement>('#databaseConnectionDialog').open;

it.each<[string, Partial<ConnectionFeedback>, number]>([
  ['succeeds', { pending: false }, 0],
  ['fails', { pending: false, failed: true }, 1],
  ['is no longer needed, a backup being in use', { backupInUse: true }, 0],
])('opens only on request and closes when the attempt %s', (_outcome, change, explanations) => {
  feedback.render(connecting);
  expect(isOpen()).toBe(false);
  feedback.open();
  expect(isOpen()).toBe(true);
  // The backup case keeps `pending: true`; it closes because the state is no longer wanted, and
  // nothing is explained since the attempt has not failed.
  feedback.render({ ...connecting, ...change });
  expect(isOpen()).toBe(false);
  expect(explain).toHaveBeenCalledTimes(explanations);
});

it('goes when the user, another window or a backup wants it gone, and stays away', () => {
  // Hiding the page has to come last: it stays hidden until `afterEach`, and a further round could
  // not open the dialog.
  const leave = [
    () => element('[data-db-close]').click(),
    () => document.dispatchEvent(new Event('lumatradatabasebackupopening')),
    () => pretendHidden(true),
  ];
  for (const go of leave) {
    feedback.render(connecting);
    feedback.open();
    expect(isOpen()).toBe(true);
    go();
    feedback.render(connecting);
    expect(isOpen()).toBe(false);
  }
  feedback.open();
  expect(isOpen()).toBe(false);
  expect(explain).not.toHaveBeenCalled();
});

it('leaves the screen to another dialog', () => {
  document.body.insertAdjacentHTML('beforeend', '<dialog open></dialog>');
  feedback.render(connecting);
  feedback.open();
  expect(isOpen()).toBe(false);
});

it("gives the phone app's report as it is, and the browser's where there is none", () => {
  // An empty `ssid` together with `prompt` is what makes `networkState` ask for the permission.
  const report = { transport: 'wifi', ssid: '', permission: 'prompt' };
  const requestNetworkPermission = vi.fn();
  vi.stubGlobal('VarnoAndroid', { getNetworkInfo: () => JSON.stringify(report), requestNetworkPermission });
  expect(networkState(window)).toEqual(report);
  expect(requestNetworkPermission).toHaveBeenCalledOnce();
  // No method at all, a report of null, and JSON that makes the parser throw: each ends in the
  // browser's answer.
  for (const broken of [{}, { getNetworkInfo: () => 'null' }, { getNetworkInfo: () => '{' }]) {
    vi.stubGlobal('VarnoAndroid', broken);
    expect(networkState(window)).toEqual({ transport: 'unknown', online: navigator.onLine });
  }
});
