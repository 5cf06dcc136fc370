/*
 * Fills, places, opens and closes the list of product states, and writes a choice back. The form's
 * select holds the truth: sync copies it to the trigger, and choose writes to it and then tells
 * the form. Opening sets the query, builds a row for each option that it means, and places the
 * menu; a press on a row leads to choose, which closes the menu and returns the cursor. The query
 * and isFocusing are shared with the code that listens to the trigger, so they must be right
 * before an event can reach it.
 */
import { isEditorOpen } from '../../core/navigation/product-editor';
import { stopEvent } from '../../core/taken-event';
import { shownViewport } from '../../ui/shown-viewport';
import { closeBeforeEditor } from '../pickers/back-key';
import { matchesTyped } from '../pickers/match';
import { buildStatusRow, type StatusPicker } from './elements';
import { placeStatusMenu } from './place';

/** Pressed, it leaves the cursor where it is, and with it the phone its keyboard. */
export function keepFocus(element: HTMLElement): void {
  // Cancelling the press stops the shift of focus, but the click still comes, so the element works
  // as a button.
  for (const type of ['pointerdown', 'mousedown']) element.addEventListener(type, (event) => event.preventDefault());
}

/** The states of a product, opened from the trigger. What is chosen is written into the form's own list. */
export class StatusMenu {
  readonly elements: StatusPicker;
  /** Only states that this means are listed. */
  query = '';
  /** The menu itself brings the cursor back: that isn't an arrival. */
  isFocusing = false;

  constructor(elements: StatusPicker) {
    this.elements = elements;
    elements.menu.addEventListener('keydown', (event) => this.answerKey(event));
    keepFocus(elements.cancel);
    elements.cancel.addEventListener('click', () => this.close());
    closeBeforeEditor(elements.menu, () => this.close());
  }

  get isTyped(): boolean {
    return this.elements.trigger instanceof HTMLInputElement;
  }

  /**
   * Read anew at each call, in the order of the select, and with disabled options among them.
   */
  get meant(): HTMLOptionElement[] {
    const { query } = this;
    return [...this.elements.select.options].filter(({ text, value }) => matchesTyped(text, value, query));
  }

  get rows(): HTMLButtonElement[] {
    return [...this.elements.list.querySelectorAll('button')];
  }

  /** Shows what the form's list holds, in the place of anything typed. */
  sync(): void {
    const { select, trigger, toggle } = this.elements;
    // Nothing is selected when the select is empty or was given a value that none of its options
    // has.
    const label = select.selectedOptions[0]?.text ?? '请选择商品状态';
    if (trigger instanceof HTMLInputElement) {
      trigger.value = label;
      // Takes back the complaint about an unknown state, which would otherwise keep the field
      // invalid beside a valid label.
      trigger.setCustomValidity('');
      this.query = '';
    } else if (trigger.textContent !== label) trigger.textContent = label;
    trigger.disabled = select.disabled;
    if (toggle) toggle.disabled = select.disabled;
    if (trigger.disabled || !isEditorOpen()) this.close();
  }

  open(query = ''): void {
    const { trigger, list, menu } = this.elements;
    if (trigger.disabled || !isEditorOpen()) return;
    // Not for a field: sync would put the label over what the user is typing.
    if (!this.isTyped) this.sync();
    // Must come before the rows are made, as meant reads it.
    this.query = query;
    list.replaceChildren(...this.meant.map((option) => this.rowFor(option)));
    // While typing, a list without a match stays away altogether; under a button the menu shows
    // even when empty, with its heading and cancel key.
    menu.hidden = this.isTyped && list.childElementCount === 0;
    trigger.ariaExpanded = String(!menu.hidden);
    // Only now, because a hidden menu has no height to measure and place returns at once for it.
    this.place();
  }

  openOnChosen(): void {
    this.open();
    const chosen = this.rows.find((row) => row.ariaSelected === 'true') ?? this.rows[0];
    chosen?.focus({ preventScroll: true });
  }

  close(): void {
    this.elements.menu.hidden = true;
    this.elements.trigger.ariaExpanded = 'false';
  }

  place(): void {
    const { menu, trigger, toggle } = this.elements;
    if (menu.hidden) return;
    // The limit from the last placing goes first, so that the content is measured without it.
    menu.style.maxHeight = '';
    const box = ((toggle && trigger.parentElement) ?? trigger).getBoundingClientRect();
    const { left, top, width, height } = placeStatusMenu(box, menu.scrollHeight, shownViewport());
    Object.assign(menu.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, maxHeight: `${height}px` });
  }

  choose(value: string): void {
    const { select } = this.elements;
    if (select.disabled) return;
    select.value = value;
    this.sync();
    this.close();
    // Setting the value by script fires no events, so the form's listeners would miss the choice.
    // They are told last, when trigger and menu already agree with the select.
    for (const type of ['input', 'change']) select.dispatchEvent(new Event(type, { bubbles: true }));
    this.focusTrigger();
  }

  private focusTrigger(): void {
    // The focus event fires during the call to focus, so the flag needs to stand only that long.
    this.isFocusing = true;
    this.elements.trigger.focus({ preventScroll: true });
    this.isFocusing = false;
  }

  private rowFor(option: HTMLOptionElement): HTMLButtonElement {
    const row = buildStatusRow(option);
    keepFocus(row);
    row.addEventListener('click', () => this.choose(option.value));
    return row;
  }

  private answerKey(event: KeyboardEvent): void {
    // Disabled rows can't take the focus; left in, they would stop the arrows.
    const rows = this.rows.filter((row) => !row.disabled);
    const { length } = rows;
    const index = rows.findIndex((row) => row.matches(':focus'));
    // The arrows go round. With four rows and none focused, index is -1: ArrowDown gives 0 and
    // ArrowUp (0 + 4 - 1) % 4 = 3; from row 3, ArrowDown gives 4 % 4 = 0. Without rows the results
    // are NaN or no valid index, and no row is focused.
    const targets = new Map([
      ['ArrowDown', (index + 1) % length],
      ['ArrowUp', (Math.max(index, 0) + length - 1) % length],
      ['Home', 0],
      ['End', length - 1],
    ]);
    const target = targets.get(event.key);
    if (event.key === 'Escape') {
      stopEvent(event);
      this.close();
      this.focusTrigger();
    } else if (target !== undefined) {
      stopEvent(event);
      rows[target]?.focus({ preventScroll: true });
    }
  }
}
