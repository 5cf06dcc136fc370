/*
 * Puts a text input after each native select it finds for the picked fields, and searches that
 * select's options in one menu panel they all share. The select keeps the value: choosing a row
 * writes it there and sends its events, while a change listener and an observer carry the select's
 * state back to the input. `open` and `filter` belong to the one picker that is open, and closing
 * clears both. Typing only narrows the rows; a press on a row, Enter or a line break makes the
 * choice.
 */
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { unchanged } from './choices';
import { type BatchField, batchChoice, batchFieldLabels } from './dialog-fields';
import { hideMenu, menuMessage, menuRow, showMenu } from './menus';
import { matchesFilter } from './picker-match';

/** On the phone long lists are searched by typing. The list itself stays in the form, unseen, and holds the choice. */

const pickedFields = [
  'category_code',
  'subcategory_code',
  'product_form',
  'supplier_selection',
] as const satisfies readonly BatchField[];

interface Picker {
  readonly title: string;
  readonly select: HTMLSelectElement;
  readonly trigger: HTMLInputElement;
}

const panel = document.createElement('div');
const heading = document.createElement('b');
const list = document.createElement('div');

/**
 * The menus module keeps its own record of the open menu, so closeBatchPicker has to clear both.
 */
let open: Picker | null = null;
let filter = '';

/**
 * Empty for the empty option, so that the trigger shows its placeholder instead of that option's
 * text.
 */
const choiceText = ({ select }: Picker): string => (select.value ? (select.selectedOptions[0]?.text.trim() ?? '') : '');

/**
 * Without a filter the options are all offered, the empty one too. A matcher set on the window
 * goes before matchesFilter.
 */
const offered = ({ select }: Picker): HTMLOptionElement[] =>
  [...select.options].filter(
    ({ text, value }) => !filter || (window.VarnoAndroidEditorMatch ?? matchesFilter)(text, value, filter),
  );

function renderBatchPickerOptions(picker: Picker): void {
  const rows = offered(picker).map((option) => {
    const isEmpty = option.value === '';
    const isChosen = option.value === picker.select.value;
    const row = menuRow(option.text === unchanged ? '不修改' : option.text, isChosen, () =>
      chooseBatchPickerOption(option),
    );
    // The mark lets the arrow key in the trigger pass over the row that stands for no choice.
    row.toggleAttribute('data-empty', isEmpty);
    row.disabled = option.disabled;
    return row;
  });
  const nothing = menuMessage('没有匹配的选项');
  nothing.classList.add('batch-picker-no-results');
  list.replaceChildren(...(rows.length > 0 ? rows : [nothing]));
}

/**
 * Also puts the text of the select's choice back into the trigger, so a half-typed search doesn't
 * stay there looking like a choice.
 */
function closeBatchPicker(): void {
  const closed = open;
  open = null;
  filter = '';
  hideMenu(panel);
  if (!closed) return;
  closed.trigger.ariaExpanded = 'false';
  closed.trigger.value = choiceText(closed);
}

/**
 * Draws the options that the select has now. Those that arrive later are drawn by
 * syncBatchPickerTrigger, which the observer calls.
 */
function openBatchPicker(picker: Picker): void {
  const { title, select, trigger } = picker;
  if (select.disabled) return;
  if (open) closeBatchPicker();
  // The suppliers are read when the cursor comes to their list.
  select.dispatchEvent(new Event('focusin', { bubbles: true }));
  open = picker;
  trigger.value = choiceText(picker);
  heading.textContent = title;
  trigger.ariaExpanded = 'true';
  renderBatchPickerOptions(picker);
  showMenu({ panel, anchor: trigger, close: closeBatchPicker });
}

/** As if the user had chosen in the list itself. */
function chooseBatchPickerOption(option: HTMLOptionElement): void {
  if (!open || option.disabled) return;
  const { select } = open;
  // A value set in code fires no events, so they are sent by hand below. Closing comes between:
  // the trigger takes the new text and the filter is gone before listeners run.
  select.value = option.value;
  closeBatchPicker();
  for (const type of ['input', 'change']) select.dispatchEvent(new Event(type, { bubbles: true }));
}

function syncBatchPickerTrigger(picker: Picker): void {
  const { select, trigger } = picker;
  const isOpen = open === picker;
  // A search in progress keeps its text, or options arriving late would wipe out the letters typed
  // so far.
  if (!isOpen || !filter) trigger.value = choiceText(picker);
  trigger.classList.toggle('batch-picker-empty', select.value === '');
  trigger.disabled = select.disabled;
  if (isOpen) renderBatchPickerOptions(picker);
}

/** What is typed looks for a choice; it changes nothing yet. */
function followTyping(event: Event, picker: Picker): void {
  event.stopPropagation();
  // Read before opening, because openBatchPicker writes the current choice over the text; it is
  // put back afterwards.
  const typed = picker.trigger.value;
  if (open !== picker) {
    openBatchPicker(picker);
    picker.trigger.value = typed;
  }
  filter = typed.trim();
  renderBatchPickerOptions(picker);
}

function chooseFirst(picker: Picker): void {
  if (open !== picker) openBatchPicker(picker);
  // The empty option and disabled ones are passed over. If nothing fits, the menu stays open with
  // its message.
  const first = offered(picker).find(({ value, disabled }) => value !== '' && !disabled);
  if (first) chooseBatchPickerOption(first);
}

/**
 * Handles keys only while the cursor is in the trigger; once a row has it, the menus module moves
 * it between rows.
 */
function answerKey(event: KeyboardEvent, picker: Picker): void {
  const { key, code, keyCode, isComposing, repeat } = event;
  if (key === 'ArrowDown') {
    event.preventDefault();
    if (open !== picker) openBatchPicker(picker);
    list.querySelector<HTMLElement>('[role="option"]:enabled:not([data-empty])')?.focus();
  } else if (key === 'Enter' || code === 'Enter' || keyCode === 13) {
    // Enter is stopped even when it chooses nothing, as when it ends a composition. Repeats are
    // left out because the first press closes the picker, and a held key would open it again and
    // choose the first of the unfiltered options.
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!isComposing && keyCode !== 229 && !repeat) chooseFirst(picker);
  }
}

/** Many phone keyboards send no Enter, only the line break that it would make. */
function answerLineBreak(event: InputEvent, picker: Picker): void {
  if (!['insertLineBreak', 'insertParagraph'].includes(event.inputType)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!event.isComposing) chooseFirst(picker);
}

function buildTrigger(key: BatchField, title: string): HTMLInputElement {
  const trigger = document.createElement('input');
  Object.assign(trigger, { type: 'text', id: `batchPicker_${key}`, autocomplete: 'off', spellcheck: false });
  trigger.className = 'box batch-picker-trigger';
  trigger.placeholder = '—';
  trigger.enterKeyHint = 'done';
  trigger.dataset.batchPickerTrigger = key;
  trigger.role = 'combobox';
  trigger.ariaLabel = `选择${title}`;
  trigger.ariaAutoComplete = 'list';
  trigger.ariaExpanded = 'false';
  trigger.setAttribute('aria-controls', panel.id);
  return trigger;
}

function bindTrigger(picker: Picker): void {
  const { select, trigger } = picker;
  trigger.addEventListener('focus', () => {
    openBatchPicker(picker);
    // Typing then replaces the choice that stands there, also on a phone whose next frame comes after the first letter.
    trigger.select();
    // A finger places the caret after this.
    requestAnimationFrame(() => {
      if (document.activeElement === trigger && !filter) trigger.select();
    });
  });
  // After a choice or Escape the cursor is still in the field, so no focus event would open the
  // menu again. On a first click focus has already opened it.
  trigger.addEventListener('click', () => {
    if (open !== picker) openBatchPicker(picker);
  });
  trigger.addEventListener('input', (event) => followTyping(event, picker));
  trigger.addEventListener('keydown', (event) => answerKey(event, picker), true);
  trigger.addEventListener('beforeinput', (event) => answerLineBreak(event, picker), true);
  const sync = (): void => syncBatchPickerTrigger(picker);
  select.addEventListener('change', sync);
  // A choice that is taken back in code shows in the list's class.
  const changes = {
    childList: true,
    subtree: true,
    characterData: true,
    attributeFilter: ['disabled', 'class'],
  };
  // Catches options that are replaced and a select that is disabled or enabled, none of which
  // sends a change event.
  new MutationObserver(sync).observe(select, changes);
  sync();
}

/**
 * The select stays in the document as the holder of the value, but out of the tab order and hidden
 * from screen readers. Its label is pointed at the trigger, so a press on it goes there.
 */
function buildPicker(key: BatchField): void {
  const select = batchChoice(key);
  if (!select) return;
  const title = batchFieldLabels[key];
  const trigger = buildTrigger(key, title);
  select.classList.add('batch-picker-native-select');
  select.tabIndex = -1;
  select.ariaHidden = 'true';
  select.after(trigger);
  const label = select.closest('label');
  if (label) label.htmlFor = trigger.id;
  bindTrigger({ title, select, trigger });
}

export function startBatchPickers(): void {
  // Set before the pickers are built, since each trigger copies this id into aria-controls.
  panel.id = 'batchSelectPickerMenu';
  panel.className = 'menu batch-menu';
  panel.hidden = true;
  heading.className = 'batch-picker-heading';
  list.role = 'listbox';
  panel.append(heading, list);
  // The field keeps the cursor, and with it the phone its keyboard.
  panel.addEventListener('mousedown', (event) => event.preventDefault());
  batchProductEditDialog()?.append(panel);
  pickedFields.forEach(buildPicker);
}
