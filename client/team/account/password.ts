/*
 * Checks the password form, sends the change and puts each problem beside the field it concerns.
 * refuse and say share the marking: aria-invalid on the input, and the text in the line that its
 * aria-describedby names. Typing in a marked field clears it again.
 */
import { type PasswordChange, teamPaths } from '../../../contract/team';
import { $ } from '../../core/dom';
import { ApiError, errorMessage } from '../../core/requests/error';
import { isInDoubt } from '../../core/requests/refusals';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';

type PasswordField = keyof PasswordChange | 'confirm_password';

const shortest = 8;
const unanswered = '没有收到答复，不知道密码是否已经修改。请再按一次“确认修改密码”核对。';
const form = (): HTMLFormElement | null => $<HTMLFormElement>('#profilePasswordForm');
/**
 * The name can also come from a server error, so it is escaped before it goes into the selector.
 */
const field = (name: string): HTMLInputElement | null =>
  form()?.querySelector<HTMLInputElement>(`[name="${CSS.escape(name)}"]`) ?? null;

/** The page stays signed in; the account's other devices don't. */
export async function submitPasswordChange(event: Event): Promise<void> {
  event.preventDefault();
  // Clears the marks of the last attempt, as the checks below stop at the first problem and mark
  // just that field.
  for (const name of ['current_password', 'new_password', 'confirm_password'] as const) say(name, '');
  const value = (name: PasswordField): string => field(name)?.value ?? '';
  // The repeated password is compared here in the page and not sent.
  const change: PasswordChange = { current_password: value('current_password'), new_password: value('new_password') };
  if (!change.current_password) return refuse('current_password', '请输入现在的密码');
  if (change.new_password.length < shortest) return refuse('new_password', `新密码至少 ${shortest} 位`);
  if (value('confirm_password') !== change.new_password) return refuse('confirm_password', '两次输入的新密码不一样');

  const button = form()?.querySelector<HTMLButtonElement>('[type="submit"]');
  if (button?.disabled) return;
  setWorking(button, true);
  try {
    await services.api(teamPaths.password, { method: 'PUT', json: change });
    form()?.reset();
    window.VarnoPasswordVisibility?.reset(form() ?? undefined);
    services.notice('密码已修改，其他设备已退出登录');
    // Not awaited: if the list of devices can't be loaded, that is shown by itself and not taken
    // for a failed password change.
    services.loadAccountTerminals().catch(showFailure);
  } catch (error) {
    // An error goes beside a field only if the form has one of that name. Otherwise a missing
    // answer is told apart from a plain failure, because the password may have been changed
    // already.
    if (error instanceof ApiError && error.field && field(error.field)) refuse(error.field, errorMessage(error));
    else if (isInDoubt(error)) services.notice(unanswered, true);
    else showFailure(error);
  } finally {
    setWorking(button, false);
  }
}

function refuse(name: string, problem: string): void {
  say(name, problem);
  field(name)?.focus();
}

function say(name: string, problem: string): void {
  const input = field(name);
  input?.setAttribute('aria-invalid', String(problem !== ''));
  const line = document.getElementById(input?.getAttribute('aria-describedby') ?? '');
  if (line) line.textContent = problem;
}

/** What is being corrected is no longer wrong. */
export function passwordTyped({ target }: Event): void {
  if (target instanceof HTMLInputElement && target.getAttribute('aria-invalid') === 'true') say(target.name, '');
}
