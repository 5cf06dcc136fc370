/*
 * Brings the login form to life: prepares the shared page state, connects the form's events to
 * their handlers, unlocks the controls and then starts the first exchange with the server.
 * Handlers work on the shared page object, whose mode decides what a button, a keystroke or the
 * back key does, and they change that mode through setMode. The state has to exist before anything
 * else runs, and the listeners have to be in place before the form opens.
 */
import { beginCaptcha } from './captcha';
import { formatRecoveryCode, sanitizeWechatId } from './contact-rules';
import { initializeDatabaseSetupReturn } from './desktop-authorization';
import { clearFieldProblem, isFormField } from './field-problems';
import { regainFocus } from './focus';
import { reportInvalidField } from './invalid-fields';
import { setMode } from './mode-switch';
import { beginPage, browserDeparture, type Departure, employeeIdentifier, page } from './page';
import { beginPartidoList, loadPartidoOptions } from './partido-list';
import { syncCuitInput, syncPhoneInput } from './registration';
import { closeRegistrationError } from './registration-error';
import { restoreLoginIdentifier } from './remembered-identifier';
import { syncEmployeeSecretGate, syncLoginIdentifierLimit, syncPasswordMatch } from './secret-fields';
import { employeeEntry, lockControls } from './staff-entry';
import { forgetOwnerFields } from './staff-form';
import { initializePage, showReasonOfArrival } from './start-up';
import { captureSubmit, submitForm } from './submission';
import { onTyped, rewriteField } from './typing';
import { scheduleUsernameCheck } from './username-check';

interface LoginPageOptions {
  departure?: Departure;
  /**
   * Ends what is attached outside the form, such as the pageshow listener; the listeners on the
   * form's own elements do not use it.
   */
  signal?: AbortSignal;
}

/** Answers when the server's first answer has been followed. */
export function startLoginPage({ departure = browserDeparture, signal }: LoginPageOptions = {}): Promise<void> {
  // Has to come first, since the later steps read page.
  beginPage(departure);
  beginCaptcha(signal);
  beginPartidoList();
  forgetOwnerFields();
  window.addEventListener('pageshow', startAnewWhenBack, { signal });
  window.VarnoNativeBack = { consume: consumeAuthBackNavigation };
  listen();
  restoreLoginIdentifier();
  syncEmployeeSecretGate();
  initializeDatabaseSetupReturn();
  showReasonOfArrival();
  openForm();
  // The form is already open at this point; only the returned promise waits for the server.
  return initializePage();
}

function listen(): void {
  const { authForm, username } = page;
  // Invalid events do not bubble, so a single listener on the form sees them only in the capture
  // phase.
  authForm.addEventListener('invalid', reportInvalidField, true);
  // Capturing runs this before listeners on the field itself, so a problem that one of them
  // reports for the new value is not wiped again.
  authForm.addEventListener('input', ({ target }) => isFormField(target) && clearFieldProblem(target), true);
  page.personnelButton.addEventListener('click', toggleStaffEntry);
  page.registerButton.addEventListener('click', () => setMode(page.mode === 'register' ? 'login' : 'register'));
  page.recoverButton.addEventListener('click', () => setMode(page.mode === 'recover' ? 'login' : 'recover'));
  onTyped(username, usernameTyped);
  username.addEventListener('change', syncEmployeeSecretGate);
  page.provincia.addEventListener('change', loadPartidoOptions);
  onTyped(page.wechatId, () => rewriteField(page.wechatId, sanitizeWechatId(page.wechatId.value)));
  onTyped(page.password, syncPasswordMatch);
  onTyped(page.confirmPassword, syncPasswordMatch);
  onTyped(page.recoveryCode, () => rewriteField(page.recoveryCode, formatRecoveryCode(page.recoveryCode.value)));
  onTyped(page.cuit, syncCuitInput);
  onTyped(page.phoneNumber, syncPhoneInput);
  // Registered for the capture phase and ahead of submitForm, so it sees each submission first.
  authForm.addEventListener('submit', captureSubmit, true);
  authForm.addEventListener('submit', submitForm);
}

/** From here on the page itself sends what is typed. On a slow line the user may have begun already. */
function openForm(): void {
  page.authForm.classList.remove('arriving');
  lockControls(false);
  regainFocus();
}

/** The browser brings back the page as it was left, busy with a sign-in that is long done. */
function startAnewWhenBack(event: PageTransitionEvent): void {
  // An ordinary load fires pageshow too, with persisted false, so the reload does not repeat
  // itself.
  if (event.persisted) location.reload();
}

function toggleStaffEntry(): void {
  // Taken before setMode, which changes page.mode.
  const isEntering = page.mode !== 'personnel';
  setMode(isEntering ? 'personnel' : 'login');
  if (isEntering) employeeEntry(true);
}

function usernameTyped(): void {
  page.usernameCheckSequence += 1;
  syncEmployeeSecretGate();
  // For an employee identifier a pending name check is cancelled, whatever the mode.
  if (employeeIdentifier()) window.clearTimeout(page.usernameCheckTimer);
  else if (page.mode === 'register') scheduleUsernameCheck();
  else syncLoginIdentifierLimit();
}

/** The phone's back key; true when the page used it. */
function consumeAuthBackNavigation(): boolean {
  // The order matters. In register mode with an error open, the first press closes the error, the
  // second returns to the sign-in and the third gives false. During an employee handoff the press
  // is used up without changing the mode.
  if (closeRegistrationError() || page.employeeHandoff) return true;
  if (page.mode === 'login') return false;
  setMode('login');
  return true;
}
