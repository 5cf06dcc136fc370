/*
 * Shows the drop-down list of suppliers that all cards on the phone share. openPicker records the
 * asking field in `open`, draws the list and starts a search; showMenu draws it again whenever the
 * search reports back; closePicker forgets the field and restores its text. A press hands the
 * supplier's key to the picker's own choose, so no group is changed here.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { editorDialog } from '../../core/navigation/product-editor';
import { icon } from '../../ui/look/icons';
import {
  isHeldByOther,
  isUnavailable,
  keyOfGroup,
  knownSuppliers,
  type LinkGroup,
  type SupplierGroup,
  supplierKey,
} from '../supplier-groups/groups';
import { isReady, type SupplierGroupState, shown } from '../supplier-groups/shown';
import { textOfGroup } from './cards';
import { hasFoundFor, readSuppliers, searchSuppliers, stopSearching } from './phone-search';

/** The phone's one list of suppliers, under the field that asks for one. */

interface OpenPicker {
  input: HTMLInputElement;
  /**
   * Compared by identity with the groups of the state: once a group has been replaced by another
   * object, openPicker turns the old one down.
   */
  group: SupplierGroup;
  query: string;
  choose(key: string): void;
}

/**
 * Null while the list is closed. showMenu then does nothing, so a late answer can't bring the list
 * back.
 */
let open: OpenPicker | null = null;
const menuId = 'supplierGroupPickerMenu';

const menu = (): HTMLElement | null => $(`#${menuId}`);
export const isPickerOpen = (input: HTMLInputElement): boolean => open?.input === input;
/**
 * Asked when a field loses the cursor: going into the list is not leaving the field.
 */
export const isInMenu = (target: EventTarget | null): boolean =>
  target instanceof Node && menu()?.contains(target) === true;

/**
 * Text that was typed but led to no choice is dropped, and with it the message that would keep the
 * field invalid.
 */
export function putTextBack(input: HTMLInputElement, group: SupplierGroup): void {
  input.value = textOfGroup(group);
  input.setCustomValidity('');
}

export function closePicker(returnsFocus = false): void {
  // Cleared before anything else, so that whatever runs below already finds the list closed. A
  // second call ends at the return.
  const closed = open;
  open = null;
  if (!closed) return;
  stopSearching(shown.state);
  const list = menu();
  if (list) list.hidden = true;
  closed.input.ariaExpanded = 'false';
  putTextBack(closed.input, closed.group);
  if (returnsFocus) closed.input.focus({ preventScroll: true });
}

/** What was typed may be followed by more: then the search waits. */
export function openPicker(picker: OpenPicker, whileTyping = false): void {
  const { state } = shown;
  const { input, group, query } = picker;
  if (input.disabled || !isReady(state) || !state.groups.includes(group) || !ensureMenu()) return;
  // Another field's list is closed first, which restores that field's text. For the same field
  // this is skipped, as it would wipe out what is being typed.
  if (open && open.input !== input) closePicker();
  open = picker;
  // Drawn before the search starts, so the line about searching is there at once; the search calls
  // showMenu again later.
  showMenu();
  searchSuppliers(state, query, whileTyping, showMenu);
}

/** What Enter would take. */
export function firstMatch(state: SupplierGroupState, group: SupplierGroup, query: string): LinkGroup | undefined {
  // Matches that can't be chosen are passed over: if the first is held by another card and the
  // second is free, the second is taken.
  return matching(state, query).find((supplier) => mayChoose(state, group, supplier));
}

function matching(state: SupplierGroupState, query: string): LinkGroup[] {
  // Nothing is offered until the results belong to this very query, else Enter could take a
  // supplier found for earlier letters.
  if (!hasFoundFor(state, query)) return [];
  const matches = window.VarnoAndroidEditorMatch;
  // The known suppliers can include ones that don't fit the query, so they are filtered here. With
  // no query, or no matcher from the host, all of them pass.
  return knownSuppliers(state).filter(({ name, code }) => !query || !matches || matches(name, code, query));
}

/**
 * Used for the disabled rows and for what Enter takes, so the two agree.
 */
const mayChoose = (state: SupplierGroupState, group: SupplierGroup, supplier: LinkGroup): boolean =>
  !isUnavailable(supplier) && !isHeldByOther(state, group, supplierKey(supplier));

function ensureMenu(): HTMLElement | null {
  const dropdowns = window.VarnoAndroidEditorDropdowns;
  const present = menu();
  if (present || !dropdowns) return present;
  const [made, list] = [document.createElement('div'), document.createElement('div')];
  Object.assign(made, { id: menuId, hidden: true });
  made.append(list);
  editorDialog()?.append(made);
  // A function, because the one menu moves from field to field: the anchor is whichever field is
  // open when it is asked for.
  const anchor = (): HTMLElement | null => open?.input.parentElement ?? null;
  dropdowns.attach(made, list, '选择供应商', anchor, closePicker);
  // The field keeps the cursor, and with it the phone its keyboard.
  for (const type of ['pointerdown', 'mousedown']) list.addEventListener(type, (event) => event.preventDefault());
  list.addEventListener('click', press);
  // Without an editor dialog the new element hangs nowhere; null then makes openPicker give up.
  return made.isConnected ? made : null;
}

function press({ target }: MouseEvent): void {
  const { state } = shown;
  const button = target instanceof Element ? target.closest<HTMLButtonElement>('button') : null;
  if (!button || !open || !isReady(state)) return;
  const { choose } = open;
  // The buttons for more and for a retry carry no supplier, and both read on through the same
  // call.
  if (button.dataset.supplier) choose(button.dataset.supplier);
  else void readSuppliers(state, showMenu);
}

function showMenu(): void {
  const [{ state }, container] = [shown, menu()];
  if (!open || !state || !container) return;
  const { input, query, group } = open;
  const isForQuery = hasFoundFor(state, query);
  const found = matching(state, query);
  // Marked only when something was typed: with an empty query Enter moves on and chooses nothing.
  const preferred = query ? firstMatch(state, group, query) : undefined;
  const rows = found.map((supplier) => row(state, group, supplier, supplier === preferred));
  // A query without results or an error counts as searching too, which covers the wait before the
  // request goes out. Without a core neither this line nor an error is shown.
  const isSearching = state.core !== null && (state.choiceLoading || (!isForQuery && !state.choiceError));
  setHtml(
    container.querySelector('[role="listbox"]') ?? container.firstElementChild,
    html`${rows}${lastLine(state, isSearching, rows.length)}${
      state.core !== null && isForQuery && state.choiceHasMore && !isSearching && !state.choiceError
        ? html`<button class="editor-menu-row" type="button" data-more>更多供应商</button>`
        : false
    }`,
  );
  container.hidden = false;
  input.ariaExpanded = 'true';
  // Placed only now, since a hidden or unfilled list doesn't have its final size.
  window.VarnoAndroidEditorDropdowns?.position(container, input.parentElement);
}

/**
 * Searching goes before an error, so the old message disappears during a retry. After an error the
 * rows already found stay above the retry button.
 */
function lastLine(state: SupplierGroupState, isSearching: boolean, count: number): Markup | false {
  if (isSearching) return html`<p class="editor-menu-empty">正在查找供应商…</p>`;
  if (state.core !== null && state.choiceError) {
    return html`<p class="editor-menu-empty">${state.choiceError}</p>
      <button class="editor-menu-row" type="button" data-retry>重试</button>`;
  }
  return count === 0 && html`<p class="editor-menu-empty">没有匹配的供应商</p>`;
}

function row(state: SupplierGroupState, group: SupplierGroup, supplier: LinkGroup, isPreferred: boolean): Markup {
  const { name, code, stopped } = supplier;
  const key = supplierKey(supplier);
  // The group's own supplier gets the check mark, while the preferred row is the one Enter would
  // take; one row can be both.
  const isOwn = key === keyOfGroup(group);
  return html`<button class="pos-unit-picker-option${isOwn && ' selected'}${isPreferred && ' active'}" type="button"
    role="option" data-supplier="${key}" aria-label="${name} ${code}" aria-selected="${isOwn}"${
      !mayChoose(state, group, supplier) && rawHtml(' disabled')
    }><span>${name}${stopped && '（已停用）'}</span><small>${code}</small>${isOwn && rawHtml(icon('check', 'small'))}</button>`;
}
