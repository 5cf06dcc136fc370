import { services } from '../../core/services';
import { stopEvent } from '../../core/taken-event';
import { isLineBreak } from '../../ui/text-fields/enter-key';
import { type CategoryField, choicesFor, restoreFocus, syncFromSelect } from './category-field';
import {
  chooseCategory,
  closeCategoryPanel,
  dropOpening,
  isInPanel,
  isPanelOpenFor,
  openCategoryPanel,
  ownsPanel,
  renderCategoryPanel,
} from './category-panel';

/** What keyboard and finger do in a category field. */

const unconfirmed = '请按回车或从列表里选择分类';
const noMatch = (text: string): string => `没有“${text}”这个分类`;

function followTyping(field: CategoryField): void {
  const text = field.input.value.trim();
  field.typed = text;
  const isFound = text !== '' && choicesFor(field, text).length > 0;
  if (isFound) {
    field.input.setCustomValidity(unconfirmed);
    openCategoryPanel(field, text);
    return;
  }
  field.input.setCustomValidity(text && noMatch(text));
  dropOpening();
  renderCategoryPanel(field, text, false);
}

/** What Enter confirms. A new product whose category is still empty gets the first one. */
function meant(field: CategoryField): HTMLOptionElement | undefined {
  const { select, typed, isPrimary } = field;
  const isNew = select.form?.dataset.mode === 'create';
  if (isNew && isPrimary && !field.input.value.trim() && !select.value) {
    return choicesFor(field, '').find(({ value }) => value);
  }
  if (typed) return choicesFor(field, typed)[0];
  const chosen = select.selectedOptions[0];
  return chosen && !chosen.disabled && (chosen.value || !isPrimary) ? chosen : undefined;
}

function confirm(field: CategoryField): void {
  const option = meant(field);
  if (option) {
    chooseCategory(field, option);
    return;
  }
  const { input, typed } = field;
  input.setCustomValidity(typed ? noMatch(typed) : '请输入分类快捷键，或点箭头选择');
  // The browser's own bubble would stay while the next letters are typed, and cover the list.
  if (input.form) services.reportPosEditorValidity(input.form, input, '');
}

function answerKey(event: KeyboardEvent, field: CategoryField): void {
  const { key, code, keyCode, altKey, isComposing, repeat } = event;
  if (key === 'Escape') {
    stopEvent(event);
    closeCategoryPanel();
    syncFromSelect(field);
  } else if (key === 'ArrowDown' && !altKey && !isComposing) {
    stopEvent(event);
    openCategoryPanel(field, field.typed ?? '', true);
  } else if (key === 'Enter' || code === 'Enter' || keyCode === 13) {
    stopEvent(event);
    if (isComposing || keyCode === 229 || repeat) return;
    field.isComposing = false;
    confirm(field);
  }
}

/** Many phone keyboards send no Enter, only the line break that it would make. */
function answerLineBreak(event: InputEvent, field: CategoryField): void {
  if (!isLineBreak(event)) return;
  stopEvent(event);
  if (!event.isComposing && !field.isComposing) confirm(field);
}

function arrive(field: CategoryField): void {
  if (field.isFocusing) return;
  if (ownsPanel(field)) closeCategoryPanel();
  field.typed = null;
  // On a slow phone the first letter comes before the next frame, and has to replace what stands there.
  field.input.select();
  // A finger places the caret after this.
  requestAnimationFrame(() => {
    if (document.activeElement === field.input && field.typed === null) field.input.select();
  });
}

function leave({ relatedTarget }: FocusEvent, field: CategoryField): void {
  if (isInPanel(relatedTarget)) return;
  if (ownsPanel(field)) closeCategoryPanel();
  else syncFromSelect(field);
}

/** A press with the finger asks for what was shown then; a press with the keyboard for what is shown now. */
function bindToggle(field: CategoryField): void {
  let wasOpen = false;
  field.toggle.addEventListener('pointerdown', (event) => {
    wasOpen = isPanelOpenFor(field);
    event.preventDefault();
  });
  field.toggle.addEventListener('mousedown', (event) => event.preventDefault());
  field.toggle.addEventListener('click', (event) => {
    stopEvent(event);
    if (event.detail > 0 ? wasOpen : isPanelOpenFor(field)) {
      closeCategoryPanel(true);
      return;
    }
    restoreFocus(field);
    openCategoryPanel(field);
    field.input.select();
  });
}

export function bindCategoryField(field: CategoryField): void {
  const { input, cell, select } = field;
  input.addEventListener('compositionstart', () => {
    field.isComposing = true;
  });
  input.addEventListener('compositionend', () => {
    field.isComposing = false;
    followTyping(field);
  });
  input.addEventListener('input', () => followTyping(field));
  input.addEventListener('keydown', (event) => answerKey(event, field));
  input.addEventListener('beforeinput', (event) => answerLineBreak(event, field));
  input.addEventListener('focus', () => arrive(field));
  input.addEventListener('blur', (event) => leave(event, field));
  bindToggle(field);
  cell.addEventListener('click', (event) => {
    if (event.target === input) return;
    event.preventDefault();
    if (!input.disabled) input.focus({ preventScroll: true });
  });
  select.addEventListener('change', () => syncFromSelect(field));
  const changes = { childList: true, attributeFilter: ['disabled', 'required'] };
  const followList = (): void => {
    // The categories of a new product may come while one of them is being typed.
    if (field.typed && document.activeElement === input) followTyping(field);
    else syncFromSelect(field);
  };
  new MutationObserver(followList).observe(select, changes);
  syncFromSelect(field);
}
