import { type FormField, registrationErrorField, showFieldProblem } from './field-problems';
import { goToField } from './focus';
import { page } from './page';
import { showRegistrationError } from './registration-error';

/** Where a message stands: at the field that it is about, above the form, or else in a toast. */
type Place = FormField | 'sheet' | 'toast';

/** The page's one message. It stays until the next one or a change of mode. */
export function showNotice(message: string, isError = true, place: Place = usualPlace(message, isError)): void {
  fillNotice(message, isError);
  const field = typeof place === 'string' ? null : place;
  const isForDialog = isError && page.mode === 'register' && page.ownerSubmitting;
  // A toast goes away while the message still holds: it tells only what has no place of its own.
  page.authNotice.classList.toggle('hidden', isForDialog || place !== 'toast');

  if (field) showFieldProblem(field, message);
  if (place === 'sheet') describe(message, isError ? 'attention' : 'done');
  if (isForDialog) showRegistrationError(message, field);
  else if (field) goToField(field);
}

/** At the field that an error names, if the user can get there. */
function usualPlace(message: string, isError: boolean): Place {
  const field = isError ? registrationErrorField(message) : null;
  return field && !field.matches(':disabled') && !field.closest('.hidden') ? field : 'toast';
}

function fillNotice(message: string, isError: boolean): void {
  // The page's toast repeats the last message and would outlive it.
  hideNotice();
  const { authNotice } = page;
  authNotice.textContent = message;
  authNotice.classList.toggle('error', isError);
  authNotice.setAttribute('role', isError ? 'alert' : 'status');
  authNotice.setAttribute('aria-live', isError ? 'assertive' : 'polite');
}

export function hideNotice(): void {
  page.authNotice.classList.add('hidden');
  window.VarnoSaveResultNotices?.dismiss();
}

/** What stands between the heading and the form; nothing without a text. */
export function describe(text: string, tone: 'plain' | 'done' | 'attention' = 'plain'): void {
  page.authDescription.textContent = text;
  page.authDescription.className = text ? tone : 'hidden';
}

/** What a failure says to the user; an outcome that came too late says nothing. */
export function showFailure(error: unknown, fallback = '操作没有完成，请重试。'): void {
  if (error instanceof Error && error.name === 'AbortError') return;
  showNotice((error instanceof Error && error.message) || fallback);
}
