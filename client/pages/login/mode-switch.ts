/*
 * Switches the one login form between sign-in, registration, recovery and staff entry by rewriting
 * its texts, limits, required flags and field order in place. setMode is the way in: it ends what
 * the old mode had open, saves or restores the owner's fields around staff mode, records the new
 * mode in page.mode and on the body, and then lets the helpers below bring the form into line.
 * Several helpers read page.mode instead of taking an argument, so it has to be set before they
 * run. Placing the focus comes last.
 */
import { usernamePattern } from '../../core/sign-in/username-rules';
import { suspendOwnerVerification } from './captcha';
import { clearFieldProblems } from './field-problems';
import { focusNextField } from './focus';
import { describe, hideNotice } from './notice';
import { type LoginMode, page } from './page';
import { refreshPartidoOptions } from './partido-list';
import { closeRegistrationError, forgetRegistrationErrorTarget } from './registration-error';
import { syncEmployeeSecretGate, syncLoginIdentifierLimit } from './secret-fields';
import { newUsername, showSetup } from './setup-form';
import { restoreOwnerFields, saveOwnerFields, showStaffForm, staffEntryLabel } from './staff-form';
import { recoveryTitle, setAuthSubmitting } from './submit-button';
import { usernameHint } from './username-check';

const backLabel = '返回登录';
/**
 * The 8 and 64 named here have to agree with the lengths in the register and recover entries,
 * which enforce them.
 */
const newPasswordRule = '新密码须为 8–64 个字符，不能包含用户名或使用常见密码。';
const identifierLabel = '输入用户名或者用户编码';

/** What differs between the owner's three forms. Staff mode starts from the sign-in. */
const forms = {
  login: {
    usernameLabel: identifierLabel,
    usernamePlaceholder: identifierLabel,
    passwordCaption: '密码',
    passwordRequirement: '密码至少8位',
    shortestPassword: 4,
    longestPassword: 200,
    registerLabel: '注册新用户',
    recoverLabel: '忘记密码',
  },
  register: {
    usernameLabel: newUsername.label,
    usernamePlaceholder: newUsername.placeholder,
    passwordCaption: '密码',
    passwordRequirement: newPasswordRule,
    shortestPassword: 8,
    longestPassword: 64,
    registerLabel: backLabel,
    recoverLabel: '',
  },
  recover: {
    usernameLabel: identifierLabel,
    usernamePlaceholder: identifierLabel,
    passwordCaption: '新密码',
    passwordRequirement: newPasswordRule,
    shortestPassword: 8,
    longestPassword: 64,
    registerLabel: '',
    recoverLabel: backLabel,
  },
} as const;

/**
 * Does the full reset even when the mode stays the same. During an employee handoff it returns at
 * once and changes nothing.
 */
export function setMode(mode: LoginMode): void {
  if (page.employeeHandoff) return;
  closeRegistrationError();
  forgetRegistrationErrorTarget();
  page.authEpoch += 1;
  page.ownerSubmitting = false;
  suspendOwnerVerification();
  clearFieldProblems();

  // The owner's fields are saved only on entering staff mode and restored only on leaving it.
  // Saving again from staff to staff would overwrite them with staff input. Both happen before the
  // form is rewritten below.
  const previous = page.mode;
  if (mode === 'personnel' && previous !== 'personnel') saveOwnerFields();
  if (mode !== 'personnel' && previous === 'personnel') restoreOwnerFields();
  page.mode = mode;
  document.body.dataset.mode = mode;
  // Staff mode has no entry in forms: it takes the sign-in settings first, and showStaffForm then
  // adapts them.
  setAuthMode(mode === 'personnel' ? 'login' : mode);
  setAuthSubmitting(false);
  syncMerchantDetails();
  orderFields();
  syncStaffButton();
  page.passwordLabel.classList.toggle('hidden', mode === 'personnel');
  if (mode === 'personnel') showStaffForm();
  else {
    // Set on every switch to an owner's form, so that staff mode's settings for this field do not
    // linger.
    page.username.minLength = 2;
    page.username.removeAttribute('inputmode');
    syncEmployeeSecretGate();
  }
  // Comes after setAuthMode, which would otherwise put the ordinary sign-in texts over the set-up
  // form.
  if (mode === 'login' && page.setupMode) showSetup();
  if (mode === 'register') {
    refreshPartidoOptions();
    askForNewName();
  } else focusNextField();
}

/** What stands there is the name of someone who has an account already. */
function askForNewName(): void {
  page.username.focus();
  page.username.select();
}

function setAuthMode(mode: keyof typeof forms): void {
  const form = forms[mode];
  const isRegistration = mode === 'register';
  const isRecovery = mode === 'recover';
  page.authTitle.textContent = titleOf(mode);
  describe(isRecovery ? '请填写账号、恢复码和两次新密码。' : '');

  page.usernameFieldLabel.textContent = form.usernameLabel;
  page.username.placeholder = form.usernamePlaceholder;
  page.username.maxLength = isRegistration ? 16 : 64;
  // Only a new name is held to the pattern. Left in place, it would also be applied to the
  // identifiers typed for sign-in and recovery.
  if (isRegistration) page.username.pattern = usernamePattern;
  else page.username.removeAttribute('pattern');
  page.usernameAvailability.textContent = isRegistration ? usernameHint : '';
  page.usernameAvailability.classList.remove('ok', 'error', 'checking');
  show(page.usernameAvailability, isRegistration);

  captionPassword(form.passwordCaption);
  hidePassword();
  setLengths(page.password, form.shortestPassword, form.longestPassword);
  page.passwordRequirement.textContent = form.passwordRequirement;
  show(page.confirmLabel, mode !== 'login');
  // Required follows visibility here and for the recovery code: a hidden field that stayed
  // required and empty would block the submission.
  page.confirmPassword.required = mode !== 'login';
  setLengths(page.confirmPassword, 8, 64);

  show(page.recoveryLabel, isRecovery);
  show(page.recoveryHelp, isRecovery);
  page.recoveryCode.required = isRecovery;

  page.registerButton.textContent = form.registerLabel;
  show(page.registerButton, !isRecovery);
  page.recoverButton.textContent = form.recoverLabel;
  show(page.recoverButton, !isRegistration);
  syncLoginIdentifierLimit();
  hideNotice();
}

function titleOf(mode: keyof typeof forms): string {
  if (mode === 'register') return page.localStoreMode ? '注册本店新用户' : '注册新用户';
  if (mode === 'recover') return recoveryTitle;
  return page.localStoreMode ? '登录本店柏砚' : '登录柏砚';
}

/** The label also holds the field and its rule; the caption is the text in front of them. */
function captionPassword(caption: string): void {
  // Only this text node is changed; setting textContent on the label would remove the password
  // field with it.
  const text = page.passwordLabel.firstChild;
  if (text instanceof Text) text.data = caption;
  // Names the field by its caption alone; otherwise the label's whole text, rule included, would
  // be its name.
  page.password.setAttribute('aria-label', caption);
}

/**
 * A password made visible in one mode is covered again on each switch.
 */
function hidePassword(): void {
  if (window.VarnoPasswordVisibility) window.VarnoPasswordVisibility.set(page.password, false);
  else page.password.type = 'password';
}

/** In this order, so that no length stands on the wrong side of the other on the way. */
function setLengths(field: HTMLInputElement, shortest: number, longest: number): void {
  // The browser throws when maxLength is set below minLength, or minLength above maxLength. Going
  // from 4–200 to 8–64, the minimum is dropped, the maximum becomes 64, and then the minimum
  // becomes 8.
  field.removeAttribute('minlength');
  field.maxLength = longest;
  field.minLength = shortest;
}

function show(element: HTMLElement, isShown: boolean): void {
  element.classList.toggle('hidden', !isShown);
}

/**
 * WeChat and telephone appear with the merchant details, but only the five fields in the second
 * loop are made required here.
 */
function syncMerchantDetails(): void {
  const isRegistration = page.mode === 'register';
  for (const element of [page.merchantDetails, page.wechatLabel, page.phoneLabel]) show(element, isRegistration);
  for (const field of [page.cuit, page.legalName, page.provincia, page.partido, page.addressDetail]) {
    field.required = isRegistration;
  }
}

/** The order on screen is the order of the keyboard; what is hidden stays where it was. */
function orderFields(): void {
  const { passwordLabel, confirmLabel, wechatLabel, phoneLabel, merchantDetails, recoveryLabel, recoveryHelp } = page;
  const order = {
    login: [passwordLabel],
    personnel: [passwordLabel],
    register: [passwordLabel, confirmLabel, wechatLabel, phoneLabel, merchantDetails],
    recover: [recoveryLabel, recoveryHelp, passwordLabel, confirmLabel],
  }[page.mode];
  // Inserting an element that is already in the document moves it, so typed values and listeners
  // survive. A moved field can lose the focus, which setMode places afterwards.
  page.username.closest('.entry')?.after(...order);
}

function syncStaffButton(): void {
  const isStaff = page.mode === 'personnel';
  // Tells assistive technology that this is a toggle and whether staff mode is on.
  page.personnelButton.setAttribute('aria-pressed', String(isStaff));
  page.personnelButton.textContent = isStaff ? backLabel : staffEntryLabel;
}
