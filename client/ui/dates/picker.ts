/*
 * Keeps one shared dialog and at most one running selection for the page's date inputs. A press on
 * a trigger reaches `open`, which builds the dialog on first use and puts the input and its
 * selection into `current`. The dialog's listeners are wired once and act on whatever `current`
 * holds at that moment. Confirming and clearing both go through `write`, which sets the input,
 * fires its events and closes the dialog; the close listener then ends the selection. Starting
 * waits for the parsed page, enhances its inputs and follows later changes.
 */
import { whenParsed } from '../../core/dom';
import { isOutside } from '../dialogs/open-dialogs';
import { followPage, type PageChanges } from '../page-observer';
import { buildDateDialog, type DateDialog } from './dialog';
import { DateSelection } from './selection';
import { dateFormat, dateInputs, enhanceDateInput, renderTrigger, triggerOf } from './trigger';

/** One picker for every date and time input of the page, in place of the browser's own. */

const watchedAttributes = ['disabled', 'readonly', 'required', 'value', 'type', 'min', 'max'];

let dialog: DateDialog | null = null;
let current: { readonly input: HTMLInputElement; readonly selection: DateSelection } | null = null;

function open(input: HTMLInputElement): void {
  const format = dateFormat(input);
  // `:disabled` also matches an input inside a disabled fieldset, where the input's own `disabled`
  // property stays false.
  if (!format || input.matches(':disabled') || input.readOnly || dialog?.dialog.open) return;
  dialog ??= wiredDialog();
  current?.selection.end();
  const trigger = triggerOf(input);
  // The browser gives the focus back to where it was; on the input itself it would open the picker again.
  trigger?.focus({ preventScroll: true });
  // Toasts go into the last open dialog of the page: let that be the topmost one.
  document.body.append(dialog.dialog);
  current = { input, selection: new DateSelection(dialog, input, format) };
  current.selection.show(trigger?.dataset.label ?? '');
}

function write(value: string): void {
  if (!dialog || !current) return;
  const { input } = current;
  input.value = value;
  // Assigning a value by script fires nothing, so the events that typing would cause are sent by
  // hand. They bubble, so that listeners on the form hear them too.
  for (const type of ['input', 'change']) input.dispatchEvent(new Event(type, { bubbles: true }));
  dialog.dialog.close();
}

function confirm(): void {
  const value = current?.selection.confirmedValue() ?? null;
  if (value !== null) write(value);
}

function wiredDialog(): DateDialog {
  const parts = buildDateDialog();
  const element = parts.dialog;
  parts.previous.addEventListener('click', () => current?.selection.turn(-1));
  parts.next.addEventListener('click', () => current?.selection.turn(1));
  parts.clear.addEventListener('click', () => write(''));
  parts.confirm.addEventListener('click', confirm);
  parts.days.addEventListener('keydown', (event) => current?.selection.pressKeyInDays(event));
  parts.days.addEventListener('click', ({ target }) => {
    const value = target instanceof HTMLElement && target.closest('button')?.dataset.dateValue;
    if (value) current?.selection.chooseValue(value);
  });
  element.addEventListener('click', (event) => {
    const onCloseKey = event.target instanceof Element && event.target.closest('[data-date-close]');
    if (onCloseKey || isOutside(element, event)) element.close();
  });
  element.addEventListener('close', () => {
    // The close event arrives later than the call of `close()`. If the picker was opened again in
    // between, `current` is already the new selection, and this late event must not end it.
    if (element.open || !current) return;
    const { input, selection } = current;
    selection.end();
    current = null;
    triggerOf(input)?.focus({ preventScroll: true });
  });
  return parts;
}

function refresh(root: ParentNode): void {
  if (root instanceof HTMLInputElement) enhanceDateInput(root, open);
  for (const input of root.querySelectorAll<HTMLInputElement>(dateInputs)) enhanceDateInput(input, open);
}

function followChanges(changes: PageChanges): void {
  for (const element of [...changes.added(dateInputs), ...changes.withAttribute(watchedAttributes)]) {
    if (!(element instanceof HTMLInputElement)) continue;
    // An input with a trigger only needs it redrawn; one that has just become a date input gets
    // its trigger now.
    if (triggerOf(element)) renderTrigger(element);
    else enhanceDateInput(element, open);
  }
}

export function startDatePicker(): void {
  window.VarnoDatePicker = Object.freeze({ open, refresh });
  whenParsed(() => {
    refresh(document);
    followPage(followChanges, watchedAttributes);
    document.addEventListener('reset', ({ target }) => {
      if (!(target instanceof HTMLFormElement)) return;
      // The fields have their first values back once the event is over.
      setTimeout(() => {
        for (const field of target.elements) if (field instanceof HTMLInputElement) renderTrigger(field);
      });
    });
  });
}
