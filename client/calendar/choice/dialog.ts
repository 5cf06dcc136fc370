/*
 * Replaces each select named in choiceTexts with a button that opens one shared dialog, while the
 * hidden select goes on holding the value. installCalendarChoices builds the dialog and the
 * triggers once; after that a press sets the active list, fills the dialog from its options, and a
 * choice is written back to that list. Code that sets a select itself must call
 * syncCalendarChoice, because a value set by script fires no change event and the trigger would
 * keep its old text.
 */
import { $, html, setHtml } from '../../core/dom';
import { OptionDialog, showOnKey } from '../../ui/dialogs/option-dialog';
import { choiceTexts } from './choices';

/** The forms' lists open as a dialog that explains its options. The list itself stays in the form and keeps the value. */

const dialog = new OptionDialog('calendarChoiceDialog', 'data-calendar-choice');
/**
 * Filled once at installation; a list without an entry here has no trigger, and syncing it does
 * nothing.
 */
const triggers = new Map<HTMLSelectElement, HTMLButtonElement>();
/**
 * The list the dialog is open for, null while it is closed.
 */
let active: HTMLSelectElement | null = null;

export function installCalendarChoices(): void {
  const lists = Object.keys(choiceTexts).flatMap((id) => $<HTMLSelectElement>(`#${id}`) ?? []);
  // A second call would otherwise add a second dialog with the same ids and a second trigger for
  // each list.
  if (triggers.size > 0 || lists.length === 0) return;
  buildDialog();
  for (const list of lists) addTrigger(list);
}

function buildDialog(): void {
  const element = document.createElement('dialog');
  element.id = 'calendarChoiceDialog';
  element.className = 'dialog-frame option-dialog';
  element.setAttribute('aria-labelledby', 'calendarChoiceTitle');
  setHtml(
    element,
    html`<header class="dialog-head"><div><small>日历设置</small><h2 id="calendarChoiceTitle">选择方式</h2></div><span class="spring"></span><button class="key bare close-sign" type="button" id="calendarChoiceClose" aria-label="关闭选择">×</button></header>
      <p class="note" id="calendarChoiceHint"></p>
      <div class="option-dialog-list" id="calendarChoiceOptions" role="listbox" aria-labelledby="calendarChoiceTitle"></div>
      <footer><span class="spring"></span><button class="key" type="button" id="calendarChoiceCancel">取消</button></footer>`,
  );
  document.body.append(element);
  dialog.start(choose);
  element.querySelector('#calendarChoiceCancel')?.addEventListener('click', () => element.close());
  element.addEventListener('close', () => {
    // The close event arrives a little after the closing. If the dialog has been opened again by
    // then, the new active list must not be cleared.
    if (!element.open) closeCalendarChoice();
  });
  // One stop for the tab key; inside, the arrow keys lead on.
  element.querySelector('#calendarChoiceOptions')?.addEventListener('focusin', ({ target, currentTarget }) => {
    if (!(currentTarget instanceof Element)) return;
    for (const option of currentTarget.querySelectorAll('button')) option.tabIndex = option === target ? 0 : -1;
  });
}

function addTrigger(list: HTMLSelectElement): void {
  const trigger = document.createElement('button');
  trigger.type = 'button';
  trigger.className = 'box calendar-choice-trigger';
  trigger.dataset.calendarChoiceFor = list.id;
  trigger.setAttribute('aria-haspopup', 'listbox');
  trigger.setAttribute('aria-controls', 'calendarChoiceDialog');
  trigger.setAttribute('aria-expanded', 'false');
  trigger.addEventListener('click', () => openCalendarChoice(list));
  trigger.addEventListener('keydown', (event) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    // Keeps the arrow key from scrolling the page as well.
    event.preventDefault();
    openCalendarChoice(list);
  });
  list.hidden = true;
  list.before(trigger);
  triggers.set(list, trigger);
  list.addEventListener('change', () => syncCalendarChoice(list));
  syncCalendarChoice(list);
}

/** After the form has set the list itself. */
export function syncCalendarChoice(list: HTMLSelectElement | null): void {
  const trigger = list && triggers.get(list);
  if (!trigger) return;
  const text = list.selectedOptions[0]?.text ?? '请选择';
  showOnKey(trigger, text);
  trigger.ariaLabel = `${choiceTexts[list.id]?.title}：${text}`;
  trigger.disabled = list.disabled;
}

function openCalendarChoice(list: HTMLSelectElement): void {
  const text = choiceTexts[list.id];
  // While the dialog is open, active must not change, or the choice would be written to another
  // list.
  if (list.disabled || !text || dialog.isOpen) return;
  active = list;
  const [title, hint] = [$('#calendarChoiceTitle'), $('#calendarChoiceHint')];
  if (title) title.textContent = text.title;
  if (hint) hint.textContent = text.hint;
  triggers.get(list)?.setAttribute('aria-expanded', 'true');
  dialog.open({
    options: [...list.options].map(({ value, text: name, selected }) => ({
      code: value,
      name,
      note: text.options[value]?.note ?? '',
      isChosen: selected,
    })),
    picture: (value) =>
      html`<span class="option-dialog-glyph" aria-hidden="true">${text.options[value ?? '']?.icon ?? '选'}</span>`,
  });
}

function choose(value: string): void {
  // Kept in a local, since closeCalendarChoice clears active before the events are sent.
  const list = active;
  if (!list) return;
  list.value = value;
  syncCalendarChoice(list);
  closeCalendarChoice();
  // Setting the value fired nothing, so the events a user's choice would cause are sent by hand,
  // bubbling to listeners on the form. They come last, when the list, its trigger and the dialog
  // are already up to date.
  for (const type of ['input', 'change']) list.dispatchEvent(new Event(type, { bubbles: true }));
}

function closeCalendarChoice(): void {
  const trigger = active && triggers.get(active);
  // Cleared before closing, so that the close event which follows finds no trigger and doesn't
  // take the focus a second time.
  active = null;
  dialog.close();
  trigger?.setAttribute('aria-expanded', 'false');
  trigger?.focus({ preventScroll: true });
}
