import { html, setHtml } from '../../core/dom';
import { prefersReducedMotion } from '../motion/preference';
import { tidyLines, type Weight } from './words';

export interface News {
  /** The text without its final marks: what tells one message from another. */
  readonly key: string;
  readonly kind: string;
  readonly weight: Weight;
  /** The line of a form that says it. */
  readonly line: Element | null;
  /** The form or dialog that something is wrong with. */
  readonly place: Element | null;
}

const icons: Record<string, string> = { success: '✓', pending: '…' };

/** A toast with its time: the ring around its × shows how much is left. */
export class ResultToast {
  readonly element = document.createElement('div');
  news: News | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #ring: Animation | undefined;

  constructor(id: string) {
    this.element.className = 'ui-toast result-toast hidden';
    this.element.hidden = true;
    this.element.setAttribute('aria-atomic', 'true');
    setHtml(
      this.element,
      html`<span class="ui-toast-icon" aria-hidden="true"></span>
        <span class="ui-toast-copy"><span class="ui-toast-message" id="${id}Message"></span></span>
        <button class="ui-toast-close" id="${id}Close" type="button" aria-label="关闭提示">
          <svg class="ui-toast-time-ring" viewBox="0 0 40 40" aria-hidden="true">
            <circle cx="20" cy="20" r="17" pathLength="1" />
          </svg>
          <span aria-hidden="true">×</span>
        </button>`,
    );
    this.element.id = id;
    this.element.querySelector('button')?.addEventListener('click', () => this.hide());
    document.body.append(this.element);
  }

  show(news: News, message: unknown, duration: number): void {
    this.news = news;
    const { element } = this;
    const { kind } = news;
    const calm = kind === 'success' || kind === 'info';
    element.setAttribute('role', ['error', 'warning', 'pending'].includes(kind) ? 'alert' : 'status');
    element.setAttribute('aria-live', calm ? 'polite' : 'assertive');
    element.dataset.state = kind;
    element.classList.toggle('error', kind === 'error');
    element.classList.remove('hidden');
    element.hidden = false;
    element.querySelector('.ui-toast-message')?.replaceChildren(tidyLines(message));
    element.querySelector('.ui-toast-icon')?.replaceChildren(icons[kind] ?? '!');
    this.#runOut(duration);
  }

  /** The ring runs as an animation, so that nothing has to wake the page until the time is over. */
  #runOut(duration: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.hide(), duration);
    this.#ring?.cancel();
    this.#ring = this.element.querySelector('circle')?.animate([{ strokeDashoffset: 0 }, { strokeDashoffset: 1 }], {
      duration,
      easing: prefersReducedMotion() ? `steps(${duration / 1000})` : 'linear',
      fill: 'forwards',
    });
  }

  hide(): void {
    this.news = null;
    clearTimeout(this.#timer);
    this.#ring?.cancel();
    this.element.hidden = true;
    this.element.classList.add('hidden');
  }
}
