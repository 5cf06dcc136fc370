import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../look/icons';

export interface ListedOption {
  /** Empty for all of them, null for what can't be chosen. */
  readonly code: string | null;
  readonly name: string;
  readonly note?: string;
  readonly isChosen: boolean;
  /** There is no room for one more. */
  readonly isBarred?: boolean;
}

interface Drawing {
  readonly options: readonly ListedOption[];
  picture(code: string | null): Markup;
}

/** What is chosen after a press on a row, in the order in which it was pressed; the row of them all takes back the rest. */
export function toggledCodes(chosen: readonly string[], pressed: string): readonly string[] {
  if (!pressed) return [];
  return chosen.includes(pressed) ? chosen.filter((code) => code !== pressed) : [...chosen, pressed];
}

/**
 * Says on the key that opens the dialog what is chosen. What stands there already stays in place: leaving a field calls
 * this between a press of the key and its click.
 */
export function showOnKey(key: Element | null, text: string): void {
  const shown = key?.querySelector('.value');
  if (shown) shown.textContent = text;
  else setHtml(key, html`<span class="value">${text}</span>${rawHtml(icon('down', 'small'))}`);
}

/** A dialog with a list to choose from, by finger, mouse or arrow keys. */
export class OptionDialog {
  readonly #id: string;
  /** Under which a row holds its code. */
  readonly #attribute: string;

  constructor(id: string, attribute: string) {
    this.#id = id;
    this.#attribute = attribute;
  }

  get element(): HTMLDialogElement | null {
    return $<HTMLDialogElement>(`#${this.#id}`);
  }

  get isOpen(): boolean {
    return this.element?.open === true;
  }

  start(choose: (code: string) => void): void {
    const dialog = this.element;
    dialog?.addEventListener('click', ({ target }) => {
      if (!(target instanceof Element)) return;
      if (target === dialog || target.closest('.close-sign')) dialog.close();
      const code = target.closest(`[${this.#attribute}]`)?.getAttribute(this.#attribute);
      if (typeof code === 'string') choose(code);
    });
    dialog?.addEventListener('keydown', (event) => this.#moveFocus(event));
    window.addEventListener('pagehide', () => this.close());
  }

  open(drawing: Drawing): void {
    this.draw(drawing);
    this.element?.showModal();
    const rows = this.#rows();
    (rows.find(({ ariaSelected }) => ariaSelected === 'true') ?? rows[0])?.focus({ preventScroll: true });
    this.element?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  }

  /** The list stays where it was scrolled to, and the focus on the same row. */
  draw({ options, picture }: Drawing): void {
    const focused = document.activeElement?.getAttribute(this.#attribute);
    const rows = options.map(({ code, name, note, isChosen, isBarred }) => {
      const state = html`${code !== null && attribute(this.#attribute, code)}${(code === null || isBarred) && ' disabled'}`;
      return html`<button class="option-dialog-row" type="button" role="option" aria-selected="${String(isChosen)}" ${state}>${picture(code)}<span class="option-dialog-label"><b>${name}</b>${note && html`<small>${note}</small>`}</span>${isChosen && html`<i aria-hidden="true">✓</i>`}</button>`;
    });
    setHtml(this.element?.querySelector('[role="listbox"]'), html`${rows}`);
    if (typeof focused !== 'string') return;
    const row = this.#rows().find((each) => each.getAttribute(this.#attribute) === focused);
    row?.focus({ preventScroll: true });
  }

  close(): void {
    if (this.isOpen) this.element?.close();
  }

  #rows(): HTMLElement[] {
    return [...(this.element?.querySelectorAll<HTMLElement>(`[${this.#attribute}]`) ?? [])];
  }

  #moveFocus(event: KeyboardEvent): void {
    const rows = this.#rows().filter((row) => !row.matches(':disabled'));
    const index = rows.findIndex((row) => row.matches(':focus'));
    const next = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: -1 }[event.key];
    if (next === undefined || index < 0) return;
    event.preventDefault();
    rows.at(next % rows.length)?.focus();
  }
}

const attribute = (name: string, value: string): Markup => html`${name}="${value}"`;
