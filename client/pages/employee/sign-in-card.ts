/*
 * Drives the single sign-in form through its three modes by relabelling, hiding or requiring the
 * same fields. The chosen mode lives in `staff.accountMode`, which the submit reads back, while
 * the mode to return to after resetting stays in this module. Elements are looked up anew at each
 * use, and whatever the page lacks is skipped.
 */
import { $ } from '../../core/dom';
import { type CardMode, staff } from './session';

/** The card's three modes. */

interface CardTexts {
  title: string;
  submit: string;
  other: string;
}

const toReset = '使用重置码修改密码';
const texts: Readonly<Record<CardMode, CardTexts>> = {
  activate: { title: '店内人员激活', submit: '激活并登录', other: toReset },
  reset: { title: '重新设置密码', submit: '重置密码并登录', other: '返回' },
  restore: { title: '店内人员登录', submit: '登录恢复', other: toReset },
};

export const passwordsDiffer = '两次密码不一致';

type FieldName = 'account' | 'code' | 'password' | 'confirmation';

export const signInForm = (): HTMLFormElement | null => $<HTMLFormElement>('#staffSignIn');
export const signInField = (name: FieldName): HTMLInputElement | null =>
  $<HTMLInputElement>(`#staffSignIn [name="${name}"]`);
export const typedIn = (name: FieldName): string => signInField(name)?.value ?? '';

/** Where the person comes from who wants to go back from resetting. */
let modeBefore: Exclude<CardMode, 'reset'> = 'activate';

export function setAccountMode(mode: CardMode): void {
  staff.accountMode = mode;
  // Resetting is never remembered, so pressing the other button twice leads back to 'activate' or
  // 'restore', whichever was set last.
  if (mode !== 'reset') modeBefore = mode;
  const { title, submit, other } = texts[mode];
  $('#staffCardTitle')?.replaceChildren(title);
  $('#staffSubmit')?.replaceChildren(submit);
  $('#staffOtherMode')?.replaceChildren(other);
  const makesPassword = mode !== 'restore';
  for (const name of ['code', 'confirmation'] as const) {
    const field = signInField(name);
    if (!field) continue;
    // Both fields are hidden in 'restore'; still required and empty, they would fail the browser's
    // form validation out of sight.
    field.required = makesPassword;
    field.closest('label')?.toggleAttribute('hidden', !makesPassword);
  }
  // As the owner's page calls what he reads out.
  $('#staffCodeCaption')?.replaceChildren(mode === 'reset' ? '密码重置码' : '人员授权码');
  $('#staffPasswordCaption')?.replaceChildren(makesPassword ? '设置登录密码' : '登录密码');
  const password = signInField('password');
  if (password) password.autocomplete = makesPassword ? 'new-password' : 'current-password';
  $('#staffPasswordHelp')?.toggleAttribute('hidden', !makesPassword);
  // Who has set a password already needn't read how the first one is set.
  $('#staffCardLead')?.toggleAttribute('hidden', mode !== 'activate');
}

export function showAccount(account: string): void {
  const field = signInField('account');
  if (!field) return;
  field.value = account;
  field.readOnly = account !== '';
}

/** False while the second password is another one than the first. */
export function checkConfirmation(): boolean {
  const confirmation = signInField('confirmation');
  // An empty confirmation doesn't count as different, so nothing is alerted while the first
  // password is being typed. That also means true here is no proof of a match: readCard compares
  // the two itself.
  const differs = typedIn('confirmation') !== '' && typedIn('confirmation') !== typedIn('password');
  if (confirmation) confirmation.ariaInvalid = differs ? 'true' : null;
  $('#staffConfirmationAlert')?.replaceChildren(differs ? passwordsDiffer : '');
  return !differs;
}

export function emptyPasswords(): void {
  for (const name of ['password', 'confirmation'] as const) {
    const field = signInField(name);
    if (field) field.value = '';
  }
  window.VarnoPasswordVisibility?.reset();
  // Values set by code raise no input event, so an alert about the old passwords would stay
  // without this call.
  checkConfirmation();
  $('#staffCardAlert')?.replaceChildren();
}

/**
 * Apart from emptyPasswords because signIn needs it earlier: the code goes once the device has
 * accepted it, the password only when the session is there.
 */
export function emptyCode(): void {
  const code = signInField('code');
  if (code) code.value = '';
}

function changeMode(): void {
  emptyPasswords();
  setAccountMode(staff.accountMode === 'reset' ? modeBefore : 'reset');
}

export function followSignInCard(): void {
  for (const name of ['password', 'confirmation'] as const) {
    // Both fields are followed, since a change in the first can also make or end the difference.
    signInField(name)?.addEventListener('input', checkConfirmation);
  }
  $('#staffOtherMode')?.addEventListener('click', changeMode);
}
