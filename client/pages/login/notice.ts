import { page } from './page';
import { showRegistrationError } from './registration-error';

/** The page's one message. It stays until the next one or a change of mode. */
export function showNotice(message: string, isError = true): void {
  const { authNotice } = page;
  authNotice.textContent = message;
  authNotice.classList.toggle('error', isError);
  authNotice.setAttribute('role', isError ? 'alert' : 'status');
  authNotice.setAttribute('aria-live', isError ? 'assertive' : 'polite');
  authNotice.classList.remove('hidden');
  if (isError && page.mode === 'register' && page.ownerSubmitting) showRegistrationError(message);
}

export function hideNotice(): void {
  page.authNotice.classList.add('hidden');
  // The page's toast repeats the message and would outlive it.
  window.VarnoSaveResultNotices?.dismiss();
}

/** What a failure says to the user; an outcome that came too late says nothing. */
export function showFailure(error: unknown, fallback = '操作没有完成，请重试。'): void {
  if (error instanceof Error && error.name === 'AbortError') return;
  showNotice((error instanceof Error && error.message) || fallback);
}
