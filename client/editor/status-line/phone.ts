/*
 * Shows a status message on the phone with a ring that runs down, then lets the box scatter into
 * particles or simply hides it. An observer notices new text, `#follow` rebuilds the content and
 * sets the deadline, `#runRing` counts down to it, and `#dissolve` ends the display. Timer and
 * dust belong to one message at a time, so `#stop` clears both before the next is shown and
 * whenever the box is hidden.
 */
import { html, setHtml } from '../../core/dom';
import { editorDialog } from '../../core/navigation/product-editor';
import { followReducedMotion, prefersReducedMotion } from '../../ui/motion/preference';
import type { ParticleRenderer } from '../../ui/services';
import { closeKey, markImportance, messageIn } from './box';
import { pictureOf } from './picture';
import { linesOf } from './texts';

/** On the phone each message has its time, and dissolves when that has run out. */

const shownMs = 8000;
const ringMs = 50;
const dissolveMs = 2500;
/**
 * A backstop at 2650 ms, for when animation frames stop coming and the drawing can't end itself.
 */
const latestEndMs = dissolveMs + 150;
const dustMargin = 160;

/**
 * A page without `VarnoMotion` counts as not paused.
 */
const mayMove = (): boolean => !prefersReducedMotion() && !window.VarnoMotion?.getState().paused;

interface Dust {
  renderer: ParticleRenderer;
  stop(): void;
}

class PhoneStatusNotice {
  readonly #copy = Object.assign(document.createElement('span'), { className: 'pos-editor-status-copy' });
  readonly #close = closeKey('');
  #ring: SVGCircleElement | null = null;
  #last = '';
  #deadline = 0;
  #timer = 0;
  #dust: Dust | null = null;

  constructor(private readonly box: HTMLElement) {
    this.#close.className = 'ui-toast-close pos-editor-status-close';
    setHtml(
      this.#close,
      html`<svg class="ui-toast-time-ring pos-editor-status-ring" viewBox="0 0 36 36" aria-hidden="true" focusable="false">
        <circle cx="18" cy="18" r="15.5" pathLength="100"/></svg><span aria-hidden="true">×</span>`,
    );
    this.#ring = this.#close.querySelector('circle');
  }

  start(): void {
    const hide = (): void => this.hide();
    this.#close.addEventListener('click', hide);
    // A prevented pointerdown still lets the click through, so the key keeps working.
    this.#close.addEventListener('pointerdown', (event) => event.preventDefault());
    const dialog = editorDialog();
    dialog?.addEventListener('close', hide);
    if (dialog) {
      // Watching the attribute also catches a dialog that loses `open` without a close event. If
      // both arrive, the second hide changes nothing.
      new MutationObserver(() => {
        if (!dialog.open) hide();
      }).observe(dialog, { attributeFilter: ['open'] });
    }
    window.addEventListener('pagehide', hide);
    const cutShort = (): void => {
      // Cuts short only a running dissolve; the countdown goes on.
      if (this.#dust && (document.hidden || !mayMove())) hide();
    };
    document.addEventListener('visibilitychange', cutShort);
    followReducedMotion(cutShort);
    const changes = { childList: true, characterData: true, subtree: true };
    new MutationObserver(() => this.#follow()).observe(this.box, changes);
    this.#follow();
  }

  #follow(): void {
    const message = messageIn(this.box, [this.#close, this.#dust?.renderer.canvas ?? null]);
    if (!message) {
      this.#last = '';
      this.hide();
      return;
    }
    // The notice's own changes wake the observer too and end here. A writer's text removes the
    // copy, so even the same words are shown anew with full time.
    if (this.box.contains(this.#copy) && message === this.#last) return;
    this.#stop();
    markImportance(this.box, message);
    setHtml(this.#copy, html`${linesOf(message).map((line) => html`<span>${line}</span>`)}`);
    // Taken from the copy, not from `message`: the two-line form drops the ；, and comparing with
    // the original text would rebuild the box and restart its time.
    this.#last = this.#copy.textContent;
    this.box.replaceChildren(this.#copy, this.#close);
    this.box.classList.remove('hidden', 'is-entering');
    if (mayMove()) {
      // Reading a measure makes the browser take note of the removed mark, so the same animation starts again.
      this.box.getBoundingClientRect();
      this.box.classList.add('is-entering');
    }
    // A fixed end time keeps late timers from adding up to a longer display.
    this.#deadline = Date.now() + shownMs;
    this.#runRing();
  }

  #runRing(): void {
    const left = Math.max(0, this.#deadline - Date.now());
    // The path counts as 100 long, so with 6000 of 8000 ms left the offset is 25.
    this.#ring?.style.setProperty('stroke-dashoffset', String(100 * (1 - left / shownMs)));
    if (left === 0) this.#dissolve();
    else this.#timer = window.setTimeout(() => this.#runRing(), Math.min(ringMs, left));
  }

  #dissolve(): void {
    this.box.classList.remove('is-entering');
    try {
      // True means that the dust now hides the box when it is done. False or an exception falls
      // through to hiding at once.
      if (mayMove() && !document.hidden && this.#scatter()) return;
    } catch {
      // then it goes without particles
    }
    this.hide();
  }

  #scatter(): boolean {
    const particles = window.VarnoBrandParticles;
    const picture = particles && pictureOf(this.box, this.#copy, this.#close);
    if (!particles || !picture) return false;
    const { width, height } = this.box.getBoundingClientRect();
    const canvas = Object.assign(document.createElement('canvas'), {
      className: 'pos-editor-status-dust',
      ariaHidden: 'true',
    });
    canvas.style.inset = `${-dustMargin}px`;
    this.box.append(canvas);
    const renderer = particles.create(canvas, picture, width, height, dustMargin);
    const start = performance.now();
    let [frame, drawn] = [0, 0];
    const cutOff = setTimeout(() => this.hide(), latestEndMs);
    // Stored before the first render, so that if drawing throws, `hide` still finds the canvas and
    // renderer to release.
    this.#dust = {
      renderer,
      stop: () => {
        cancelAnimationFrame(frame);
        clearTimeout(cutOff);
        renderer.canvas.remove();
        renderer.dispose();
      },
    };
    renderer.render(0);
    this.box.classList.add('is-dissolving');
    const draw = (now: number): void => {
      const elapsed = now - start;
      try {
        if (elapsed >= dissolveMs) {
          this.hide();
          return;
        }
        // Frames that come sooner than the renderer's interval are skipped, but the next one is
        // still requested.
        if (elapsed - drawn >= renderer.minInterval) {
          renderer.render(elapsed);
          drawn = elapsed;
        }
        frame = requestAnimationFrame(draw);
      } catch {
        this.hide();
      }
    };
    frame = requestAnimationFrame(draw);
    return true;
  }

  #stop(): void {
    clearTimeout(this.#timer);
    const dust = this.#dust;
    // Cleared before stopping, so a `stop` that throws is not tried again.
    this.#dust = null;
    this.box.classList.remove('is-dissolving');
    try {
      dust?.stop();
    } catch {
      // the canvas is gone already
    }
  }

  hide(): void {
    // The text stays in the hidden box, and `#last` with it.
    this.#stop();
    this.box.classList.add('hidden');
    this.box.classList.remove('is-entering');
  }
}

export function startPhoneStatusNotice(box: HTMLElement): void {
  // The mark on the element keeps a second call from adding another set of listeners and
  // observers.
  if (box.dataset.countdown === 'true') return;
  box.dataset.countdown = 'true';
  new PhoneStatusNotice(box).start();
}
