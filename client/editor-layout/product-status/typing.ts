/*
 * Turns text typed into the trigger into the menu's query and lets Enter take the first match that
 * isn't disabled. Input events and the end of a composition lead to followTyping, and Enter to
 * confirm, which chooses and moves on. Leaving the field for anything but the menu puts the label
 * of the chosen state back, so half a word doesn't stay.
 */
import { services } from '../../core/services';
import { stopEvent } from '../../core/taken-event';
import { isComposing as isComposingEvent, isEnter } from '../../ui/text-fields/enter-key';
import type { StatusMenu } from './menu';

/** On the phone a state is typed too, and Enter goes on to the next field. */

const noMatch = '没有符合的商品状态';
function confirm(field: HTMLInputElement, menu: StatusMenu): void {
  const { select } = menu.elements;
  // Without a query, Enter confirms what is already selected.
  const meant = menu.query ? menu.meant.find(({ disabled }) => !disabled) : select.selectedOptions[0];
  if (!meant) {
    // Shows the message that followTyping has set, and the cursor stays.
    field.reportValidity();
    return;
  }
  menu.choose(meant.value);
  services.movePosEditorFocusToNext(field);
}

function followTyping(field: HTMLInputElement, menu: StatusMenu): void {
  const typed = field.value.trim();
  if (typed) menu.open(typed);
  else menu.close();
  // Closing leaves the query as it was, so an emptied field must clear it here, or confirm would
  // search for the old text.
  menu.query = typed;
  field.setCustomValidity(typed && menu.rows.length === 0 ? noMatch : '');
}

export function bindStatusTyping(field: HTMLInputElement, menu: StatusMenu, dialog: HTMLElement): void {
  let isComposing = false;
  field.addEventListener('focus', () => {
    if (menu.isFocusing) return;
    menu.close();
    menu.query = '';
    // The label is selected whole, so the first character typed replaces it.
    field.select();
  });
  field.addEventListener('blur', ({ relatedTarget }) => {
    // The focus goes into the list when an arrow key opens it; closing here would take the list
    // away again.
    if (relatedTarget instanceof Node && menu.elements.menu.contains(relatedTarget)) return;
    menu.close();
    menu.sync();
  });
  field.addEventListener('compositionstart', () => {
    isComposing = true;
  });
  field.addEventListener('compositionend', () => {
    isComposing = false;
    followTyping(field, menu);
  });
  field.addEventListener('input', (event) => {
    if (!isComposing && !isComposingEvent(event)) followTyping(field, menu);
  });
  // Before the editor's own Enter, which would go on without a choice.
  const answerEnter = (event: Event): void => {
    if (event.target !== field || !isEnter(event)) return;
    stopEvent(event);
    // A key held down must not confirm and move on again and again. Such an Enter is still
    // stopped, only without effect.
    const isRepeated = event instanceof KeyboardEvent && event.repeat;
    if (!isComposing && !isComposingEvent(event) && !isRepeated) confirm(field, menu);
  };
  // Some on-screen keyboards tell of Enter only through beforeinput.
  for (const type of ['keydown', 'beforeinput']) dialog.addEventListener(type, answerEnter, true);
}
