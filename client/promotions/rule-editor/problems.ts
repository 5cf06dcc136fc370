type Control = HTMLInputElement | HTMLTextAreaElement;

const isControl = (element: unknown): element is Control =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;

const controlsOf = ({ elements }: HTMLFormElement): Control[] => [...elements].filter(isControl);

/** The browser's own words come in the browser's language, and not at all in the phone app. */
function problemOf(control: Control): string {
  const { validity, validationMessage } = control;
  if (validity.customError) return validationMessage;
  const caption = control.closest('.field')?.querySelector('.cap')?.textContent ?? '';
  return validity.valueMissing ? `请填写“${caption}”` : `“${caption}”要填整数`;
}

/** Says below a field what is wrong with it, for as long as it isn't changed. */
function showProblem(control: Control, message: string): void {
  control.focus();
  // A date opens its calendar, which says it.
  if (control.type === 'date') return;
  const line = document.createElement('small');
  line.className = 'promo-problem';
  line.role = 'alert';
  line.dataset.aboutField = '';
  line.textContent = message;
  const place = control.closest('.preview-tier') ?? control.closest('.field, fieldset');
  place?.querySelector('.promo-problem')?.remove();
  place?.append(line);
  line.scrollIntoView({ block: 'nearest' });
  control.ariaInvalid = 'true';
  const forget = (): void => {
    line.remove();
    control.ariaInvalid = null;
  };
  place?.addEventListener('input', forget, { once: true });
}

/** Leads the user to the first field that can't be saved as it is; false when there is none. */
export function showFirstProblem(form: HTMLFormElement): boolean {
  const wrong = controlsOf(form).find(({ willValidate, validity }) => willValidate && !validity.valid);
  // Some fields have a warning of their own.
  if (wrong?.dispatchEvent(new Event('invalid', { cancelable: true }))) showProblem(wrong, problemOf(wrong));
  else wrong?.focus();
  return wrong !== undefined;
}

/** What the shop has refused, said at the field that it names; false when the form has no such field. */
export function showRefusal(form: HTMLFormElement, field: string | undefined, message: string): boolean {
  const refused = controlsOf(form).find(({ name, type, disabled }) => name === field && type !== 'hidden' && !disabled);
  if (!field || !refused) return false;
  showProblem(refused, message);
  return true;
}
