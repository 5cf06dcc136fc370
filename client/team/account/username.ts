/*
 * Lets the user change the account's name. Typing tidies the field and, after a pause, asks the
 * server whether the name is free; submitting asks again, has the member confirm, sends the name
 * and reads the account anew. Developers skip the tidying, the lookup and the question. The
 * pending flag and the retry timer are shared by submit and the save button, so that neither a
 * second submit nor one during the wait gets through. Answers that arrive after the field or the
 * account has changed are dropped.
 */
import { corePaths, type UsernameAvailability } from '../../../contract/core';
import { type Account, teamPaths, usernameTaken } from '../../../contract/team';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { showFailure } from '../../core/requests/show-failure';
import { hasDeveloperAccess } from '../../core/rights/capabilities';
import { services } from '../../core/services';
import { lastLoginIdentifier, rememberLoginIdentifier } from '../../core/sign-in/last-identifier';
import { limitMemberUsername, normalizeMemberUsername, usernameProblem } from '../../core/sign-in/username-rules';
import { state } from '../../core/state';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';

const checkDelayMs = 300;
/** After a name that somebody else has: time to read it before the next try. */
const occupiedWaitMs = 2000;

type Tone = 'ok' | 'bad' | 'checking';
type ChangeState = Pick<Account, 'can_change_username' | 'username_change_available_at'>;

/** What the account's own record says beyond the user's; a reply of the dashboard has none of it. */
let changeState: ChangeState | null = null;
/**
 * The text the status line held at first, put back whenever the field shows the account's own
 * name.
 */
let rules = '';
let usernameSavePending = false;
let usernameRetryTimer: ReturnType<typeof setTimeout> | null = null;
let profileUsernameCheckTimer: ReturnType<typeof setTimeout> | undefined;

const field = (): HTMLInputElement | null => $<HTMLInputElement>('#profileUsername');
const isMember = (): boolean => !hasDeveloperAccess(state.account);
/**
 * Until the account's record has been rendered changeState is null, and a member counts as locked.
 */
const isLocked = (): boolean => isMember() && changeState?.can_change_username !== true;
const isSameName = (one: string, other: string): boolean =>
  normalizeMemberUsername(one) === normalizeMemberUsername(other);

function say(text: string, tone?: Tone): void {
  const line = $('#profileUsernameStatus');
  if (!line) return;
  line.textContent = text;
  line.classList.remove('ok', 'bad', 'checking');
  if (tone) line.classList.add(tone);
  // A locked field has its message in the bad tone, but the name in it isn't wrong, so it isn't
  // marked invalid.
  field()?.setAttribute('aria-invalid', String(tone === 'bad' && !isLocked()));
}

function usernameAvailableTime(value: string | null): string {
  if (!value) return '';
  // A value that is no date is shown as it came.
  return Number.isNaN(Date.parse(value)) ? value : displayInquiryUpdateDate(value);
}

export function renderUsernameChangeState(account: Account): void {
  changeState = account;
  const input = field();
  if (!input) return;
  // Must come before the first say, which would overwrite the text. Later calls keep what was read
  // then.
  rules ||= $('#profileUsernameStatus')?.textContent ?? '';
  const member = isMember();
  input.maxLength = member ? 16 : 64;
  input.autocapitalize = member ? 'characters' : 'off';
  input.disabled = isLocked();
  // What has been typed isn't for us to take away.
  const isTyped = input.value !== input.defaultValue && !input.disabled;
  // Moved only after the comparison above, which measures typed text against the former default.
  // With MEI1 as the default and LAVALLE in the field, LAVALLE stays.
  input.defaultValue = account.username;
  if (!isTyped) input.value = account.username;
  syncUsernameSaveButton();
  $('#profileUsernameStatus')?.classList.toggle('hidden', !member);
  if (isLocked()) {
    say(`每 30 天可以改一次，下次：${usernameAvailableTime(account.username_change_available_at)}`, 'bad');
  } else if (input.value === account.username) say(rules);
}

/**
 * Derives the button from the shared variables, so it has to be called after each change of them.
 */
function syncUsernameSaveButton(): void {
  const button = $<HTMLButtonElement>('#saveProfileUsername');
  if (!button) return;
  const isWaiting = usernameRetryTimer !== null;
  button.disabled = usernameSavePending || isWaiting || isLocked();
  button.textContent = isWaiting ? '请稍等…' : '保存用户名';
}

/** Writes the name as it will be kept, and leaves the cursor where it was. */
function tidyField(): string {
  const input = field();
  if (!input) return '';
  const name = limitMemberUsername(normalizeMemberUsername(input.value));
  if (input.value === name) return name;
  // Read before the value is replaced, since that moves the cursor to the end. A position past the
  // end of a shortened name is clamped by the browser.
  const cursor = input.selectionStart;
  input.value = name;
  input.setSelectionRange(cursor, cursor);
  return name;
}

export function usernameTyped(event: Event): void {
  // A Chinese name is being put together from its letters.
  if (!isMember() || (event instanceof InputEvent && event.isComposing)) return;
  tidyField();
  // Each input starts the pause anew: typing at 0 and at 299 ms leads to one lookup, at 599 ms.
  clearTimeout(profileUsernameCheckTimer);
  say('正在检查…', 'checking');
  profileUsernameCheckTimer = setTimeout(() => void checkProfileUsernameAvailability(), checkDelayMs);
}

/** Whether the name in the field can be taken; the line below the field says why not. */
async function checkProfileUsernameAvailability({ onOccupied }: { onOccupied?: () => void } = {}): Promise<boolean> {
  if (!isMember()) return true;
  const name = tidyField();
  const problem = usernameProblem(name);
  if (problem) {
    say(problem, 'bad');
    return false;
  }
  if (isSameName(name, state.account?.username ?? '')) {
    say('这就是您现在的用户名');
    return false;
  }
  // Taken after tidying, so that the tidied name is what the field is compared with when the
  // answer comes.
  const isCurrent = holdCurrent(
    () => state.account?.id,
    () => field()?.value,
  );
  say('正在检查…', 'checking');
  try {
    const reply = await services.api<UsernameAvailability>(corePaths.usernames + encodeURIComponent(name));
    if (!isCurrent()) return false;
    say(reply.message, reply.available ? 'ok' : 'bad');
    // Only a submit passes onOccupied; a lookup while typing reports a taken name without blocking
    // the button.
    if (reply.occupied === true && reply.available === false) onOccupied?.();
    return reply.available;
  } catch (error) {
    // A lookup that failed counts as a name that can't be taken, so nothing is saved on a guess.
    if (isCurrent()) say(errorMessage(error), 'bad');
    return false;
  }
}

function waitAfterOccupiedUsername(): void {
  // One wait at a time, and one notice for it.
  if (usernameRetryTimer !== null) return;
  usernameRetryTimer = setTimeout(() => {
    // Cleared before the button is synced, which reads it to decide whether to stay disabled.
    usernameRetryTimer = null;
    syncUsernameSaveButton();
  }, occupiedWaitMs);
  syncUsernameSaveButton();
  services.notice('这个用户名已经有人用了，请换一个', true, { tone: 'warning' });
}

export async function submitUsernameChange(event: Event): Promise<void> {
  event.preventDefault();
  const input = field();
  const { account } = state;
  if (!input || !account || usernameSavePending || usernameRetryTimer !== null) return;
  if (isLocked()) return services.notice('现在还不能修改用户名', true);
  const name = isMember() ? tidyField() : input.value.trim();
  input.value = name;
  // Members' names are compared in normalized form, so mei1 is no change from MEI1. For a
  // developer it is one.
  if (isMember() ? isSameName(name, account.username) : name === account.username) {
    return services.notice('用户名没有变化', false, { tone: 'info' });
  }
  // Set before the first await, so that a second submit during the lookup or the question returns
  // early.
  usernameSavePending = true;
  // A lookup still due from typing would only repeat the one made here.
  clearTimeout(profileUsernameCheckTimer);
  syncUsernameSaveButton();
  try {
    if (await mayTake(name)) await saveUsername(name, account.username);
  } finally {
    usernameSavePending = false;
    syncUsernameSaveButton();
  }
}

/** Members confirm a name: the next one is a month away. */
async function mayTake(name: string): Promise<boolean> {
  if (!isMember()) return true;
  const isCurrent = holdCurrent(
    () => state.account?.id,
    () => field()?.value.trim(),
  );
  // The line below the field says what is wrong.
  if (!(await checkProfileUsernameAvailability({ onOccupied: waitAfterOccupiedUsername }))) return false;
  const isConfirmed = await services.showVarnoConfirm({
    icon: '人',
    title: '修改用户名？',
    message: `新的用户名是“${name}”。修改后 30 天内不能再改；用户编号不变。`,
    confirmText: '确认修改',
  });
  // If the field or the account changed while the question was open, nothing is sent: the name
  // confirmed has to be the name saved.
  return isConfirmed && isCurrent();
}

async function saveUsername(username: string, former: string): Promise<void> {
  try {
    await services.api(teamPaths.username, { method: 'PUT', json: { username } });
  } catch (error) {
    // Somebody can take the name between the lookup and this request, so the same wait applies
    // here.
    if (errorMessage(error) === usernameTaken) return waitAfterOccupiedUsername();
    // An answer that was lost says nothing about the name, by which the user must sign in next time.
    await services.loadAccount().catch(() => {});
    // Compared letter by letter: once the account carries exactly the new name the change did
    // happen, and the code goes on as after a success.
    if (state.account?.username !== username) return showFailure(error);
  }
  // The remembered sign-in name is replaced only if it was the former username; any other
  // identifier stays.
  if (isSameName(lastLoginIdentifier(), former)) rememberLoginIdentifier(username);
  services.notice(`用户名已改为“${username}”`);
  // The name is already changed here, so a failed reading is shown but undoes nothing.
  await Promise.all([services.loadAccount(), services.loadDashboard()]).catch(showFailure);
}
