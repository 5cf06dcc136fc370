import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { ApiError, errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';

/** A dialog with one form: what it does while the shop answers, and how it says what is wrong. */
export interface FormDialog {
  readonly dialog: HTMLDialogElement;
  readonly form: HTMLFormElement;
  value(name: string): string;
  open(values: Readonly<Record<string, string>>): void;
}

/** What `submit` answers is told once the dialog is gone: a toast within it would go too. */
export function bindFormDialog(id: string, submit: (form: FormDialog) => Promise<string>): FormDialog | null {
  const dialog = $<HTMLDialogElement>(`#${id}`);
  const form = dialog?.querySelector('form');
  if (!dialog || !form) return null;
  const fieldOf = (name: string): HTMLInputElement | null => form.querySelector(`input[name="${name}"]`);
  const tell = (text: string): void => form.querySelector('[role="status"]')?.replaceChildren(text);
  const key = form.querySelector<HTMLButtonElement>('[type="submit"]');
  let openings = 0;
  /** The name of the field that is complained of. */
  let wrong: string | undefined;
  const own: FormDialog = {
    dialog,
    form,
    value: (name) => fieldOf(name)?.value.trim() ?? '',
    open(values) {
      openings += 1;
      form.reset();
      tell('');
      for (const [name, value] of Object.entries(values)) {
        const field = fieldOf(name);
        if (field) field.value = value;
      }
      dialog.showModal();
      form.querySelector<HTMLInputElement>('input')?.focus();
    },
  };
  dialog.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-close]')) dialog.close();
  });
  form.addEventListener('input', ({ target }) => {
    if (wrong && target === fieldOf(wrong)) tell('');
  });
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    if (key?.disabled) return;
    // Whoever doesn't wait for a slow answer may have opened the form for somebody else by then.
    const isStillOpen = holdCurrent(() => dialog.open && openings);
    const title = form.querySelector('h2')?.textContent ?? '';
    setWorking(key, true);
    tell('');
    try {
      const done = await submit(own);
      if (isStillOpen()) dialog.close();
      services.notice(done);
    } catch (error) {
      if (!isStillOpen()) return services.notice(`${title}：${errorMessage(error)}`, true);
      tell(errorMessage(error));
      wrong = error instanceof ApiError ? error.field : undefined;
      if (wrong) fieldOf(wrong)?.focus();
    } finally {
      setWorking(key, false);
    }
  });
  return own;
}
