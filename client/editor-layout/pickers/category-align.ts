/*
 * Scrolls the edit form until the category stands just below its head, and reports when it has
 * stayed there. Each alignment alternates between a scroll and a watch over the following frames,
 * and starts over when the viewport moves or the place turns out wrong. Only one runs at a time,
 * kept in a module variable; it ends exactly once, as settled or as given up. The functions that
 * begin an alignment or a focus step return false when the field is not theirs to handle, so that
 * the caller can go on.
 */
import { $ } from '../../core/dom';
import { editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { shownViewport } from '../../ui/shown-viewport';

/** Brings the category to the top of the form, and waits until keyboard and scrolling have come to rest there. */

const margin = 12;
const quietMs = 200;
const leastMs = 350;
/**
 * Shorter than quietMs, so the scroll that follows a viewport change is asked for before the form
 * can count as at rest.
 */
const afterViewportMs = 150;
/**
 * Gives up after this time, even if the page never stops moving.
 */
const longestMs = 5000;
const framesAtRest = 6;

const cell = (): HTMLElement | null =>
  editorForm()?.querySelector<HTMLElement>('[data-pos-field="category_code"]') ?? null;

/** The heading of its section comes along. */
function reference(category: HTMLElement): HTMLElement {
  const title = $('#posEditorAdvancedTitle');
  // The heading counts only if it stands no lower than the category and its parent contains the
  // category; otherwise the category itself is measured.
  const isAbove = title && title.getBoundingClientRect().top <= category.getBoundingClientRect().top;
  return isAbove && title.parentElement?.contains(category) ? title : category;
}

/** How far the form still has to scroll. */
function distance(form: HTMLElement, category: HTMLElement): number {
  const head = form.querySelector('.pos-editor-head')?.getBoundingClientRect().bottom ?? 0;
  // The lowest of the three edges is the one that hides the form's content. With form and viewport
  // at 0, a head ending at 56 and the category at 300, the distance is 300 - 56 - 12 = 232; a
  // negative result means scrolling back up.
  const top = Math.max(form.getBoundingClientRect().top, shownViewport().top, head);
  return reference(category).getBoundingClientRect().top - top - margin;
}

function scrollToCategory(form: HTMLElement, category: HTMLElement): void {
  const delta = distance(form, category);
  // The jump is instant so that the next frames measure the final place and not a moving one.
  if (Math.abs(delta) > 2) form.scrollTo({ top: Math.max(0, form.scrollTop + delta), behavior: 'instant' });
}

function isAligned(form: HTMLElement, category: HTMLElement): boolean {
  const delta = distance(form, category);
  // Slightly wider than the 2 pixels that scrollToCategory leaves alone; were it narrower, a small
  // remainder would be scrolled for again and again without effect.
  if (Math.abs(delta) <= 3) return true;
  const left = form.scrollHeight - form.clientHeight - form.scrollTop;
  // A form at its end can't come closer and counts as aligned. With heights of 1200 and 800 and a
  // scrollTop of 399 only 1 pixel is left, so any remaining distance downwards is accepted.
  return delta > 0 ? left <= 2 : form.scrollTop <= 2;
}

const isInCategory = (element: HTMLElement): boolean =>
  editorForm()?.dataset.mode === 'edit' && cell()?.contains(element) === true;

function cancelOtherScrolling(): void {
  services.cancelPosEditorMobileAlignment();
  services.cancelPosEditorStepScroll();
}

interface Waiting {
  settled?: (() => void) | undefined;
  gaveUp?: (() => void) | undefined;
}

/** Watches frame by frame until nothing moves any more. Whatever the user does elsewhere ends it. */
class Alignment {
  /**
   * One abort removes all the listeners, and its signal also tells that the alignment is over.
   */
  readonly #ended = new AbortController();
  readonly #start = performance.now();
  readonly #latest = setTimeout(() => this.end(), longestMs);
  /**
   * A viewport that never moves is quiet from the start; only leastMs then holds the result back.
   */
  #viewportMoved = Number.NEGATIVE_INFINITY;
  #restingFrames = 0;
  #lastPlace = '';
  #frame = 0;
  #rescroll = 0;

  constructor(
    readonly element: HTMLElement,
    private readonly form: HTMLFormElement,
    private readonly category: HTMLElement,
    private readonly waiting: Waiting,
  ) {
    const { signal } = this.#ended;
    const end = (): void => this.end();
    const followViewport = (): void => this.#followViewport();
    for (const type of ['resize', 'scroll']) visualViewport?.addEventListener(type, followViewport, { signal });
    const endElsewhere = ({ target }: Event): void => {
      if (!(target instanceof Node && category.contains(target))) end();
    };
    // Listening in the capture phase notices the press even if an element inside the form stops
    // the event.
    form.addEventListener('pointerdown', endElsewhere, { capture: true, signal });
    element.addEventListener('blur', end, { signal });
    editorDialog()?.addEventListener('close', end, { signal });
    this.#scroll();
  }

  end(isSettled = false): void {
    if (this.#ended.signal.aborted) return;
    this.#ended.abort();
    // Cleared before the callbacks run, so that they may start a new alignment without its being
    // forgotten here.
    if (running === this) running = null;
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#rescroll);
    clearTimeout(this.#latest);
    if (isSettled) this.waiting.settled?.();
    else this.waiting.gaveUp?.();
  }

  /** In the next frame, if the user is still there. */
  #next(step: () => void): void {
    // Scrolling and watching share a single waiting frame: a scroll asked for by the viewport
    // replaces the watch step and leads back to it.
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => {
      const isThere = isEditorOpen() && isInCategory(this.element) && document.activeElement === this.element;
      if (isThere) step();
      else this.end();
    });
  }

  #scroll(): void {
    this.#next(() => {
      scrollToCategory(this.form, this.category);
      this.#watch();
    });
  }

  #watch(): void {
    this.#next(() => {
      if (!this.#isAtRest()) this.#watch();
      else if (isAligned(this.form, this.category)) this.end(true);
      else {
        // At rest in the wrong place, so the frames are counted anew after another scroll.
        this.#restingFrames = 0;
        this.#scroll();
      }
    });
  }

  #isAtRest(): boolean {
    const { top, height } = shownViewport();
    const numbers = [this.form.scrollTop, reference(this.category).getBoundingClientRect().top, height, top];
    // Rounded to half pixels, so that tiny differences don't count as movement: 100.1 and 100.2
    // both give 200.
    const place = numbers.map((number) => Math.round(number * 2)).join();
    this.#restingFrames = place === this.#lastPlace ? this.#restingFrames + 1 : 0;
    this.#lastPlace = place;
    const now = performance.now();
    const isQuiet = now - this.#viewportMoved > quietMs && now - this.#start > leastMs;
    return isQuiet && this.#restingFrames >= framesAtRest;
  }

  /** The keyboard opens in many small steps. */
  #followViewport(): void {
    this.#viewportMoved = performance.now();
    this.#restingFrames = 0;
    clearTimeout(this.#rescroll);
    // Each viewport event pushes the scroll back, so a run of quick steps leads to one scroll
    // after the last of them.
    this.#rescroll = window.setTimeout(() => this.#scroll(), afterViewportMs);
  }
}

let running: Alignment | null = null;

export const stopAligning = (): void => running?.end();

/** False for other fields: they are scrolled to as usual. */
export function alignPrimaryCategory(element: HTMLElement, settled?: () => void, gaveUp?: () => void): boolean {
  const [form, category] = [editorForm(), cell()];
  if (!form || !category || !isInCategory(element)) return false;
  // A repeated call without a callback leaves the running alignment alone. With one, a new
  // alignment is needed, because the callbacks are fixed when it is made; the former one then
  // gives up.
  if (!settled && running?.element === element) return true;
  cancelOtherScrolling();
  stopAligning();
  running = new Alignment(element, form, category, { settled, gaveUp });
  return true;
}

/** The step from the field before: the category is there at once. */
export function focusPrimaryCategoryFromNext(next: HTMLElement): boolean {
  const [form, category] = [editorForm(), cell()];
  const input = category?.querySelector<HTMLInputElement>('.android-category-picker-trigger');
  if (!form || !category || !isInCategory(next) || !input || input.disabled) return false;
  cancelOtherScrolling();
  // The form is moved first and the focus is set without scrolling, so the browser doesn't shift
  // the category again.
  scrollToCategory(form, category);
  input.focus({ preventScroll: true });
  return true;
}
