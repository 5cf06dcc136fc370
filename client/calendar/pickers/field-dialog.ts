import { $, type Markup, setHtml } from '../../core/dom';
import { isOutside } from '../../ui/dialogs/open-dialogs';

interface FieldDialogParts {
  readonly id: string;
  readonly titleId: string;
  readonly content: Markup;
  /** Selector of the buttons that leave it without a change. */
  readonly closing: string;
  ended?(): void;
}

/** Found in the page: a dialog that the page has included was built apart from the page's date picker. */
const triggerOf = ({ id }: HTMLInputElement): HTMLElement | null => $(`[data-date-picker-for="${CSS.escape(id)}"]`);

/** A dialog that asks for the value of one date input, built when it is first needed. */
export class FieldDialog {
  readonly element = document.createElement('dialog');
  #input: HTMLInputElement | null = null;

  constructor({ id, titleId, content, closing, ended }: FieldDialogParts) {
    const { element } = this;
    element.id = id;
    element.className = 'dialog-frame calendar-date-picker';
    element.setAttribute('aria-labelledby', titleId);
    setHtml(element, content);
    element.addEventListener('click', (event) => {
      const { target } = event;
      if ((target instanceof Element && target.closest(closing)) || isOutside(element, event)) element.close();
    });
    element.addEventListener('close', () => {
      if (element.open) return;
      const trigger = this.#input && triggerOf(this.#input);
      this.#input = null;
      ended?.();
      trigger?.setAttribute('aria-expanded', 'false');
      trigger?.focus({ preventScroll: true });
    });
    document.body.append(element);
  }

  /** While it is open. */
  get input(): HTMLInputElement | null {
    return this.#input;
  }

  part<Part extends HTMLElement = HTMLElement>(selector: string): Part {
    const part = this.element.querySelector<Part>(selector);
    if (!part) throw new Error(`The dialog has no ${selector}.`);
    return part;
  }

  open(input: HTMLInputElement): void {
    this.#input = input;
    const trigger = triggerOf(input);
    trigger?.setAttribute('aria-controls', this.element.id);
    trigger?.setAttribute('aria-expanded', 'true');
    // The browser gives the focus back to where it was; on the input itself it would open the dialog again.
    trigger?.focus({ preventScroll: true });
    this.element.showModal();
  }

  /** By its key, or by Enter in one of the fields. */
  confirmWith(key: string, confirm: () => void): void {
    this.part(key).addEventListener('click', confirm);
    this.element.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      confirm();
    });
  }

  /** As if the user had typed it into the input. */
  write(value: string): void {
    const input = this.#input;
    if (!input) return;
    input.value = value;
    for (const type of ['input', 'change']) input.dispatchEvent(new Event(type, { bubbles: true }));
    this.element.close();
  }
}
