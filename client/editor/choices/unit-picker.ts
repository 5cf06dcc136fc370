/*
 * Draws the list of units under the unit field and turns a click or Enter into a choice. Opening
 * and typing both rebuild the whole list in renderPosUnitPickerOptions, which also marks the row
 * that Enter would take; that mark lives in the DOM as the class active, not in a variable.
 * Choosing sets the unit, closes the list and sends a change event. startUnitPicker registers the
 * services before it binds the listeners, since the handlers draw and close the list through them.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { provide, services } from '../../core/services';
import { placeHelp } from '../../ui/dialogs/help-place';
import { icon } from '../../ui/look/icons';
import { shownViewport } from '../../ui/shown-viewport';
import { chooseUnit, currentUnits, isInitialUnit, resolvePosUnitInput, unitHost } from './unit-field';
import { type PickerOption, posUnitMatchesQuery, posUnitPickerOptions } from './unit-matching';
import { normalizePosUnit, posUnitDisplayName } from './unit-names';

/** The list under the unit field, for the mouse and for the keyboard. */

const unitInput = (): HTMLInputElement | null => $('#posUnitCodeInput');
const pickerMenu = (): HTMLElement | null => $('#posUnitPickerMenu');

const selectable = (menu: HTMLElement): HTMLElement[] => [
  ...menu.querySelectorAll<HTMLElement>('.pos-unit-picker-option:not([aria-disabled="true"])'),
];

/**
 * Expects a text that is already normalized. The unit that the database lacks never counts, and
 * neither does an empty text, which would otherwise match a unit without a code.
 */
function standsFor({ name, rawName, code, unknown }: PickerOption, text: string): boolean {
  return !unknown && text !== '' && [name, rawName, code].some((spelling) => normalizePosUnit(spelling) === text);
}

function optionRow({ code, name, unknown }: PickerOption, index: number, isChosen: boolean): Markup {
  const classes = `pos-unit-picker-option${isChosen ? ' selected' : ''}${unknown ? ' unknown' : ''}`;
  const remark = unknown ? '数据库里没有' : code !== name && code;
  return html`<div
    class="${classes}" id="posUnitOption${index}" role="option" data-unit-code="${code}"
    aria-selected="${isChosen}" aria-disabled="${unknown}"
  ><span>${name}</span>${remark && html`<small>${remark}</small>`}${isChosen && rawHtml(icon('check', 'small'))}</div>`;
}

/** The option that Enter takes. */
function markActive(option: HTMLElement | undefined): void {
  pickerMenu()?.querySelector('.active')?.classList.remove('active');
  option?.classList.add('active');
  option?.scrollIntoView({ block: 'nearest' });
  if (option) unitInput()?.setAttribute('aria-activedescendant', option.id);
  else unitInput()?.removeAttribute('aria-activedescendant');
}

function renderPosUnitPickerOptions(query = ''): void {
  const input = unitInput();
  const menu = pickerMenu();
  if (!input || !menu) return;
  const host = unitHost();
  const { initialUnitText, initialUnitCode } = input.dataset;
  const options = posUnitPickerOptions(
    currentUnits(input),
    host,
    initialUnitText,
    isInitialUnit(input) ? initialUnitCode : '',
  ).filter((option) => posUnitMatchesQuery(option, query, host));
  // When the list is opened the query is empty and keeps every unit, so the field's own text
  // decides which rows go on top. With kg in the field, u, kg, ml becomes kg, u, ml, and the row
  // at index 0 is drawn as chosen.
  const text = normalizePosUnit(input.value);
  const chosen = options.filter((option) => standsFor(option, text));
  const others = options.filter((option) => !standsFor(option, text));
  const rows = [...chosen, ...others].map((option, index) => optionRow(option, index, index < chosen.length));
  setHtml(menu, rows.length > 0 ? html`${rows}` : html`<p class="pos-unit-picker-empty">没有符合的单位</p>`);
  // The menu must be visible before it is positioned, because a hidden one measures 0 wide and
  // positioning then gives up.
  menu.hidden = false;
  input.setAttribute('aria-expanded', 'true');
  positionPosUnitPicker();
  markActive(selectable(menu)[0]);
}

/** Under the field, but never beyond the edge of the screen. */
function positionPosUnitPicker(): void {
  // The phone's editor places its menus itself.
  if (window.VarnoAndroidEditorDropdowns) return;
  const menu = pickerMenu();
  const anchor = unitInput()?.parentElement?.getBoundingClientRect();
  if (!menu || !anchor || menu.offsetWidth === 0) return;
  const size = { width: menu.offsetWidth, height: menu.offsetHeight, rightAligned: false };
  const place = placeHelp(size, anchor, shownViewport(), false);
  menu.style.left = `${place.left}px`;
  menu.style.top = `${place.top}px`;
}

function openPosUnitPicker(input: HTMLInputElement | null): void {
  if (input && !input.disabled && !input.readOnly) services.renderPosUnitPickerOptions('');
}

function closePosUnitPicker(): void {
  const menu = pickerMenu();
  if (menu) menu.hidden = true;
  unitInput()?.setAttribute('aria-expanded', 'false');
  markActive(undefined);
}

/**
 * Finds the unit by its trimmed code, the form in which a row carries it in data-unit-code. A
 * missing field or an unknown code ends it without a change event.
 */
function selectPosUnitPickerOption(code: string): void {
  const input = unitInput();
  const unit = input && currentUnits(input).find((entry) => entry.code.trim() === code);
  if (!unit) return;
  chooseUnit(input, unit);
  services.closePosUnitPicker();
  // A field that a script changes sends no change event of its own, so one is sent here, after the
  // unit is set and the list closed.
  input.dispatchEvent(new Event('change', { bubbles: true }));
  input.focus({ preventScroll: true });
}

function selectOption(option: Element | null | undefined): void {
  if (option instanceof HTMLElement && option.getAttribute('aria-disabled') !== 'true') {
    selectPosUnitPickerOption(option.dataset.unitCode ?? '');
  }
}

function moveActive(menu: HTMLElement, by: number): void {
  const options = selectable(menu);
  const active = options.findIndex((option) => option.classList.contains('active'));
  // Both ends hold the mark instead of wrapping round. Without an active row the index is -1, so
  // ArrowDown gives 0 and ArrowUp gives -2, which is raised to 0; an empty list yields no option
  // and only clears the mark.
  markActive(options[Math.max(0, Math.min(options.length - 1, active + by))]);
}

function handleKey(event: KeyboardEvent, input: HTMLInputElement, menu: HTMLElement): void {
  // On a closed list only ArrowDown and Escape do something here; ArrowUp and Enter keep their
  // usual effect.
  if (event.key === 'ArrowDown' || (event.key === 'ArrowUp' && !menu.hidden)) {
    event.preventDefault();
    if (menu.hidden) openPosUnitPicker(input);
    else moveActive(menu, event.key === 'ArrowDown' ? 1 : -1);
  } else if (event.key === 'Escape') {
    services.closePosUnitPicker();
  } else if (event.key === 'Enter' && !menu.hidden) {
    // On the phone Enter in the empty field of a new product goes on and fills in the usual unit.
    if (isAndroidInquiryClient() && input.form?.dataset.mode === 'create' && !input.value.trim()) return;
    event.preventDefault();
    selectOption(menu.querySelector('.active'));
  }
}

/** Late enough for a press on the list or on the button beside the field to bring the focus back. */
function leave(input: HTMLInputElement, menu: HTMLElement): void {
  setTimeout(() => {
    const { activeElement: focused } = document;
    const isInUse = focused === input || menu.contains(focused) || menu.matches(':active');
    // The timer may fire when the form has already been taken away; a field no longer in the
    // document is left alone.
    if (isInUse || !input.isConnected) return;
    services.resolvePosUnitInput(input);
    services.closePosUnitPicker();
  }, 120);
}

function bindUnitPicker(input: HTMLInputElement, menu: HTMLElement): void {
  input.addEventListener('input', () => {
    // Typed text has no unit until one is chosen from the list or the text is resolved on leaving,
    // so the old code and its message go at once.
    input.dataset.unitCode = '';
    input.setCustomValidity('');
    services.renderPosUnitPickerOptions(input.value);
  });
  input.addEventListener('click', () => openPosUnitPicker(input));
  input.addEventListener('keydown', (event) => handleKey(event, input, menu));
  input.addEventListener('blur', () => leave(input, menu));
  // Scroll events don't bubble; capture lets the form hear those of its inner parts too, so the
  // menu follows the field.
  input.form?.addEventListener('scroll', positionPosUnitPicker, { capture: true, passive: true });
  // The field keeps the focus, and with it the phone its keyboard.
  menu.addEventListener('mousedown', (event) => event.preventDefault());
  menu.addEventListener('click', ({ target }) => {
    if (target instanceof Element) selectOption(target.closest('.pos-unit-picker-option'));
  });
  $('#posUnitPickerToggle')?.addEventListener('click', (event) => {
    event.preventDefault();
    if (menu.hidden) openPosUnitPicker(input);
    else services.closePosUnitPicker();
    input.focus({ preventScroll: true });
  });
}

export function startUnitPicker(): void {
  provide({
    // The host is asked for at each call, so users of the service needn't know it.
    posUnitDisplayName: (unit) => posUnitDisplayName(unit, unitHost()),
    posUnitMatchesQuery: (unit, query) => posUnitMatchesQuery(unit, query, unitHost()),
    normalizePosUnit,
    resolvePosUnitInput,
    renderPosUnitPickerOptions,
    closePosUnitPicker,
  });
  const input = unitInput();
  const menu = pickerMenu();
  if (input && menu) bindUnitPicker(input, menu);
}
