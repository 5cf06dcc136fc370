import type { FormField } from './field-problems';
import { page } from './page';

/** To the first field that still has to be filled in, else to the key that sends the form. */
export function focusNextField(): void {
  const { authForm, submitButton } = page;
  const required = authForm.querySelectorAll<FormField>('.entry:not(.hidden) .box:enabled:required');
  const next = [...required].find(({ value }) => !value) ?? submitButton;
  next.focus({ preventScroll: true });
}

/** A key that is closed while it works loses the focus, and whoever uses the keyboard his place. */
export function regainFocus(): void {
  if (document.activeElement === document.body) focusNextField();
}

/** On a phone the field may be out of sight. */
export function goToField(field: FormField): void {
  field.scrollIntoView({ block: 'nearest' });
  field.focus({ preventScroll: true });
  // Nobody can correct a single dot: the next key begins anew.
  if (field instanceof HTMLInputElement && field.type === 'password') field.select();
}
