/*
 * Builds the buttons and labelled inputs of the promotion forms and reads numbers back from them.
 * createLabelledField makes an input by its kind, fills it, attaches the correction that fits and
 * appends it to the container; fieldNumber later reads it according to the input's type. Amounts
 * therefore have to stay text inputs, as only real number inputs are read through the browser.
 */
import { html, rawHtml, setHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { amountIn, maskAmount, showAmount } from '../../ui/masked-input/masked-amount';
import { round2 } from '../../ui/numbers/argentine-numbers';

export function createKitButton(text: string, isPrimary = false): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = isPrimary ? 'key main' : 'key';
  button.textContent = text;
  return button;
}

export function createIconButton(text: string, className: string, iconName: IconName): HTMLButtonElement {
  const button = createKitButton(text);
  // Several classes may be given, separated by single spaces; classList.add throws on an empty
  // name, hence the check before it.
  if (className) button.classList.add(...className.split(' '));
  setHtml(button, html`${rawHtml(icon(iconName, 'small'))}<span>${text}</span>`);
  return button;
}

/** An amount is typed as "1.234,50", never in a browser's own number field, which may leave its comma out. */
type FieldKind = 'text' | 'number' | 'amount' | 'date';

type FieldSettings = Partial<
  Pick<HTMLInputElement, 'min' | 'max' | 'step' | 'maxLength' | 'required' | 'readOnly' | 'disabled' | 'placeholder'>
>;

/**
 * A required field, unless the settings say otherwise, at the end of the container. `fieldNumber` reads numbers and
 * amounts alike; `showAmount` writes an amount.
 */
export function createLabelledField(
  container: Element,
  caption: string,
  name: string,
  kind: FieldKind,
  value?: unknown,
  settings: FieldSettings = {},
): HTMLInputElement {
  const label = document.createElement('label');
  label.className = 'field';
  const head = document.createElement('span');
  head.className = 'cap';
  head.textContent = caption;
  const input = document.createElement('input');
  input.name = name;
  input.required = true;
  // No type is set here, so the input keeps the default "text". The field name "discount_percent"
  // alone decides that the amount is limited as a percentage.
  if (kind === 'amount') {
    showAmount(input, value);
    if (name === 'discount_percent') maskPercent(input);
    else maskAmount(input);
  } else {
    input.type = kind;
    input.value = String(value ?? '');
  }
  // Comes after the defaults so that settings can override them, such as `required`, and before
  // the next check, which reads min and step from the input.
  Object.assign(input, settings);
  if (kind === 'number' && input.min === '1' && input.step === '1')
    input.addEventListener('input', () => atLeastOne(input));
  label.append(head, kind === 'date' ? input : boxed(input));
  container.append(label);
  return input;
}

/** A third decimal rounds the second. */
function maskPercent(input: HTMLInputElement): void {
  // A value that is too large from the start is lowered as well: 150 is shown as 100.
  if (amountIn(input) > 100) showAmount(input, 100);
  // Three decimals are let through so that the third can reach the listener below, which rounds it
  // away: 12,346 becomes 12,35.
  maskAmount(input, { max: 100, decimals: 3 });
  input.addEventListener('input', () => {
    if (/,\d{3}/.test(input.value)) showAmount(input, round2(amountIn(input)), 2);
  });
}

function atLeastOne(input: HTMLInputElement): void {
  // An empty field is left alone, so that the user can clear it and type anew; 0 and -2 become 1.
  if (input.value && input.valueAsNumber < 1) input.value = '1';
}

function boxed(input: HTMLInputElement): HTMLElement {
  const box = document.createElement('span');
  box.className = 'box';
  box.append(input);
  return box;
}

/** NaN while the field is empty. */
export const fieldNumber = (field: HTMLInputElement): number =>
  field.type === 'number' ? field.valueAsNumber : amountIn(field);
