/** The page's parts under the names that they have in its markup. */
export interface LoginElements {
  authTitle: HTMLElement;
  databaseSetupReturn: HTMLButtonElement;
  authDescription: HTMLElement;
  authNotice: HTMLElement;
  authForm: HTMLFormElement;
  /**
   * Its text is read back by usernameCaption, which strips a leading 输入 to name the field in
   * messages.
   */
  usernameFieldLabel: HTMLElement;
  usernameAvailability: HTMLElement;
  wechatLabel: HTMLElement;
  phoneLabel: HTMLElement;
  phoneNumberNotice: HTMLElement;
  /**
   * Shown together with wechatLabel and phoneLabel, in register mode only.
   */
  merchantDetails: HTMLFieldSetElement;
  cuitNotice: HTMLElement;
  recoveryLabel: HTMLElement;
  recoveryHelp: HTMLElement;
  /**
   * Wraps the password field and its rule. The caption has to be the first child, as a plain text
   * node, or captionPassword leaves the visible text unchanged.
   */
  passwordLabel: HTMLElement;
  passwordRequirement: HTMLElement;
  confirmLabel: HTMLElement;
  turnstileContainer: HTMLElement;
  submitButton: HTMLButtonElement;
  registerButton: HTMLButtonElement;
  personnelButton: HTMLButtonElement;
  recoverButton: HTMLButtonElement;

  /**
   * The controls that hold values. Some ids are spelled otherwise than the property:
   * confirmPassword is looked up as confirm_password, legalName as legal_name.
   */
  username: HTMLInputElement;
  password: HTMLInputElement;
  confirmPassword: HTMLInputElement;
  recoveryCode: HTMLInputElement;
  wechatId: HTMLInputElement;
  phoneNumber: HTMLInputElement;
  cuit: HTMLInputElement;
  legalName: HTMLInputElement;
  provincia: HTMLSelectElement;
  partido: HTMLSelectElement;
  addressDetail: HTMLInputElement;
}

/**
 * Looks up all parts at once and throws at the first one missing, so markup and code cannot drift
 * apart unnoticed. It needs the parsed markup. The record holds the elements themselves: if one is
 * replaced in the document later, the record still points to the old one.
 */
export function findLoginElements(): LoginElements {
  return {
    authTitle: part('authTitle', HTMLElement),
    databaseSetupReturn: part('databaseSetupReturn', HTMLButtonElement),
    authDescription: part('authDescription', HTMLElement),
    authNotice: part('authNotice', HTMLElement),
    authForm: part('authForm', HTMLFormElement),
    usernameFieldLabel: part('usernameFieldLabel', HTMLElement),
    usernameAvailability: part('usernameAvailability', HTMLElement),
    wechatLabel: part('wechatLabel', HTMLElement),
    phoneLabel: part('phoneLabel', HTMLElement),
    phoneNumberNotice: part('phoneNumberNotice', HTMLElement),
    merchantDetails: part('merchantDetails', HTMLFieldSetElement),
    cuitNotice: part('cuitNotice', HTMLElement),
    recoveryLabel: part('recoveryLabel', HTMLElement),
    recoveryHelp: part('recoveryHelp', HTMLElement),
    passwordLabel: part('passwordLabel', HTMLElement),
    passwordRequirement: part('passwordRequirement', HTMLElement),
    confirmLabel: part('confirmLabel', HTMLElement),
    turnstileContainer: part('turnstileContainer', HTMLElement),
    submitButton: part('submitButton', HTMLButtonElement),
    registerButton: part('registerButton', HTMLButtonElement),
    personnelButton: part('personnelButton', HTMLButtonElement),
    recoverButton: part('recoverButton', HTMLButtonElement),

    username: part('username', HTMLInputElement),
    password: part('password', HTMLInputElement),
    confirmPassword: part('confirm_password', HTMLInputElement),
    recoveryCode: part('recovery_code', HTMLInputElement),
    wechatId: part('wechat_id', HTMLInputElement),
    phoneNumber: part('phone_number', HTMLInputElement),
    cuit: part('cuit', HTMLInputElement),
    legalName: part('legal_name', HTMLInputElement),
    provincia: part('provincia', HTMLSelectElement),
    partido: part('partido', HTMLSelectElement),
    addressDetail: part('address_detail', HTMLInputElement),
  };
}

/**
 * Passing the class gives the result its static type and the check its runtime test, so no cast is
 * needed. With HTMLElement only the presence of an HTML element is checked.
 */
function part<T extends HTMLElement>(id: string, type: new () => T): T {
  const element = document.getElementById(id);
  // A missing id gives null, which is an instance of nothing, so one test covers both absence and
  // a wrong tag. A div with the id cuit would fail with the same message.
  if (!(element instanceof type)) throw new Error(`The login page lacks #${id}.`);
  return element;
}
