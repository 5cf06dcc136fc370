import { isPhoneLayout } from '../../ui/phone-layout';
import { type Control, controlsOf } from './row';

const steps: Readonly<Record<string, -1 | 1>> = { Enter: 1, ArrowDown: 1, ArrowUp: -1 };

/** Enter and the arrows lead to the same field of the next day; on the phone Enter leads on within the day's card. */
export function followKey(event: KeyboardEvent): void {
  const { target: control, key, isComposing, shiftKey } = event;
  const isField = control instanceof HTMLInputElement || control instanceof HTMLSelectElement;
  const step = steps[key];
  // Arrows in a list of statuses choose among them.
  if (!isField || !step || isComposing || (control instanceof HTMLSelectElement && key !== 'Enter')) return;
  event.preventDefault();
  const next = isPhoneLayout() ? nextInDay(control, step) : sameOfOtherDay(control, shiftKey ? -step : step);
  if (next) next.focus();
  else if (isPhoneLayout()) control.blur();
}

function nextInDay(control: Control, step: number): HTMLElement | undefined {
  const controls = controlsOf(control.closest('tr') ?? control);
  return controls[controls.indexOf(control) + step];
}

function sameOfOtherDay(control: HTMLElement, step: number): HTMLElement | null | undefined {
  const row = control.closest('tr');
  const other = step > 0 ? row?.nextElementSibling : row?.previousElementSibling;
  return other?.querySelector<HTMLElement>(`[data-field="${control.dataset.field}"]`);
}
