/*
 * Both category fields share one floating list here, and module variables record whose turn it is.
 * A request to open first waits until the field has been scrolled into place, then the rows are
 * built from the options of the field's select. Choosing a row writes the select, closes the list
 * and sends input and change events. After a new main category the cursor waits until the second
 * level is reported as filled; otherwise it moves on at once. The panel has to be built and
 * attached before it can be placed.
 */
import { editorDialog, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { alignPrimaryCategory, stopAligning } from './category-align';
import { type CategoryField, listedOptions, panelId, restoreFocus, syncFromSelect } from './category-field';

/** The one list under both category fields. */

const panel = document.createElement('div');
const list = document.createElement('div');

/**
 * A field can own the panel while it is hidden: during the wait for scrolling, and while the typed
 * text matches nothing.
 */
let owner: CategoryField | null = null;
/** Waits until the category has been scrolled into place. */
let opening: { field: CategoryField; query: string; focusesFirst: boolean } | null = null;
/** The cursor goes on once the second level is that of the chosen category. */
let step: { field: CategoryField; code: string } | null = null;

export const ownsPanel = (field: CategoryField): boolean => owner === field;
export const isPanelOpenFor = (field: CategoryField): boolean => ownsPanel(field) && !panel.hidden;
export const isInPanel = (target: unknown): boolean => target instanceof Node && panel.contains(target);

/**
 * Closing also drops a waiting opening and a waiting cursor step, so a caller that wants either
 * must set it afterwards. The owner is cleared before its text is synced and the focus returned,
 * so code run by those calls already finds the panel free.
 */
export function closeCategoryPanel(returnsFocus = false): void {
  opening = null;
  step = null;
  stopAligning();
  panel.hidden = true;
  const closed = owner;
  owner = null;
  if (!closed) return;
  closed.input.ariaExpanded = 'false';
  syncFromSelect(closed);
  if (returnsFocus) restoreFocus(closed);
}

function rowFor(field: CategoryField, option: HTMLOptionElement): HTMLElement {
  const row = document.createElement('button');
  Object.assign(row, { type: 'button', className: 'editor-menu-row', disabled: option.disabled });
  row.textContent = option.text;
  row.role = 'option';
  row.dataset.value = option.value;
  row.ariaSelected = String(option.selected);
  // A press would otherwise move the focus from the input to the row, and the blur would close the
  // list before the click arrives.
  for (const type of ['pointerdown', 'mousedown']) row.addEventListener(type, (event) => event.preventDefault());
  row.addEventListener('click', () => chooseCategory(field, option));
  return row;
}

function noMatch(): HTMLElement {
  const line = document.createElement('p');
  line.className = 'editor-menu-empty';
  line.textContent = '没有符合的分类';
  return line;
}

/**
 * With isShown false the rows are rebuilt and ownership is taken, but the panel stays hidden.
 * Placing comes last because a hidden menu is not placed.
 */
export function renderCategoryPanel(field: CategoryField, query = '', isShown = true): void {
  if (field.select.disabled) return;
  if (owner && owner !== field) closeCategoryPanel();
  services.closePosUnitPicker();
  owner = field;
  const rows = listedOptions(field, query).map((option) => rowFor(field, option));
  list.replaceChildren(...(rows.length > 0 ? rows : [noMatch()]));
  field.input.ariaExpanded = String(isShown);
  panel.hidden = !isShown;
  list.scrollTop = 0;
  if (isShown) window.VarnoAndroidEditorDropdowns?.position(panel, field.input.parentElement);
}

function proceed(): void {
  const ready = opening;
  const input = ready?.field.input;
  // The scrolling may end after the user has gone elsewhere, so the list appears only if the
  // cursor is still in this input.
  if (!ready || !input?.isConnected || !isEditorOpen() || document.activeElement !== input) return;
  opening = null;
  renderCategoryPanel(ready.field, ready.query);
  if (ready.focusesFirst) list.querySelector<HTMLElement>('[role="option"]')?.focus({ preventScroll: true });
}

export function openCategoryPanel(field: CategoryField, query = '', focusesFirst = false): void {
  if (field.input.disabled) return;
  // Further letters during the wait just replace the query: after "c" and then "co" the list opens
  // once, for "co". A wish to focus the first row is kept once made.
  if (opening?.field === field) {
    Object.assign(opening, { query, focusesFirst: opening.focusesFirst || focusesFirst });
    return;
  }
  if (isPanelOpenFor(field)) {
    renderCategoryPanel(field, query);
    if (focusesFirst) list.querySelector<HTMLElement>('[role="option"]')?.focus({ preventScroll: true });
    return;
  }
  if (owner && owner !== field) closeCategoryPanel();
  restoreFocus(field);
  owner = field;
  // The callbacks compare this very object, so a late answer to an earlier request cannot open or
  // cancel a newer one.
  const own = { field, query, focusesFirst };
  opening = own;
  const settled = (): void => {
    if (opening === own) proceed();
  };
  const gaveUp = (): void => {
    if (opening === own) opening = null;
  };
  if (!alignPrimaryCategory(field.input, settled, gaveUp)) proceed();
}

/** What was typed leads to no list, or to none any more. */
export function dropOpening(): void {
  opening = null;
  stopAligning();
}

export function chooseCategory(field: CategoryField, option: HTMLOptionElement | null | undefined): void {
  const { select, input, isPrimary } = field;
  if (!option || option.disabled || select.disabled) return;
  // Who only passes through keeps the second level that the product has.
  const isChange = select.value !== option.value;
  select.value = option.value;
  syncFromSelect(field);
  // Enter can confirm a choice while no list is open. Ownership is taken so that closing still
  // returns the focus to this field.
  owner = field;
  closeCategoryPanel(true);
  if (!isChange) {
    services.movePosEditorFocusToNext(input);
    return;
  }
  // Set after closing, which clears it, and before the events, whose listeners may fill the second
  // level at once.
  if (isPrimary) step = { field, code: option.value };
  for (const type of ['input', 'change']) select.dispatchEvent(new Event(type, { bubbles: true }));
  if (!isPrimary) services.movePosEditorFocusToNext(input);
}

/** The second level has been filled for this category. */
export function goOnAfter(code: string): void {
  // The wait ends with the first answer, whatever it is. Waiting for "05", an answer "05" moves
  // the cursor if the select still holds "05"; an answer "07" leaves it where it is.
  const waiting = step;
  step = null;
  if (!waiting || !isEditorOpen() || document.activeElement !== waiting.field.input) return;
  if (code === waiting.code && waiting.field.select.value === code) {
    services.movePosEditorFocusToNext(waiting.field.input);
  }
}

export function buildCategoryPanel(): void {
  panel.id = panelId;
  panel.hidden = true;
  panel.append(list);
  editorDialog()?.append(panel);
  // Without an owner there is no anchor, and the menu is then left unplaced.
  const anchor = (): HTMLElement | null => owner?.input.parentElement ?? null;
  window.VarnoAndroidEditorDropdowns?.attach(panel, list, '选择分类', anchor, closeCategoryPanel);
}
