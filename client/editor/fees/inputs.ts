/*
 * Keeps the input fields of a container to texts that mayStand allows. An edit that can't stand is
 * refused at beforeinput; whatever gets past that is checked again at input and change, and the
 * last accepted text is put back if it fails. Texts written by the program go through write and
 * writeOne, which feed the same memory, so a later rollback lands on what was written.
 */
import { accepted, type FeeKind, type FeeLine, feeLines, mayStand } from './entries';

/** The six fields of a dialog, which take nothing that can't become a percentage. */

export const complaints: Record<FeeKind, string> = {
  plain: '请填写 0 到 99 的百分比，最多两位小数。',
  signed: '请填写百分比，最多四位整数、两位小数。',
};

export class FeeInputs {
  readonly fields: readonly HTMLInputElement[];
  /**
   * What #settle falls back to. A field that has no entry yet goes back to an empty text.
   */
  #accepted = new WeakMap<HTMLInputElement, string>();
  readonly #isBusy: () => boolean;

  constructor(container: HTMLElement, { isBusy = (): boolean => false, onChange = () => {} } = {}) {
    this.fields = [...container.querySelectorAll('input')];
    this.#isBusy = isBusy;
    container.addEventListener('beforeinput', (event) => this.#refuse(event));
    for (const type of ['input', 'change']) {
      container.addEventListener(type, ({ target }) => {
        if (target instanceof HTMLInputElement) this.#settle(target);
        onChange();
      });
    }
  }

  get texts(): string[] {
    return this.fields.map(({ value }) => value.trim());
  }

  write(texts: readonly string[]): void {
    // A list that is too short clears the fields it doesn't reach.
    for (const index of this.fields.keys()) this.writeOne(index, texts[index] ?? '');
  }

  writeOne(index: number, text: string): void {
    const field = this.fields[index];
    if (!field) return;
    field.value = text;
    // The text isn't checked here, yet it counts as accepted from now on.
    this.#accepted.set(field, text);
  }

  #lineOf(field: HTMLInputElement): FeeLine {
    // A field that isn't in the list has index -1, finds no line and gets the plain rule.
    return feeLines[this.fields.indexOf(field)] ?? { kind: 'plain' };
  }

  #refuse(event: InputEvent): void {
    const { target: field, data } = event;
    if (!(field instanceof HTMLInputElement)) return;
    const { value, selectionStart, selectionEnd } = field;
    // The text as it would be: "." typed between the digits of "12" gives "1.2". A deletion has
    // null as its data, which would end up in this text as a word, so the check below runs only
    // when there is data.
    const next = value.slice(0, selectionStart ?? value.length) + data + value.slice(selectionEnd ?? value.length);
    if (this.#isBusy() || (data && !mayStand(next, this.#lineOf(field)))) event.preventDefault();
  }

  /** Not every keyboard lets itself be refused beforehand. */
  #settle(field: HTMLInputElement): void {
    // While the dialog is busy nothing new is taken, so even a valid text is rolled back.
    const line = this.#lineOf(field);
    const isTaken = !this.#isBusy() && mayStand(field.value, line);
    const text = isTaken ? accepted(field.value, line) : (this.#accepted.get(field) ?? '');
    if (field.value !== text) field.value = text;
    this.#accepted.set(field, text);
  }
}
