/*
 * Turns the login form into the one for staff and back again. The state of the owner's fields has
 * to be saved before the staff form is shown, because showing it disables them all and makes none
 * required. Restoring writes the saved flags back and uses them up; forgetting drops them and
 * leaves the form alone.
 */
import { describe } from './notice';
import { employeeIdentifier, page } from './page';
import { clearEmployeeSecrets } from './secret-fields';

export const staffEntryLabel = '店内人员激活';

type OwnerField = HTMLInputElement | HTMLSelectElement;

/**
 * Null while nothing is saved; restoring then only empties the username.
 */
let savedOwnerFields: Map<OwnerField, { disabled: boolean; required: boolean }> | null = null;

/** Every field of the form but the username. */
function ownerFields(): OwnerField[] {
  return [
    page.password,
    page.confirmPassword,
    page.recoveryCode,
    page.wechatId,
    page.phoneNumber,
    page.cuit,
    page.legalName,
    page.provincia,
    page.partido,
    page.addressDetail,
  ];
}

export function forgetOwnerFields(): void {
  savedOwnerFields = null;
}

/**
 * A username that is already a staff account is kept for the staff form; others are emptied.
 */
export function saveOwnerFields(): void {
  savedOwnerFields = new Map(
    ownerFields().map((field) => [field, { disabled: field.disabled, required: field.required }]),
  );
  if (!employeeIdentifier()) page.username.value = '';
}

/** The list of departments is opened and closed by its own loader. */
export function restoreOwnerFields(): void {
  // The staff number must not stand in the owner's form. Passwords and the recovery code stay
  // empty, as only flags were saved.
  page.username.value = '';
  for (const [field, saved] of savedOwnerFields ?? []) if (field !== page.partido) Object.assign(field, saved);
  savedOwnerFields = null;
}

export function showStaffForm(): void {
  // This empties the three secrets too; the loop below only disables the other fields, which keep
  // their values.
  clearEmployeeSecrets();
  for (const field of ownerFields()) {
    field.disabled = true;
    field.required = false;
  }
  const { recoveryHelp, recoveryLabel, passwordLabel, confirmLabel, merchantDetails, usernameAvailability } = page;
  const hidden = [recoveryHelp, recoveryLabel, passwordLabel, confirmLabel, merchantDetails, usernameAvailability];
  for (const element of [...hidden, page.registerButton, page.recoverButton]) element.classList.add('hidden');
  page.authTitle.textContent = staffEntryLabel;
  page.submitButton.textContent = '继续';
  page.usernameFieldLabel.textContent = '十位店内人员账号';
  page.username.placeholder = '输入完整十位账号';
  // Wider than ten, so a pasted number that is too long stays whole and isn't cut to another
  // account's.
  page.username.maxLength = 64;
  page.username.minLength = 1;
  page.username.removeAttribute('pattern');
  page.username.inputMode = 'numeric';
  describe('账号由店主或店长在“团队”里建立。第一次在这台设备上使用时，需要先激活。');
  // A plain browser can't go on from here; the notice above the form says where to.
  page.submitButton.disabled = !window.NativeIdentity;
}
