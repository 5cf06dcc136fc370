import { describe } from './notice';
import { page } from './page';
import { syncEmployeeSecretGate } from './secret-fields';
import { setAuthSubmitting } from './submit-button';

/** How a name is asked for that nobody has yet. */
export const newUsername = { label: '用户名', placeholder: '以后用它登录' } as const;

/** The sign-in form as it makes a server's first account. */
export function showSetup(): void {
  page.authTitle.textContent = page.localStoreMode ? '首次设置本店柏砚' : '首次设置柏砚';
  // Tills and phones know their shop's owner by this name, also when the server has lost him or is a new one.
  describe(
    '这里还没有账号。第一个账号就是店主，请妥善保管密码。以前用过柏砚的店，请填原来的用户名，收银机和手机才能接着用。',
  );
  page.usernameFieldLabel.textContent = newUsername.label;
  page.username.placeholder = newUsername.placeholder;
  page.confirmLabel.classList.remove('hidden');
  page.confirmPassword.required = true;
  page.password.autocomplete = 'one-time-code';
  page.password.minLength = 8;
  page.passwordRequirement.textContent = '密码至少 8 位，不能包含用户名';
  setAuthSubmitting(false);
  syncEmployeeSecretGate();
  page.registerButton.classList.add('hidden');
  page.recoverButton.classList.add('hidden');
}
