/*
 * Runs the contact part of the card: a key opens a dialog, a press there chooses the method, and
 * the method decides the field's hint, keyboard and check. The chosen method is the one piece of
 * state kept here; what was typed lives in the field. The card calls check before it takes value
 * for a new message, and clear when the draft ends.
 */
import { anyContact, type ContactMethod, contactMethods, contactProblem } from './contact-methods';

type Say = (text: string, isError?: boolean) => void;

/** How to reach whoever reports something: a method from a dialog, and the number or name that he has there. */
export class ContactFields {
  private readonly key: HTMLButtonElement | null;
  private readonly field: HTMLInputElement | null;
  private readonly dialog: HTMLDialogElement | null;
  private method: ContactMethod | undefined;

  constructor(
    card: HTMLElement,
    private readonly say: Say,
    checkScope: () => boolean,
  ) {
    this.key = card.querySelector('[data-feedback-method]');
    this.field = card.querySelector('[name="contact"]');
    this.dialog = card.querySelector('dialog');
    this.key?.addEventListener('click', () => {
      // May clear the draft, so it comes before the dialog marks the current choice.
      checkScope();
      this.open();
    });
    this.dialog?.addEventListener('click', ({ target }) => this.pressed(target));
    this.field?.addEventListener('input', () => this.field?.removeAttribute('aria-invalid'));
    this.choose(undefined);
  }

  /** As typed. */
  get text(): string {
    return this.field?.value ?? '';
  }

  /** As it's sent. */
  get value(): string {
    const contact = this.text.trim();
    // "laochen" under 微信 becomes "微信: laochen". A blank field gives an empty string, without the
    // label.
    return contact && `${this.method?.label ?? ''}: ${contact}`;
  }

  /** Shows what is missing, and goes there. */
  check(): boolean {
    const contact = this.text.trim();
    if (!this.method) return this.refuse(this.key, '请选择联系方式。');
    if (!contact) return this.refuse(this.field, `${this.method.placeholder}。`);
    const problem = contactProblem(this.method, contact);
    return !problem || this.refuse(this.field, problem);
  }

  clear(): void {
    if (this.dialog?.open) this.dialog.close();
    if (this.field) this.field.value = '';
    this.choose(undefined);
  }

  private open(): void {
    for (const choice of this.dialog?.querySelectorAll<HTMLElement>('[data-contact-method]') ?? [])
      choice.ariaPressed = String(choice.dataset.contactMethod === this.method?.key);
    // Comes before the focus, which nothing in a closed dialog can take.
    this.dialog?.showModal();
    this.dialog?.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus();
  }

  private pressed(target: EventTarget | null): void {
    if (!(target instanceof Element)) return;
    const choice = target.closest<HTMLElement>('[data-contact-method]');
    if (choice) this.choose(contactMethods.find(({ key }) => key === choice.dataset.contactMethod));
    // A click on the backdrop has the dialog itself as its target, so it closes without changing
    // the choice.
    if (choice || target === this.dialog || target.closest('.close-sign')) this.dialog?.close();
  }

  /**
   * What was typed stays when the method changes; only its old error mark goes. Undefined puts the
   * neutral hints back.
   */
  private choose(method: ContactMethod | undefined): void {
    this.method = method;
    const { label, placeholder, inputMode } = method ?? anyContact;
    this.key?.querySelector('span')?.replaceChildren(label);
    this.key?.removeAttribute('aria-invalid');
    if (!this.field) return;
    this.field.placeholder = placeholder;
    this.field.inputMode = inputMode;
    this.field.removeAttribute('aria-invalid');
  }

  /**
   * Returns false so that check can hand it straight on.
   */
  private refuse(control: HTMLElement | null, problem: string): false {
    control?.setAttribute('aria-invalid', 'true');
    this.say(problem, true);
    control?.focus();
    return false;
  }
}
