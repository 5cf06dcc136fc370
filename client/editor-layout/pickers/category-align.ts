import { $ } from '../../core/dom';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { shownViewport } from './dropdowns';

/** Brings the category to the top of the form, and waits until keyboard and scrolling have come to rest there. */

const margin = 12;
const quietMs = 200;
const leastMs = 350;
const afterViewportMs = 150;
const longestMs = 5000;
const restingFrames = 6;

let running: { element: HTMLElement; ended: AbortController } | null = null;

const cell = (): HTMLElement | null =>
  editorForm()?.querySelector<HTMLElement>('[data-pos-field="category_code"]') ?? null;

export function stopAligning(): void {
  running?.ended.abort();
  running = null;
}

/** The heading of its section comes along. */
function reference(category: HTMLElement): HTMLElement {
  const title = $('#posEditorAdvancedTitle');
  const isAbove = title && title.getBoundingClientRect().top <= category.getBoundingClientRect().top;
  return isAbove && title.parentElement?.contains(category) ? title : category;
}

/** How far the form still has to scroll. */
function distance(form: HTMLElement, category: HTMLElement): number {
  const head = form.querySelector('.pos-editor-head')?.getBoundingClientRect().bottom ?? 0;
  const top = Math.max(form.getBoundingClientRect().top, shownViewport().top, head);
  return reference(category).getBoundingClientRect().top - top - margin;
}

function scrollToCategory(form: HTMLElement, category: HTMLElement): void {
  const delta = distance(form, category);
  if (Math.abs(delta) > 2) form.scrollTo({ top: Math.max(0, form.scrollTop + delta), behavior: 'instant' });
}

function isAligned(form: HTMLElement, category: HTMLElement): boolean {
  const delta = distance(form, category);
  if (Math.abs(delta) <= 3) return true;
  const left = form.scrollHeight - form.clientHeight - form.scrollTop;
  return delta > 0 ? left <= 2 : form.scrollTop <= 2;
}

const isInCategory = (element: HTMLElement): boolean =>
  editorForm()?.dataset.mode === 'edit' && cell()?.contains(element) === true;

function cancelOtherScrolling(): void {
  services.cancelPosEditorMobileAlignment();
  services.cancelPosEditorStepScroll();
}

/** False for other fields: they are scrolled to as usual. */
export function alignPrimaryCategory(element: HTMLElement, settled?: () => void, gaveUp?: () => void): boolean {
  const [form, category, dialog] = [editorForm(), cell(), editorDialog()];
  if (!form || !category || !dialog || !isInCategory(element)) return false;
  if (!settled && running?.element === element) return true;
  cancelOtherScrolling();
  stopAligning();
  const ended = new AbortController();
  const { signal } = ended;
  running = { element, ended };
  const start = performance.now();
  let lastActivity = Number.NEGATIVE_INFINITY;
  let isSettled = false;
  let [resting, lastPlace, frame, rescroll] = [0, '', 0, 0];

  const scroll = (): void => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => {
      if (!isValid()) return stopAligning();
      scrollToCategory(form, category);
      watch();
    });
  };
  const isValid = (): boolean => dialog.open && isInCategory(element) && document.activeElement === element;
  const watch = (): void => {
    frame = requestAnimationFrame(() => {
      if (!isValid()) return stopAligning();
      const { top, height } = shownViewport();
      const numbers = [form.scrollTop, reference(category).getBoundingClientRect().top, height, top];
      const place = numbers.map((number) => Math.round(number * 2)).join();
      resting = place === lastPlace ? resting + 1 : 0;
      lastPlace = place;
      const now = performance.now();
      if (resting < restingFrames || now - lastActivity <= quietMs || now - start <= leastMs) return watch();
      if (!isAligned(form, category)) {
        [resting, lastPlace] = [0, ''];
        return scroll();
      }
      isSettled = true;
      stopAligning();
      settled?.();
    });
  };
  const viewportChanged = (): void => {
    lastActivity = performance.now();
    resting = 0;
    clearTimeout(rescroll);
    rescroll = window.setTimeout(scroll, afterViewportMs);
  };
  const latest = setTimeout(stopAligning, longestMs);
  signal.addEventListener('abort', () => {
    if (!isSettled) gaveUp?.();
    cancelAnimationFrame(frame);
    clearTimeout(rescroll);
    clearTimeout(latest);
  });
  for (const type of ['resize', 'scroll']) visualViewport?.addEventListener(type, viewportChanged, { signal });
  form.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (!(target instanceof Node && category.contains(target))) stopAligning();
    },
    { capture: true, signal },
  );
  element.addEventListener('blur', stopAligning, { signal });
  dialog.addEventListener('close', stopAligning, { signal });
  scroll();
  return true;
}

/** The step from the field before: the category is there at once. */
export function focusPrimaryCategoryFromNext(next: HTMLElement): boolean {
  const [form, category] = [editorForm(), cell()];
  const input = category?.querySelector<HTMLInputElement>('.android-category-picker-trigger');
  if (!form || !category || !isInCategory(next) || !input || input.disabled) return false;
  cancelOtherScrolling();
  scrollToCategory(form, category);
  input.focus({ preventScroll: true });
  return true;
}
