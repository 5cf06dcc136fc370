/*
 * Opens, closes and reopens the outage settings dialog against an api mock that answers from a
 * table of paths. Before each test the page, the state of the scope and the button handlers are
 * set up anew. The two later tests hold answers back in promises that they resolve themselves, so
 * that closing and reopening fall between a request and its answer.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { checkoutPaths } from '../../../contract/checkout';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { resetStateForCurrentScope } from '../session/scope';
import { checkout } from '../state';
import { openTillPage, signedIn } from '../till-under-test';
import { bindSettings, closeOutageSettings, openOutageSettings } from './settings';

const status = { resource: { id: 'shop-1' }, requires_open_shift: false, shift: null };
const answers: Record<string, unknown> = {
  [checkoutPaths.register]: { register_code: '7', device_name: 'Caja' },
  [`${checkoutPaths.shiftStatus}shop-1`]: status,
  [checkoutPaths.receipts]: [],
};
const api = vi.fn(async (path: string) => answers[path]);
const dialog = (): HTMLDialogElement => element('#outageSettingsDialog');

beforeEach(() => {
  openTillPage();
  provide({ api: api as never });
  // This forgets the recorded calls but not an implementation, so a test that needs other answers
  // sets its own.
  api.mockClear();
  checkout.activeScopeKey = '';
  resetStateForCurrentScope();
  checkout.cashierEntry = signedIn;
  bindSettings();
});

test('the settings open with the recent receipts and read everything once, however often they are pressed', async () => {
  const first = openOutageSettings();
  // An open dialog hands out the promise of the refresh under way, hence the check for the very
  // same object.
  expect(openOutageSettings()).toBe(first);
  expect([...dialog().querySelectorAll('details[open]')].map(({ id }) => id)).toEqual(['outageRecentReceipts']);
  await first;
  expect(element('#outageMobileRegisterHelpTitle').textContent).toBe('7号手机收银台');
  expect(api.mock.calls.filter(([path]) => path === checkoutPaths.register)).toHaveLength(1);
});

test('what arrives after they were closed changes nothing', async () => {
  let letThrough = (): void => {};
  const held = new Promise<void>((resolve) => {
    letThrough = resolve;
  });
  api.mockImplementation(async (path) => {
    await held;
    return answers[path];
  });
  const refresh = openOutageSettings();
  await vi.waitFor(() => expect(api).toHaveBeenCalled());
  // Closing clears the refresh task, so the answers let through next find nobody who wants them.
  closeOutageSettings();
  letThrough();
  await refresh;
  expect([checkout.shiftContext, checkout.settingsRefreshTask, dialog().open]).toEqual([null, null, false]);
});

test('nobody confirms the cash in the drawer before the latest sales are in the sum', async () => {
  const path = `${checkoutPaths.shiftStatus}shop-1`;
  const answer: ((reply: object) => void)[] = [];
  const ask = () => new Promise((resolve) => answer.push(resolve));
  api.mockImplementation(async (asked) => (asked === path ? ask() : answers[asked]));
  const confirm = element<HTMLButtonElement>('#outageShiftCloseForm button');
  const first = openOutageSettings();
  await vi.waitFor(() => expect([answer.length, confirm.disabled]).toEqual([1, true]));
  closeOutageSettings();
  const second = openOutageSettings();
  await vi.waitFor(() => expect(answer.length).toBe(2));
  // The answer to the first opening comes while the second still waits. It must not release the
  // button, because the second opening has taken over the hold on it.
  answer[0]?.(status);
  await first;
  expect(confirm.disabled).toBe(true);
  answer[1]?.(status);
  await second;
  expect(confirm.disabled).toBe(false);
});
