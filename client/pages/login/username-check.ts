/*
 * Finds out whether a username can be had, both for the hint under the field and for the
 * submission that waits on the answer. Each call of the scheduler restarts a timer; when it runs,
 * the name is tidied, judged by the local rules and then asked of the server. A counter on the
 * page lets the latest check alone write its reply, since replies may come out of order.
 */
import { corePaths, type UsernameAvailability } from '../../../contract/core';
import { limitMemberUsername, normalizeMemberUsername, usernameProblem } from '../../core/sign-in/username-rules';
import { page } from './page';
import { request } from './requests';
import { employeeEntry } from './staff-entry';
import { rewriteField } from './typing';

export const usernameHint = '4–16 位中文、字母或数字，一个汉字算两位';

/** Runs 300 ms after the last key, and once more when the registration is submitted. */
export function scheduleUsernameCheck(): void {
  window.clearTimeout(page.usernameCheckTimer);
  rewriteField(page.username, limitMemberUsername(normalizeMemberUsername(page.username.value)));
  say(usernameHint);
  page.usernameCheckTimer = window.setTimeout(checkUsernameAvailability, 300);
}

/** Answers whether a registration may go on with this username. */
export async function checkUsernameAvailability(): Promise<boolean> {
  if (employeeEntry()) return false;
  if (page.mode !== 'register') return true;
  const username = limitMemberUsername(normalizeMemberUsername(page.username.value));
  rewriteField(page.username, username);
  // Counted before the local rules apply, so that even a name refused at once makes an earlier
  // request stale; its late reply would otherwise replace the problem shown here.
  page.usernameCheckSequence += 1;
  const sequence = page.usernameCheckSequence;
  const isCurrent = (): boolean => sequence === page.usernameCheckSequence;

  const problem = usernameProblem(username);
  if (problem) {
    say(problem, 'error');
    return false;
  }
  say('正在检查…', 'checking');
  try {
    const reply = await readUsername(username);
    // An overtaken check answers false, even if the server called that name free.
    if (!isCurrent()) return false;
    // A reply without this field counts as not free.
    const isFree = reply.available === true;
    say(reply.message || (isFree ? '用户名可以使用' : '用户名现在无法使用，请换一个'), isFree ? 'ok' : 'error');
    return isFree;
  } catch (error) {
    if (isCurrent()) say(error instanceof Error ? error.message : String(error), 'error');
    return false;
  }
}

export const readUsername = (username: string): Promise<Partial<UsernameAvailability>> =>
  request<UsernameAvailability>(corePaths.usernames + encodeURIComponent(username));

function say(message: string, state?: 'ok' | 'error' | 'checking'): void {
  const { usernameAvailability } = page;
  usernameAvailability.textContent = message;
  usernameAvailability.classList.remove('hidden', 'ok', 'error', 'checking');
  if (state) usernameAvailability.classList.add(state);
  page.username.setAttribute('aria-invalid', String(state === 'error'));
}
