/*
 * Puts a button and a listbox in place of the select with the sales ranges, and keeps the select,
 * hidden, as the holder of the value. Choosing a row writes to the select and sends its `change`,
 * so code that listens there works as before. In return the button's text and the marked row are
 * read from the select by `label()`. The menu closes on a choice, Escape, a press elsewhere, or
 * when the editor closes, changes its layout or loads a product.
 */
import { $ } from '../../core/dom';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { closeBeforeEditor } from '../pickers/back-key';

/** The ranges of the sales figures in a menu of our own: the phone's list would cover the editor. */

function buildMenu(select: HTMLSelectElement): { button: HTMLButtonElement; menu: HTMLElement } {
  const wrapper = document.createElement('div');
  wrapper.className = 'android-sales-range';
  const button = document.createElement('button');
  Object.assign(button, {
    type: 'button',
    id: 'androidSalesRangeButton',
    ariaHasPopup: 'listbox',
    ariaExpanded: 'false',
  });
  const menu = document.createElement('div');
  Object.assign(menu, { id: 'androidSalesRangeMenu', className: 'menu', role: 'listbox', hidden: true });
  menu.ariaLabel = '选择销量范围';
  for (const { value, text } of select.options) {
    // An option without a value gets no row, so it cannot be chosen here.
    if (!value) continue;
    const row = document.createElement('button');
    Object.assign(row, { type: 'button', className: 'editor-menu-row', role: 'option', textContent: text });
    row.dataset.value = value;
    menu.append(row);
  }
  // The wrapper must take the select's place while the select still has it; only then is the
  // select moved inside.
  select.replaceWith(wrapper);
  select.hidden = true;
  select.tabIndex = -1;
  wrapper.append(select, button, menu);
  return { button, menu };
}

class SalesRangeMenu {
  readonly #button: HTMLButtonElement;
  readonly #menu: HTMLElement;
  readonly #rows: HTMLButtonElement[];

  constructor(private readonly select: HTMLSelectElement) {
    const { button, menu } = buildMenu(select);
    this.#button = button;
    this.#menu = menu;
    this.#rows = [...menu.querySelectorAll('button')];
    button.addEventListener('click', () => {
      // The value may have been set from a script, which fires no `change`, so the label is
      // refreshed before the menu shows.
      this.label();
      this.show(menu.hidden === true);
    });
    for (const row of this.#rows) row.addEventListener('click', () => this.#choose(row));
    // Listening in the capture phase lets an open menu take its keys before handlers further down
    // see them.
    document.addEventListener('keydown', (event) => this.#answerKey(event), true);
    // `||` acts as a condition here: a press outside the wrapper closes the menu, one on the
    // button or a row does not.
    document.addEventListener('pointerdown', ({ target }) => this.#isOwn(target) || this.show(false), true);
    closeBeforeEditor(menu, () => this.show(false));
    this.label();
  }

  label(): void {
    // Without a selected option, for instance when the value fits none, a general prompt is shown.
    this.#button.textContent = this.select.selectedOptions[0]?.text ?? '选择范围';
    for (const row of this.#rows) row.ariaSelected = String(row.dataset.value === this.select.value);
  }

  show(isShown: boolean): void {
    this.#menu.hidden = !isShown;
    this.#button.ariaExpanded = String(isShown);
  }

  /**
   * The menu's parent is the wrapper, so the button counts as the menu's own, too.
   */
  #isOwn(target: EventTarget | null): boolean {
    return target instanceof Node && this.#menu.parentElement?.contains(target) === true;
  }

  #choose({ dataset }: HTMLElement): void {
    this.select.value = dataset.value ?? '';
    this.show(false);
    // The select already has its new value when the listeners run. The label is set again
    // afterwards, in case one of them has changed it.
    this.select.dispatchEvent(new Event('change', { bubbles: true }));
    this.label();
    this.#button.focus({ preventScroll: true });
  }

  #answerKey(event: KeyboardEvent): void {
    if (this.#menu.hidden) return;
    const target = event.key === 'Escape' ? this.#button : this.#rowFor(event.key);
    // Escape counts wherever the focus is; the other keys only from inside the wrapper, so arrows
    // still work in other fields. Keys that have no target pass through untouched.
    if (!target || (event.key !== 'Escape' && !this.#isOwn(event.target))) return;
    event.preventDefault();
    // An Escape that closes the menu stops here and does not reach handlers further down.
    event.stopPropagation();
    if (target === this.#button) this.show(false);
    target.focus({ preventScroll: true });
  }

  /** Round and round; without a row in focus, from the nearer end. */
  #rowFor(key: string): HTMLElement | undefined {
    // -1 while the button has the focus. Down then gives row 0, and Up looks at row -2, finds none
    // and takes the last. The same fallbacks lead from the last row to the first and back.
    const index = this.#rows.findIndex((row) => row.matches(':focus'));
    const next = this.#rows[index + 1] ?? this.#rows[0];
    const targets = new Map([
      ['ArrowDown', next],
      ['ArrowUp', this.#rows[index - 1] ?? this.#rows.at(-1)],
      ['Home', this.#rows[0]],
      ['End', this.#rows.at(-1)],
    ]);
    return targets.get(key);
  }
}

export function startSalesRange(): void {
  const select = $<HTMLSelectElement>('#posSalesRange');
  if (!select) return;
  const menu = new SalesRangeMenu(select);
  // Refreshes the label as well, since the select may hold another value by then.
  const close = (): void => {
    menu.show(false);
    menu.label();
  };
  select.addEventListener('change', () => menu.label());
  editorDialog()?.addEventListener('close', close);
  for (const type of ['poseditorlayoutchange', 'posproductloaded']) editorForm()?.addEventListener(type, close);
}
