/*
 * Turns typing, keys and presses in the phone's supplier cards into searches, choices and steps
 * from field to field. startPhonePicker listens on the form, and each answer finds its group from
 * the field the event came from. The list itself belongs to phone-menu.ts, while a choice goes to
 * chooseForGroup in the section. `typed` and `isComposing` are shared by all the answers: with
 * text typed, Enter searches or chooses; without, it moves on.
 */
import { $ } from '../../core/dom';
import { isLineBreak } from '../../ui/text-fields/enter-key';
import { isLinkGroup, type SupplierGroup, supplierKey } from '../supplier-groups/groups';
import { isReady, type SupplierGroupState, shown } from '../supplier-groups/shown';
import { groupContainer } from './container';
import { closePicker, firstMatch, isInMenu, isPickerOpen, openPicker, putTextBack } from './phone-menu';
import { hasFoundFor } from './phone-search';
import { stepTo } from './phone-steps';
import { chooseForGroup, groupAt } from './section';

/** On the phone a supplier is typed: by its name, its Latin initials or its code. */

const noMatch = '没有匹配的供应商，请换个名称或编号';
/** What the user has typed into the field that has the cursor; null after he came to it. */
let typed: string | null = null;
/**
 * During composition the text is unfinished and Enter belongs to the input method, so typing and
 * keys are not acted on until it ends.
 */
let isComposing = false;

/**
 * The desktop's select has the same class, so the element type is tested as well.
 */
const pickerInput = (target: EventTarget | null): HTMLInputElement | null =>
  target instanceof HTMLInputElement && target.matches('.supplier-group-select') ? target : null;

/**
 * Looked up at each use, since a group can move or be replaced. A group that is gone gives -1, and
 * ids ending in -1 match no field.
 */
const indexOf = (group: SupplierGroup): number => shown.state?.groups.indexOf(group) ?? -1;
const pickerOf = (group: SupplierGroup): HTMLInputElement | null => $(`#supplierGroupPicker${indexOf(group)}`);
const itemCodeOf = (group: SupplierGroup): HTMLInputElement | null => $(`#supplierGroupItemCode${indexOf(group)}`);
const itemNameOf = (group: SupplierGroup): HTMLInputElement | null => $(`#supplierGroupItemName${indexOf(group)}`);

function choose(group: SupplierGroup, key: string): void {
  // Taken before the choice, which may put another object in the group's place; afterwards the old
  // group might not be found.
  const index = indexOf(group);
  typed = null;
  closePicker();
  chooseForGroup(group, key);
  $(`#supplierGroupPicker${index}`)?.focus({ preventScroll: true });
}

function open(input: HTMLInputElement, query: string, whileTyping = false): void {
  const group = groupAt(input);
  if (group) openPicker({ input, group, query, choose: (key) => choose(group, key) }, whileTyping);
}

function followTyping(input: HTMLInputElement): void {
  // An emptied field gives '' and not null: the list opens for all suppliers, and Enter treats it
  // as nothing typed.
  typed = input.value.trim();
  input.setCustomValidity('');
  open(input, typed, true);
}

function arrive(input: HTMLInputElement): void {
  typed = null;
  const text = input.value;
  // Waits a frame, as the tap that brought the cursor may still place it and undo a selection. The
  // checks leave the text alone if the user has moved on or begun to type.
  requestAnimationFrame(() => {
    if (document.activeElement === input && typed === null && input.value === text) input.select();
  });
}

function leave(input: HTMLInputElement, to: EventTarget | null): void {
  const group = groupAt(input);
  // Going into the list must not close it, or the press on a supplier would be lost.
  if (isInMenu(to) || !group) return;
  typed = null;
  if (isPickerOpen(input)) closePicker();
  else putTextBack(input, group);
}

function enterPicker(state: SupplierGroupState, group: SupplierGroup, input: HTMLInputElement): void {
  const query = typed;
  if (!query) {
    closePicker();
    putTextBack(input, group);
    // Without a supplier the code field is disabled, so null is passed to lead past this card.
    stepTo(isLinkGroup(group) ? itemCodeOf(group) : null, input);
    return;
  }
  // There is no answer for this text yet: the search starts without the typing delay, and choosing
  // takes another Enter.
  if (!hasFoundFor(state, query) || state.choiceLoading) {
    open(input, query);
    return;
  }
  const match = firstMatch(state, group, query);
  if (!match) {
    // Stays until the next letter is typed or the group's text is put back.
    input.setCustomValidity(noMatch);
    input.reportValidity();
    return;
  }
  const index = indexOf(group);
  choose(group, supplierKey(match));
  // Read by place, since the group chosen for may now be another object; its fields are then
  // looked up through the new one.
  const chosen = state.groups[index];
  const present = chosen && pickerOf(chosen);
  if (chosen && present) stepTo(itemCodeOf(chosen), present);
}

function enter(event: KeyboardEvent | InputEvent): void {
  const { target } = event;
  const group = groupAt(target);
  // Enter in the item name is not handled here and goes on to the editor's own keys.
  if (!(target instanceof HTMLInputElement) || !group || target.dataset.groupText === 'item_name') return;
  // Stopped before the checks below, so a repeated or composing Enter doesn't reach the form
  // either.
  event.preventDefault();
  event.stopPropagation();
  const { state } = shown;
  // Browsers report keyCode 229 for a key that the input method is still working on.
  const isHeldDown = event instanceof KeyboardEvent && (event.repeat || event.keyCode === 229);
  if (isComposing || event.isComposing || isHeldDown) return;
  if (!isReady(state) || document.activeElement !== target) return;
  if (pickerInput(target)) enterPicker(state, group, target);
  else stepTo(itemNameOf(group), target);
}

function answerKey(event: KeyboardEvent): void {
  const { key, code, keyCode, altKey } = event;
  if (key === 'Enter' || code === 'Enter' || keyCode === 13) {
    enter(event);
    return;
  }
  const input = pickerInput(event.target);
  if (!input || isComposing || event.isComposing) return;
  const opens = key === 'ArrowDown' && !altKey;
  if (!opens && key !== 'Escape') return;
  event.preventDefault();
  event.stopPropagation();
  if (opens) {
    // Opens for what was typed so far, or for all suppliers when the field was only entered.
    open(input, typed ?? '');
    return;
  }
  const group = groupAt(input);
  closePicker();
  typed = null;
  // closePicker restores the text only of an open list; this also clears an unknown name after the
  // list was closed.
  if (group) putTextBack(input, group);
}

function press(event: MouseEvent): void {
  const { target } = event;
  const input = pickerInput(target);
  if (input) open(input, typed ?? '');
  const toggle = target instanceof Element ? target.closest('.supplier-group-toggle') : null;
  const field = toggle?.parentElement?.querySelector('input');
  if (!field) return;
  event.preventDefault();
  if (isPickerOpen(field)) {
    closePicker(true);
    return;
  }
  // Focus moves first: a field left on another card closes its own list before this one opens.
  field.focus({ preventScroll: true });
  open(field, '');
}

/** Before the editor's own keys, which would go on to the next field. */
export function startPhonePicker(form: HTMLFormElement): void {
  const hear = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    answer: (event: HTMLElementEventMap[Type]) => void,
  ): void => {
    const heard = (event: HTMLElementEventMap[Type]): void => {
      // The container is looked up at each event, because it can be removed and made anew while
      // the form keeps its listeners.
      if (event.target instanceof Node && groupContainer()?.contains(event.target)) answer(event);
    };
    form.addEventListener(type, heard, true);
  };
  hear('compositionstart', () => {
    isComposing = true;
  });
  hear('compositionend', ({ target }) => {
    isComposing = false;
    const input = pickerInput(target);
    // Input events were ignored during composition, so the finished text is followed from here.
    if (input) followTyping(input);
  });
  hear('input', ({ target }) => {
    const input = pickerInput(target);
    if (input && !isComposing) followTyping(input);
  });
  hear('keydown', answerKey);
  hear('beforeinput', (event) => {
    // Catches a line break that no usable keydown announced. An Enter handled on keydown was
    // cancelled there, so it doesn't come a second time.
    if (isLineBreak(event)) enter(event);
  });
  hear('focusin', ({ target }) => {
    const input = pickerInput(target);
    if (input) arrive(input);
  });
  hear('focusout', ({ target, relatedTarget }) => {
    const input = pickerInput(target);
    if (input) leave(input, relatedTarget);
  });
  hear('pointerdown', (event) => {
    // Keeps the cursor in the field. Otherwise focusout would close the list first, and the click
    // meant to close it would open it again.
    if (event.target instanceof Element && event.target.closest('.supplier-group-toggle')) event.preventDefault();
  });
  hear('click', press);
}
