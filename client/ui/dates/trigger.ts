import { textWithout } from '../text-without';
import type { DateFormat } from './values';

/** The button that stands in the page for a date input, which itself stays there unseen. */

export const dateInputs = 'input:is([type="date"], [type="month"], [type="time"], [type="datetime-local"])';

const controls = 'input, select, textarea, button, details';
const captions = /^(开始|结束)(日期|时间)([（(]选填[）)])?$/;
const triggers = new WeakMap<HTMLInputElement, HTMLButtonElement>();

/** A screen's own picker, for an input that means something else than a day or a moment. */
interface OwnDatePicker {
  open(input: HTMLInputElement): void;
  /** What the trigger shows of a value, when it isn't the value itself. */
  shown?(value: string): string;
  /** The trigger's accessible name, where the input's caption doesn't do. */
  named?(value: string): string;
}
const ownPickers = new WeakMap<HTMLInputElement, OwnDatePicker>();

/** From now on the input's trigger leads to this picker. */
export function useOwnDatePicker(input: HTMLInputElement, picker: OwnDatePicker): void {
  ownPickers.set(input, picker);
  triggers.get(input)?.setAttribute('aria-expanded', 'false');
  renderTrigger(input);
}

let unnamedInputs = 0;

export const triggerOf = (input: HTMLInputElement): HTMLButtonElement | undefined => triggers.get(input);

/** How the input writes its value; null when it isn't one for the picker. */
export function dateFormat({ type, step }: HTMLInputElement): DateFormat | null {
  const seconds = Number(step || 60) < 60;
  switch (type) {
    case 'date':
    case 'month':
    case 'time':
    case 'datetime-local':
      return { type, seconds };
    default:
      return null;
  }
}

/** What an empty input of this type asks for. */
export const datePrompt = (type: string): string => (type === 'time' ? '选择时间' : '选择日期');

/** Gives the input its trigger; `open` is called whenever the user wants to change the value. */
export function enhanceDateInput(input: HTMLInputElement, open: (input: HTMLInputElement) => void): void {
  const isTaken = triggers.has(input) || 'datePickerSkip' in input.dataset || input.closest('#varnoDatePicker');
  if (isTaken || !dateFormat(input)) return;
  input.id ||= `varnoDateInput${++unnamedInputs}`;
  const trigger = document.createElement('button');
  trigger.type = 'button';
  trigger.className = 'varno-date-trigger';
  trigger.dataset.datePickerFor = input.id;
  trigger.dataset.label = labelText(input);
  trigger.setAttribute('aria-haspopup', 'dialog');
  trigger.setAttribute('aria-controls', 'varnoDatePicker');
  markRangeCaption(input);
  input.classList.add('varno-date-native');
  input.tabIndex = -1;
  input.after(trigger);
  triggers.set(input, trigger);
  followValue(input);
  renderTrigger(input);

  const answer = (event: Event): void => {
    event.preventDefault();
    const own = ownPickers.get(input);
    if (own) own.open(input);
    else open(input);
  };
  trigger.addEventListener('click', answer);
  input.addEventListener('click', answer);
  input.addEventListener('focus', ({ relatedTarget }) => {
    const dialog = input.closest('dialog');
    // A dialog that opens puts the focus on its first field, which is no wish to change it.
    if (dialog && !(relatedTarget instanceof Node && dialog.contains(relatedTarget))) trigger.focus();
    // As a click, so that a screen which catches the clicks for a picker of its own catches this one too.
    else input.click();
  });
  for (const change of ['input', 'change']) input.addEventListener(change, () => renderTrigger(input));
}

function labelText(input: HTMLInputElement): string {
  const own = input.getAttribute('aria-label');
  if (own) return own;
  const label = input.labels?.[0];
  if (!label) return datePrompt(input.type);
  return textWithout(label, controls).replace(/\s+/g, ' ').trim() || datePrompt('date');
}

function markRangeCaption(input: HTMLInputElement): void {
  for (const node of input.closest('label')?.childNodes ?? []) {
    const text = node.textContent?.trim() ?? '';
    if (!captions.test(text)) continue;
    if (node instanceof HTMLSpanElement) node.classList.add('varno-range-caption');
    else if (node instanceof Text) {
      const caption = document.createElement('span');
      caption.className = 'varno-range-caption';
      caption.textContent = text;
      node.replaceWith(caption);
    } else continue;
    return;
  }
}

/** Values that a screen assigns fire no event: the trigger follows them through the property itself. */
function followValue(input: HTMLInputElement): void {
  Object.defineProperty(input, 'value', {
    configurable: true,
    enumerable: true,
    get: () => Reflect.get(HTMLInputElement.prototype, 'value', input),
    set: (value: unknown) => {
      Reflect.set(HTMLInputElement.prototype, 'value', value, input);
      renderTrigger(input);
    },
  });
}

export function renderTrigger(input: HTMLInputElement): void {
  const trigger = triggers.get(input);
  if (!trigger) return;
  const { type } = input;
  const own = ownPickers.get(input);
  const value = (input.value && own?.shown?.(input.value)) || input.value;
  const [date = '', time] = value.split('T');
  trigger.disabled = input.disabled || input.readOnly;
  trigger.setAttribute('aria-required', String(input.required));
  const name = own?.named?.(input.value) ?? `${trigger.dataset.label}：${value.replace('T', '  ') || '未选择'}`;
  trigger.setAttribute('aria-label', name);
  trigger.classList.toggle('empty', !value);
  const shown = part('span', 'varno-date-value', date || datePrompt(type));
  const icon = part('span', 'varno-date-trigger-icon', '⌄');
  icon.ariaHidden = 'true';
  const parts = time ? [shown, part('strong', 'varno-date-time', time), icon] : [shown, icon];
  // The pointer may be down on one of them: a press is lost with what it began on.
  if (trigger.textContent !== parts.map(({ textContent }) => textContent).join('')) trigger.replaceChildren(...parts);
}

function part(tag: 'span' | 'strong', className: string, text: string): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  return element;
}
