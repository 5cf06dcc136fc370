/*
 * Builds a combobox with a supplier list and an item code field, and writes what the user does
 * into the `OfflinePicker` it was given. `showField` puts the markup into the page, binds the
 * listeners and draws the picker's values. Typing, keys and clicks then change the picker first
 * and the page after it. Handlers that change the choice or move on ask `isPickerValid` before, so
 * a field left over from another form does nothing.
 */
import type { SupplierRecord } from '../../../contract/suppliers';
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { icon } from '../../ui/look/icons';
import { isLineBreak } from '../../ui/text-fields/enter-key';
import { isPickerValid, type OfflinePicker } from './intent';

/** The field for the supplier of a product that the phone creates by itself, with its list below it. */

const notListed = '名单里没有。同步时电脑里要有同名的供应商；否则请清除，在下面手动填写。';
const input = (): HTMLInputElement | null => $('#posSupplierSelection');
const panel = (): HTMLElement | null => $('#posSupplierInlinePanel');
const nameOf = ({ code, name }: SupplierRecord): string => `${code} ${name}`.trim();

export function removeField(): void {
  // Both the id and the class must match, so an element that has only the id stays.
  $('#posSupplierDirectory.supplier-picker')?.remove();
  panel()?.remove();
}

/** Stands above the field for a supplier that the list doesn't know. */
export function showField(picker: OfflinePicker): void {
  // Removing the old field first keeps repeated calls from leaving two with the same ids.
  removeField();
  const beside = typedName();
  if (!beside) return;
  const container = document.createElement('div');
  container.id = 'posSupplierDirectory';
  container.className = 'supplier-picker';
  setHtml(
    container,
    html`<label class="field"><span class="cap">从供应商名单选</span><span class="box supplier-picker-control"><input
        id="posSupplierSelection" role="combobox" aria-label="已选择的供应商" aria-autocomplete="list" aria-expanded="false"
        aria-controls="posSupplierInlinePanel" placeholder="可选择或填写供应商名称、编号" maxlength="200" autocomplete="off"
        enterkeyhint="next"><button type="button" id="posChooseSupplier" tabindex="-1" aria-label="选择供应商"><span
        class="visually-hidden">⌄</span>${rawHtml(icon('down', 'small'))}</button></span></label>
      <label class="field"><span class="cap">供方货号</span><input class="box" id="posSupplierItemCode" maxlength="128"
        autocomplete="off" enterkeyhint="next"></label>
      <button class="key supplier-picker-clear" type="button">清除供应商</button>
      <div class="android-supplier-inline" id="posSupplierInlinePanel" role="group" aria-label="供应商名单" hidden><div
        class="android-supplier-inline-options" id="posSupplierInlineOptions" role="listbox" aria-label="供应商"></div></div>`,
  );
  // Must come before binding and drawing: both look the inputs up in the page and skip silently
  // what they don't find.
  beside.before(container);
  bind(container, picker);
  draw(picker);
}

const typedName = (): HTMLElement | null | undefined => $('#posEditorSupplierSearch')?.closest<HTMLElement>('.field');

function draw(picker: OfflinePicker): void {
  const [name, code] = [input(), $<HTMLInputElement>('#posSupplierItemCode')];
  if (name) name.value = picker.query;
  if (code) code.value = picker.itemCode;
  followChoice(picker);
}

/** Whoever is in the list needs no typed name beside it. */
function followChoice({ chosen, selectionIntent, query }: OfflinePicker): void {
  // An earlier choice counts even when the list no longer has it, so the typed name stays hidden
  // until the user changes or clears the choice.
  typedName()?.classList.toggle('supplier-group-legacy-field', Boolean(chosen ?? selectionIntent));
  const clear = $('.supplier-picker-clear');
  if (clear) clear.hidden = !query;
  if (query) $('[data-fold-gist="supplier"]')?.replaceChildren(query);
}

function openList(picker: OfflinePicker, search: string): void {
  const list = panel();
  if (!list) return;
  const matches = window.VarnoAndroidEditorMatch;
  // Without a search text, or without the host's match function, the whole list is shown.
  const found = picker.choices.filter(({ name, code }) => !search || !matches || matches(name, code, search));
  // `data-supplier` holds the place in `picker.choices`, not among the rows found, because `press`
  // looks it up there. If a search leaves only the eighth supplier, its row carries 7.
  const rows = found.map(
    (supplier) => html`<button class="editor-menu-row" type="button" role="option"
      data-supplier="${picker.choices.indexOf(supplier)}" aria-selected="${supplier === picker.chosen}"${
        supplier.stopped && rawHtml(' disabled')
      }>${nameOf(supplier)}${supplier.stopped && '（已停用）'}</button>`,
  );
  setHtml(
    $('#posSupplierInlineOptions'),
    rows.length > 0 ? html`${rows}` : html`<p class="editor-menu-empty">${notListed}</p>`,
  );
  showList(true);
}

function showList(isOpen: boolean): void {
  const list = panel();
  if (list) list.hidden = !isOpen;
  const field = input();
  if (field) field.ariaExpanded = String(isOpen);
}

function choose(picker: OfflinePicker, supplier: SupplierRecord | null): void {
  // The earlier choice is dropped as well; otherwise `intentOf` would fall back to it after the
  // user has cleared the field. The item code stays.
  Object.assign(picker, { chosen: supplier, query: supplier ? nameOf(supplier) : '', selectionIntent: null });
  showList(false);
  draw(picker);
  // Sent last, so that a listener finds the picker and the page already changed.
  input()?.dispatchEvent(new Event('supplierselectionchange', { bubbles: true }));
}

function goOn(event: Event, picker: OfflinePicker): void {
  // Stopped before the validity test, so Enter doesn't reach the form even when the picker no
  // longer counts.
  event.preventDefault();
  event.stopPropagation();
  const field = input();
  if (!field || !isPickerValid(picker)) return;
  showList(false);
  services.movePosEditorFocusToNext(field);
}

function bind(container: HTMLElement, picker: OfflinePicker): void {
  const field = input();
  field?.addEventListener('input', () => {
    if (!isPickerValid(picker)) return;
    // Typed text is no choice, even if it equals a supplier's code and name; only a row sets
    // `chosen`.
    Object.assign(picker, { query: field.value, chosen: null, selectionIntent: null });
    followChoice(picker);
    if (field.value.trim()) openList(picker, field.value.trim());
    else showList(false);
  });
  field?.addEventListener('keydown', (event) => {
    const { key, code, keyCode, isComposing, repeat } = event;
    if (key === 'Enter' || code === 'Enter' || keyCode === 13) {
      // Enter during composition belongs to the input method, and a held key would run through
      // several fields. Both are swallowed without moving on.
      if (isComposing || repeat) event.preventDefault();
      else goOn(event, picker);
    } else if (key === 'Escape' && panel()?.hidden === false) {
      event.preventDefault();
      event.stopPropagation();
      showList(false);
    } else if (key === 'ArrowDown' && !isComposing) {
      event.preventDefault();
      openList(picker, field.value.trim());
      // Stopped suppliers are disabled and skipped. If nothing was found, the focus stays in the
      // field.
      $('#posSupplierInlineOptions button:enabled')?.focus({ preventScroll: true });
    }
  });
  // Catches a line break from a keyboard whose keydown wasn't recognised as Enter. Where it was,
  // the prevented default keeps this event from following, so the focus moves once.
  field?.addEventListener('beforeinput', (event) => {
    if (isLineBreak(event) && !event.isComposing) goOn(event, picker);
  });
  field?.addEventListener('focusout', ({ relatedTarget }) => {
    // Focus that moves to a row or to another part of the container leaves the list open;
    // `relatedTarget` is null when it goes nowhere.
    if (!(relatedTarget instanceof Node && container.contains(relatedTarget))) showList(false);
  });
  container.querySelector('#posSupplierItemCode')?.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement) picker.itemCode = target.value;
  });
  for (const part of container.querySelectorAll('#posChooseSupplier, #posSupplierInlinePanel')) {
    // The field keeps the cursor, and with it the phone its keyboard.
    for (const type of ['pointerdown', 'mousedown']) part.addEventListener(type, (event) => event.preventDefault());
  }
  // One listener on the container serves all rows, which `openList` replaces each time.
  container.addEventListener('click', (event) => press(event, picker));
}

function press(event: MouseEvent, picker: OfflinePicker): void {
  const { target } = event;
  const button = target instanceof Element ? target.closest('button') : null;
  if (!isPickerValid(picker)) return;
  if (!button) {
    if (target === input()) openList(picker, '');
    return;
  }
  event.preventDefault();
  // A button without the attribute gives -1 and so no supplier. The test below is on the supplier
  // rather than the index, so row 0 works too.
  const supplier = picker.choices[Number(button.dataset.supplier ?? -1)];
  if (supplier) choose(picker, supplier);
  else if (button.matches('.supplier-picker-clear')) choose(picker, null);
  else if (panel()?.hidden === false) showList(false);
  else openList(picker, '');
}
