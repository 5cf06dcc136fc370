/*
 * Shows a message beside a field and takes it away when a ring has run down, when its button is
 * pressed or when the owner calls `hide`. The owner places `element` itself and calls `show` with
 * the text. The ring's animation serves as the timer, so there is no separate timeout to keep in
 * step with it.
 */
import { html, setHtml } from '../../core/dom';
import { showPhoneAlert } from '../kit/questions';

const shownFor = 8000;

/** A warning beside a field: it goes by itself, and leaves the field marked for as long as the warning is true. */
export class FieldWarning {
  readonly element = document.createElement('div');
  readonly #message: Element | null;
  readonly #ring: Element | null;
  #countdown: Animation | undefined;

  constructor() {
    this.element.className = 'preview-tier-warning';
    this.element.setAttribute('role', 'alert');
    this.element.dataset.aboutField = '';
    this.element.hidden = true;
    setHtml(
      this.element,
      html`<span>优惠后的金额不能高于原价</span>
        <button class="ui-toast-close" type="button" aria-label="关闭提示">
          <svg class="ui-toast-time-ring" viewBox="0 0 36 36" aria-hidden="true"><circle cx="18" cy="18" r="15.5" pathLength="100"/></svg>×
        </button>`,
    );
    this.#message = this.element.querySelector('span');
    this.#ring = this.element.querySelector('circle');
    this.element.querySelector('button')?.addEventListener('click', (event) => {
      // Keeps the click from listeners on the elements around the warning.
      event.stopPropagation();
      this.hide();
    });
  }

  show(message: string): void {
    this.#message?.replaceChildren(message);
    // If the phone alert has taken the message, the element and its countdown are left as they
    // are.
    if (showPhoneAlert(message)) return;
    // Ends a countdown that still runs, or its finish would hide the new message too early.
    this.hide();
    this.element.hidden = false;
    this.#countdown = this.#ring?.animate({ strokeDashoffset: ['0', '100'] }, shownFor);
    this.#countdown?.addEventListener('finish', () => this.hide());
  }

  hide(): void {
    // Cancelling an animation fires `cancel` and not `finish`, so this doesn't call `hide` again.
    this.#countdown?.cancel();
    this.element.hidden = true;
  }
}
