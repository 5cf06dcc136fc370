import type { ProfileField } from '../../../contract/people';
import { html, rawHtml, setHtml } from '../../core/dom';
import { shopToday } from '../../ui/dates/buenos-aires-time';
import { offerDateEntry, typedDayEntry } from '../../ui/dates/entry';
import { icon } from '../../ui/look/icons';
import { attachIdentityDocumentFilter } from './digit-filter';
import { futureDateProblem, isDateField, maxLengthOf } from './field-rules';
import { attachTeamFieldValidator, type TeamControl, type TeamFieldValidator } from './validation';

/** Value and text. */
type TeamFieldChoice = readonly [value: string, text: string];

interface TeamFieldOptions {
  type?: 'text' | 'date' | 'time';
  /** Makes it a choice in place of an input. */
  choices?: readonly TeamFieldChoice[];
  value?: string;
  placeholder?: string;
  required?: boolean;
  maxLength?: number;
  disabled?: boolean;
  /** What to say when it stays empty, where its name doesn't tell. */
  emptyProblem?: string;
  /** May stay empty, and says so. */
  optional?: boolean;
}

export interface TeamField extends TeamFieldValidator {
  readonly element: HTMLLabelElement;
  readonly control: TeamControl;
}

let lines = 0;

/** A label, its control and a line for what is wrong with it. `name` also decides by which rules it is checked. */
export function createTeamField(name: string, label: string, options: TeamFieldOptions = {}): TeamField {
  const control = options.choices ? choice(options.choices) : input(options);
  control.name = name;
  control.className = 'box';
  control.required = options.required ?? false;
  control.disabled = options.disabled ?? false;
  if (options.value !== undefined) control.value = options.value;

  const element = document.createElement('label');
  element.className = 'field team-field';
  element.dataset.field = name;
  setHtml(
    element,
    html`<span class="cap"><span>${label}${options.optional && html`<small>（选填）</small>`}</span></span>`,
  );
  const errorLine = document.createElement('span');
  errorLine.className = 'sub bad team-field-error';
  errorLine.id = `teamFieldError${++lines}`;
  errorLine.setAttribute('role', 'alert');
  // No outcome of a save, which would be told in a toast as well
  errorLine.dataset.aboutField = '';
  control.setAttribute('aria-describedby', errorLine.id);
  element.append(control, errorLine);
  return { element, control, ...attachTeamFieldValidator(control, errorLine, options.emptyProblem) };
}

function choice(choices: readonly TeamFieldChoice[]): HTMLSelectElement {
  const select = document.createElement('select');
  select.append(...choices.map(([value, text]) => new Option(text, value)));
  return select;
}

function input({ type = 'text', placeholder = '', maxLength }: TeamFieldOptions): HTMLInputElement {
  const element = document.createElement('input');
  element.type = type;
  element.placeholder = placeholder;
  element.autocomplete = 'off';
  if (maxLength) element.maxLength = maxLength;
  return element;
}

const genders = ['男', '女', '未知', '其他'];

/**
 * What may be told of a person beside her name: a date, a choice or a text, as the field needs it. A gender that is no
 * longer offered stays shown, but can't be chosen again.
 */
export function createProfileField(name: ProfileField, label: string, value = ''): TeamField {
  if (name === 'gender') {
    const choices: TeamFieldChoice[] = [['', '请选择'], ...genders.map((gender) => [gender, gender] as const)];
    const field = createTeamField(name, label, { optional: true, choices });
    if (value && !genders.includes(value) && field.control instanceof HTMLSelectElement) {
      const former = new Option(`${value}（原资料）`, value);
      former.disabled = true;
      field.control.append(former);
    }
    field.control.value = value;
    return field;
  }
  const type = isDateField(name) ? 'date' : 'text';
  const field = createTeamField(name, label, {
    optional: true,
    type,
    value,
    ...(type === 'text' && { maxLength: maxLengthOf(name) }),
  });
  if (field.control instanceof HTMLInputElement) {
    if (type === 'date') acceptPastDays(field.control);
    if (name === 'identity_document') acceptIdentityDocument(field.control);
  }
  return field;
}

function acceptPastDays(input: HTMLInputElement): void {
  input.max = shopToday();
  // Nobody turns the calendar's pages back to the year of a birth.
  offerDateEntry(input, () => typedDayEntry((day) => (day > shopToday() ? futureDateProblem : '')));
}

function acceptIdentityDocument(input: HTMLInputElement): void {
  input.inputMode = 'numeric';
  input.pattern = '[0-9]{8}';
  attachIdentityDocumentFilter(input);
}

export interface TeamCheck {
  readonly element: HTMLLabelElement;
  readonly control: HTMLInputElement;
}

export function createTeamCheck(
  name: string,
  text: string,
  { checked = false, disabled = false, value = 'on' } = {},
): TeamCheck {
  const element = document.createElement('label');
  element.className = 'tick team-check';
  const control = document.createElement('input');
  control.type = 'checkbox';
  Object.assign(control, { name, value, checked, disabled });
  setHtml(element, html`<i>${rawHtml(icon('check'))}</i><span>${text}</span>`);
  element.prepend(control);
  return { element, control };
}
