/*
 * Runs the username form against a mocked request function and fake timers, so that the 300 ms
 * before a lookup and the two seconds after a taken name pass at once. Each test starts signed in
 * as the member MEI1, with fresh markup and a server that calls every name free. The tests call
 * the handlers directly instead of going through listeners. The module's own variables outlive a
 * test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { UsernameAvailability } from '../../../contract/core';
import { usernameTaken } from '../../../contract/team';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { renderUsernameChangeState, submitUsernameChange, usernameTyped } from './username';

const free: UsernameAvailability = { available: true, occupied: false, message: '用户名可以使用' };
const taken: UsernameAvailability = { available: false, occupied: true, message: usernameTaken };
const api = vi.fn();
const showVarnoConfirm = vi.fn(async () => true);

const field = () => element<HTMLInputElement>('#profileUsername');
const status = () => element('#profileUsernameStatus').textContent;
const save = () => element<HTMLButtonElement>('#saveProfileUsername');
const paths = () => api.mock.calls.map(([path]) => decodeURIComponent(String(path)));

/**
 * state.account has to be set before rendering, because the rendering reads from it whether this
 * is a member. Both get their own copy, so changing one leaves the other alone.
 */
function signIn({ isDeveloper = false, mayChange = true } = {}): void {
  const account = {
    id: '7',
    username: 'MEI1',
    capabilities: { developer_access: isDeveloper },
    can_change_username: mayChange,
    username_change_available_at: mayChange ? null : '2027-01-31T01:26:00Z',
  };
  state.account = JSON.parse(JSON.stringify(account));
  renderUsernameChangeState(JSON.parse(JSON.stringify(account)));
}

function type(text: string): void {
  field().value = text;
  usernameTyped(new InputEvent('input'));
}

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = `<form><input id="profileUsername"><button id="saveProfileUsername"></button></form>
    <p id="profileUsernameStatus"></p>`;
  // Reset, not just cleared: a test may have left a reply behind, such as the one that calls every
  // name taken.
  api.mockReset().mockResolvedValue(free);
  showVarnoConfirm.mockClear();
  const done = vi.fn(async () => {});
  provide({ api, showVarnoConfirm, notice: vi.fn(), loadAccount: done, loadDashboard: done });
  signIn();
});

test('of what is typed in a burst only the last is looked up, as it would be kept', async () => {
  type('ab');
  // One millisecond short of the lookup; the next typing starts the 300 ms anew, so "ab" is never
  // sent.
  await vi.advanceTimersByTimeAsync(299);
  type('abc1一二三四五六七');
  await vi.advanceTimersByTimeAsync(300);
  expect(field().value).toBe('ABC1一二三四五六');
  expect(paths()).toEqual(['/api/auth/usernames/ABC1一二三四五六']);
  expect(status()).toBe('用户名可以使用');
});

test('an answer about a name that is no longer there says nothing', async () => {
  let answer = (_: UsernameAvailability): void => {};
  api.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  type('LAVALLE');
  await vi.advanceTimersByTimeAsync(300);
  type('LAVALLE8');
  // The lookup for LAVALLE is answered while LAVALLE8 is in the field. Advancing by 0 ms lets the
  // answer be handled without reaching the next lookup, so the line still says that it is
  // checking.
  answer(taken);
  await vi.advanceTimersByTimeAsync(0);
  expect(status()).toBe('正在检查…');
});

test('what has been typed outlasts a late answer about the account', () => {
  type('LAVALLE');
  field().blur();
  signIn();
  expect(field().value).toBe('LAVALLE');
});

test('a name that somebody else has can be replaced after two seconds', async () => {
  api.mockResolvedValue(taken);
  field().value = 'lavalle';
  await submitUsernameChange(new Event('submit'));
  expect(save().disabled).toBe(true);
  expect(showVarnoConfirm).not.toHaveBeenCalled();
  // Letting the wait run out matters for the tests that follow too: while the timer variable is
  // set, every submit returns at once.
  await vi.advanceTimersByTimeAsync(2000);
  expect(save().disabled).toBe(false);
});

// For a developer the text is neither put in capitals nor looked up; the space and the dot reach
// the server as typed.
test('a developer takes any name at once, without a question', async () => {
  signIn({ isDeveloper: true });
  type('soporte 2.b');
  await vi.advanceTimersByTimeAsync(300);
  expect(api).not.toHaveBeenCalled();
  await submitUsernameChange(new Event('submit'));
  expect(showVarnoConfirm).not.toHaveBeenCalled();
  expect(api).toHaveBeenCalledExactlyOnceWith('/api/account/username', expect.objectContaining({ method: 'PUT' }));
  expect(api.mock.lastCall?.[1].json).toEqual({ username: 'soporte 2.b' });
});

test('a new name whose answer was lost is told as what the account says by then', async () => {
  signIn({ isDeveloper: true });
  const notice = vi.fn();
  // Plays a server that did store the name although its answer was lost: reading the account again
  // brings SOPORTE2, which counts as success.
  const loadAccount = async () => void Object.assign(state.account ?? {}, { username: 'SOPORTE2' });
  provide({ notice, loadAccount });
  api.mockRejectedValueOnce(new Error('网络中断'));
  field().value = 'SOPORTE2';
  await submitUsernameChange(new Event('submit'));
  expect(notice).toHaveBeenCalledExactlyOnceWith('用户名已改为“SOPORTE2”');
});

test('a name that was refused is not told as taken over when only its capitals are new', async () => {
  signIn({ isDeveloper: true });
  const notice = vi.fn();
  provide({ notice });
  api.mockRejectedValueOnce(new Error('服务器正忙'));
  // Differs from MEI1 in capitals only. The account still says MEI1 after the refusal, and a
  // comparison that ignored capitals would report success here.
  field().value = 'Mei1';
  await submitUsernameChange(new Event('submit'));
  expect(notice).toHaveBeenCalledExactlyOnceWith('服务器正忙', true);
});

test('within the month the field is locked, and says until when', () => {
  signIn({ mayChange: false });
  expect([field().disabled, save().disabled]).toEqual([true, true]);
  // The time given is early in the day in UTC and the expected day is the one before, since the
  // date is shown for a zone behind UTC.
  expect(status()).toContain('2027-01-30');
});
