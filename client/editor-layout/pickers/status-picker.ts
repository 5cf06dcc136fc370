/*
 * A trigger, either a text field or a button, and a floating menu stand in for the select of the
 * form. Opening builds the rows from its options; choosing writes the value back, renews the label
 * and sends input and change events. In the other direction, form events and observers renew the
 * label when the select, the form or the dialog changes. The functions share one query and two
 * flags, for focus set from here and for text still being composed.
 */
import { editorDialog, editorField, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { shownViewport } from './dropdowns';
import { matchesTyped } from './match';
import { buildStatusPicker, buildStatusRow, type StatusPicker } from './status-elements';
import { placeStatusMenu } from './status-place';

/** Whether a product is sold, and how. The list in the form stays the one that is saved. */

const noMatch = '没有符合的商品状态';
const lineBreaks = new Set(['insertLineBreak', 'insertParagraph']);
/**
 * Changes to these attributes of the form make the label be read again, since a value set by
 * script sends no change event.
 */
const formMarks = ['data-product-loaded', 'data-mode', 'data-barcode'];

function stop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

const keepFocus = (element: HTMLElement): void => {
  for (const type of ['pointerdown', 'mousedown']) element.addEventListener(type, (event) => event.preventDefault());
};

function bindStatusPicker(picker: StatusPicker, dialog: HTMLDialogElement, form: HTMLFormElement): void {
  const { select, trigger, toggle, menu, list, cancel } = picker;
  // Null means that the trigger is a button; the branches on it below separate the two ways of
  // working.
  const typing = trigger instanceof HTMLInputElement ? trigger : null;
  // Focus handlers run within the call to focus, so this flag lets them tell the picker's own
  // focusing from the user's arrival.
  let isFocusing = false;
  let isComposing = false;
  let query = '';

  const matching = (): HTMLOptionElement[] =>
    [...select.options].filter((option) => !query || matchesTyped(option.text, option.value, query));
  const rows = (): HTMLButtonElement[] => [...list.querySelectorAll('button')];

  function close(): void {
    menu.hidden = true;
    trigger.ariaExpanded = 'false';
  }

  // The select decides: unfinished typing, its message and the query are thrown away. A disabled
  // select or a closed editor also shuts the menu.
  function syncPosProductStatusTrigger(): void {
    const label = select.selectedOptions[0]?.text ?? '请选择商品状态';
    if (typing) {
      typing.value = label;
      typing.setCustomValidity('');
      query = '';
    } else trigger.textContent = label;
    trigger.disabled = select.disabled;
    if (toggle) toggle.disabled = select.disabled;
    if (trigger.disabled || !isEditorOpen()) close();
  }

  function place(): void {
    if (menu.hidden) return;
    // The limit from the last placement is lifted first, so that it does not influence the height
    // measured now.
    menu.style.maxHeight = '';
    const box = (typing?.parentElement ?? trigger).getBoundingClientRect();
    const { left, top, width, height } = placeStatusMenu(box, menu.scrollHeight, shownViewport());
    Object.assign(menu.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, maxHeight: `${height}px` });
  }

  function open(typed = ''): void {
    if (trigger.disabled || !isEditorOpen()) return;
    // Syncing a text field here would overwrite the letters that are just being typed.
    if (!typing) syncPosProductStatusTrigger();
    query = typed;
    list.replaceChildren(...matching().map(rowFor));
    // A text field without a match shows no menu, as its validity message tells the reason; a
    // button's menu opens even when empty.
    menu.hidden = typing !== null && list.childElementCount === 0;
    trigger.ariaExpanded = String(!menu.hidden);
    place();
  }

  function rowFor(option: HTMLOptionElement): HTMLButtonElement {
    const row = buildStatusRow(option);
    keepFocus(row);
    row.addEventListener('click', () => choose(option.value));
    return row;
  }

  function focusTrigger(): void {
    isFocusing = true;
    trigger.focus({ preventScroll: true });
    isFocusing = false;
  }

  // The label is renewed before the events go out, so listeners find select and trigger in
  // agreement. The focus comes back last, without opening the menu again. The events are sent even
  // if the value was already chosen.
  function choose(value: string): void {
    if (select.disabled) return;
    select.value = value;
    syncPosProductStatusTrigger();
    close();
    for (const type of ['input', 'change']) select.dispatchEvent(new Event(type, { bubbles: true }));
    focusTrigger();
  }

  // Opens without a query, so all options are listed again, whatever was typed before.
  function openOnChosen(): void {
    open();
    const chosen = rows().find((row) => row.ariaSelected === 'true') ?? rows()[0];
    chosen?.focus({ preventScroll: true });
  }

  function answerTriggerKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    // In a text field, Home and the space bar belong to the text.
    const opens = typing ? ['ArrowDown', 'ArrowUp'] : ['ArrowDown', 'ArrowUp', 'Home', ' '];
    if (opens.includes(event.key)) {
      stop(event);
      openOnChosen();
    } else if (event.key === 'Escape' && (typing || !menu.hidden)) {
      stop(event);
      close();
      // In a text field Escape also puts the chosen label back in place of unfinished letters,
      // even if no menu was open.
      if (typing) syncPosProductStatusTrigger();
    }
  }

  function answerMenuKey(event: KeyboardEvent): void {
    const enabled = rows().filter((row) => !row.disabled);
    // The index is −1 while no enabled row has the focus; down then goes to the first and up to
    // the last. Among four rows, down from index 3 gives 4 % 4 = 0.
    const index = enabled.findIndex((row) => row.matches(':focus'));
    const { length } = enabled;
    const targets: Record<string, number> = {
      ArrowDown: (index + 1) % length,
      ArrowUp: (Math.max(index, 0) + length - 1) % length,
      Home: 0,
      End: length - 1,
    };
    const target = targets[event.key];
    if (event.key === 'Escape') {
      stop(event);
      close();
      focusTrigger();
    } else if (target !== undefined) {
      stop(event);
      enabled[target]?.focus({ preventScroll: true });
    }
  }

  /** The editor's own Enter would go on without a choice; phone keyboards often send only the line break. */
  function answerEnter(event: Event): void {
    // The listener sits on the dialog in the capture phase, ahead of handlers further in, so keys
    // from other fields must pass untouched.
    if (event.target !== typing) return;
    const isEnter = event instanceof KeyboardEvent && event.key === 'Enter';
    const isLineBreak = event instanceof InputEvent && lineBreaks.has(event.inputType);
    if (!isEnter && !isLineBreak) return;
    stop(event);
    // An Enter that ends a composition, or one repeated by a held key, is swallowed without
    // choosing.
    const belongsToText = isComposing || (event instanceof KeyboardEvent && (event.isComposing || event.repeat));
    if (belongsToText || (event instanceof InputEvent && event.isComposing)) return;
    // Typed text means its first enabled match; without any, Enter confirms the present choice.
    const meant = query ? matching().find((option) => !option.disabled) : select.selectedOptions[0];
    if (!meant) {
      typing?.reportValidity();
      return;
    }
    choose(meant.value);
    services.movePosEditorFocusToNext(trigger);
  }

  function followTyping(field: HTMLInputElement): void {
    const typed = field.value.trim();
    if (typed) open(typed);
    else close();
    // The query is set here as well because clearing the field only closes the menu, and Enter
    // would otherwise still use the old text.
    query = typed;
    field.setCustomValidity(typed && list.childElementCount === 0 ? noMatch : '');
  }

  function bindTyping(field: HTMLInputElement): void {
    field.addEventListener('focus', () => {
      if (isFocusing) return;
      close();
      query = '';
      // The label is selected whole, so that the first letter typed replaces it.
      field.select();
    });
    field.addEventListener('blur', ({ relatedTarget }) => {
      // Arrow keys move the focus into the rows; closing then would take away the row just
      // reached.
      if (relatedTarget instanceof Node && menu.contains(relatedTarget)) return;
      close();
      syncPosProductStatusTrigger();
    });
    field.addEventListener('compositionstart', () => {
      isComposing = true;
    });
    field.addEventListener('compositionend', () => {
      isComposing = false;
      followTyping(field);
    });
    field.addEventListener('input', (event) => {
      // Half-composed text is not searched; the end of the composition filters once with the
      // result.
      if (!isComposing && !(event instanceof InputEvent && event.isComposing)) followTyping(field);
    });
    for (const type of ['keydown', 'beforeinput']) dialog.addEventListener(type, answerEnter, true);
  }

  function bindButton(button: HTMLElement): void {
    button.addEventListener('focus', () => {
      if (!isFocusing) open();
    });
    button.addEventListener('click', () => open());
  }

  function closeElsewhere({ target }: Event): void {
    if (menu.hidden || !(target instanceof Node)) return;
    // The toggle is spared because closing at its press would make the following click open the
    // menu again.
    if (!trigger.contains(target) && !toggle?.contains(target) && !menu.contains(target)) close();
  }

  if (typing) bindTyping(typing);
  else bindButton(trigger);
  trigger.addEventListener('keydown', (event) => event instanceof KeyboardEvent && answerTriggerKey(event));
  menu.addEventListener('keydown', answerMenuKey);
  if (toggle) keepFocus(toggle);
  toggle?.addEventListener('click', (event) => {
    stop(event);
    // Read before focusing, because arriving in the text field closes the menu and arriving at the
    // button opens it.
    const wasHidden = menu.hidden;
    trigger.focus({ preventScroll: true });
    if (wasHidden) open();
    else close();
  });
  keepFocus(cancel);
  cancel.addEventListener('click', close);
  for (const type of ['pointerdown', 'focusin']) document.addEventListener(type, closeElsewhere, true);
  dialog.addEventListener('close', close);
  dialog.addEventListener('scroll', place, { capture: true, passive: true });
  window.addEventListener('resize', place);
  for (const type of ['resize', 'scroll']) visualViewport?.addEventListener(type, place);

  select.addEventListener('change', syncPosProductStatusTrigger);
  form.addEventListener('reset', () => queueMicrotask(syncPosProductStatusTrigger));
  form.addEventListener('posproductloaded', syncPosProductStatusTrigger);
  const sync = new MutationObserver(syncPosProductStatusTrigger);
  // Options and the disabled state can be changed without a change event. Syncing writes nothing
  // to the select, so it does not set off this observer again.
  sync.observe(select, { attributes: true, childList: true, subtree: true });
  sync.observe(form, { attributeFilter: formMarks });
  sync.observe(dialog, { attributeFilter: ['open'] });
  syncPosProductStatusTrigger();
}

export function installPosProductStatusPicker(): void {
  const [dialog, form] = [editorDialog(), editorForm()];
  const select = editorField<HTMLSelectElement>('product_form');
  // Without the dialog, the form or the select, nothing is built and the form stays as it is.
  if (dialog && form && select) bindStatusPicker(buildStatusPicker(dialog, select), dialog, form);
}
