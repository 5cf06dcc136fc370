/*
 * Takes a submitted card through to an open session. readCard checks the fields and builds what is
 * sent, signIn goes to the device's program and then to the store, and submitStaffSignIn puts the
 * busy flag, the disabled buttons and the error report around both. What the device step achieves
 * is written to `staff` before the store is asked, so a later failure leaves the card in
 * 'restore'. Answers that arrive after the person has left are dropped by the checks between the
 * steps.
 */
import { type StaffDeviceReply, type StaffLogin, type StaffSession, staffPaths } from '../../../contract/staff-page';
import { $ } from '../../core/dom';
import { setWorking } from '../../ui/working-button';
import { reportStaffError } from './message';
import { type CardMode, holdPerson, requireSamePerson, staff, staffRequest } from './session';
import { applyStaffSession, loadLoginContext } from './session-view';
import {
  checkConfirmation,
  emptyCode,
  emptyPasswords,
  passwordsDiffer,
  setAccountMode,
  showAccount,
  signInField,
  signInForm,
  typedIn,
} from './sign-in-card';

const operations: Readonly<Record<CardMode, string>> = {
  activate: 'identity.activate',
  reset: 'identity.reset',
  restore: 'identity.sign_in',
};

const texts = {
  account: '账号是10位数字，请向店主确认后再填写。',
  code: '授权码须为前四位英文字母、后四位数字，例如 ABCD1234',
  password: '密码须为 8–64 个字符。',
};

/** Something in the card that has to be put right before anything is sent. */
class WrongField extends Error {
  constructor(
    readonly field: Parameters<typeof signInField>[0],
    message: string,
  ) {
    super(message);
  }
}

const isOneTimeCode = (text: string): boolean => /^[a-z]{4}\d{4}$/i.test(text);

/** What the device's program is told. Fails with the field that is wrong. */
function readCard(mode: CardMode): Record<string, string> {
  const account = typedIn('account').trim();
  if (!/^\d{10}$/.test(account)) throw new WrongField('account', texts.account);
  // Not trimmed, unlike the account: blanks at either end count as part of the password.
  const password = typedIn('password');
  // The owner's page shows it in two groups of four.
  const code = typedIn('code').replace(/\s/g, '');
  // The first wrong field ends the reading, so one message appears at a time, in the order
  // account, code, password, confirmation.
  if (mode !== 'restore' && !isOneTimeCode(code)) throw new WrongField('code', texts.code);
  if (password.length < 8 || password.length > 64) throw new WrongField('password', texts.password);
  if (mode === 'restore') return { account, password };
  const confirmation = typedIn('confirmation');
  if (password !== confirmation) {
    // Marks the field as well. For an empty confirmation it marks nothing, and the error thrown
    // next is what tells of it.
    checkConfirmation();
    throw new WrongField('confirmation', passwordsDiffer);
  }
  return { account, password, confirmation, code: code.toUpperCase() };
}

/** The device first, which from then on knows the person, then the store. */
async function signIn(mode: CardMode, card: Record<string, string>): Promise<void> {
  const channel = window.NativeIdentity;
  if (!channel) throw new Error('请通过账号登录后使用人员功能');
  const checkPerson = requireSamePerson();
  const { account = '', password = '' } = card;
  // It is filled only after the device has accepted an account, so one that was refused is
  // selected anew at the next attempt.
  if (!staff.account) {
    await channel.call('identity.account.select', { account });
    checkPerson();
  }
  const { device_id, store_id } = await channel.call<StaffDeviceReply>(operations[mode], card);
  checkPerson();
  // Until now it could have been mistyped.
  showAccount(account);
  // Has to come before the store is asked: if that fails, the next attempt runs as 'restore' and
  // needs no code.
  Object.assign(staff, { account, device: device_id, store: store_id, accountMode: 'restore' });
  emptyCode();
  await loadLoginContext();
  checkPerson();
  const login: StaffLogin = {
    login_account: staff.account,
    credential: password,
    login_revision: staff.loginRevision ?? '',
  };
  const session = await staffRequest<StaffSession>(staffPaths.login, login);
  applyStaffSession(session, checkPerson);
  emptyPasswords();
}

const buttons = () => signInForm()?.querySelectorAll('button') ?? [];

export async function submitStaffSignIn(): Promise<void> {
  if (staff.busy) return;
  const isSamePerson = holdPerson();
  // Held here because signIn changes `staff.accountMode` on its way.
  const mode = staff.accountMode;
  $('#staffCardAlert')?.replaceChildren();
  const submit = $<HTMLButtonElement>('#staffSubmit');
  try {
    const card = readCard(mode);
    // No await lies between the test of `busy` and this line, so a second press can't slip in. A
    // wrong field throws before it is set.
    staff.busy = true;
    for (const button of buttons()) button.disabled = true;
    setWorking(submit, true);
    await signIn(mode, card);
  } catch (error) {
    reportStaffError(error, isSamePerson);
    if (error instanceof WrongField) signInField(error.field)?.focus();
  }
  // forgetPerson has already cleared `busy`, and it may by now be set for whoever came next, so a
  // late end mustn't touch it.
  if (!isSamePerson()) return;
  staff.busy = false;
  // Once the device knows the person, another attempt asks for nothing but the password.
  setAccountMode(staff.accountMode);
  setWorking(submit, false);
  for (const button of buttons()) button.disabled = false;
}
