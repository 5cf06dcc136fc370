/*
 * Keeps the focused field of the product editor in view in the phone app, where
 * revealPosEditorStep hands over to followAndroidEditorRow; elsewhere the browser scrolls the
 * field in. A follower first ends the former guard and any scheduled keyboard alignment, then
 * takes the one place in stepScroll. Resizes ask for an update in the next animation frame, which
 * measures everything anew and scrolls only when the field's place has changed.
 */
import { isAndroidApp } from '../../core/host/mode';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { prefersReducedMotion } from '../../ui/motion/preference';
import { capturePosEditorStepScroll, type StepScrollGuard, stepScroll } from './guard';
import { cancelPosEditorMobileAlignment } from './keyboard';
import { distanceToFollow, visibleSpan } from './rules';
import { betweenBars, scrollPosEditorStep, shownScreen, whenUserScrolls } from './screen';

const sameRowPx = 8;
const screenMarginPx = 12;
const scrollerMarginPx = 8;

/** In the phone app the editor follows the cursor from row to row. */
export const isAndroidEditorStepMotion = isAndroidApp;

/**
 * Takes the nearest ancestor that can scroll and whose content is more than 1 px higher than its
 * box, so that a rounding difference doesn't count as room to scroll.
 */
function scrollerOf(field: HTMLElement): HTMLElement | null {
  let element = field.parentElement;
  while (element && element !== document.body) {
    const scrolls = ['auto', 'scroll', 'overlay'].includes(getComputedStyle(element).overflowY);
    if (scrolls && element.scrollHeight > element.clientHeight + 1) return element;
    element = element.parentElement;
  }
  return null;
}

function stand(field: HTMLElement, previous: HTMLElement | null): boolean {
  if (!previous || previous === field || !editorForm()?.contains(previous)) return false;
  return Math.abs(previous.getBoundingClientRect().top - field.getBoundingClientRect().top) < sameRowPx;
}

/** Follows the field while keyboard and window change their size, until it loses the focus or the user scrolls. */
export function followAndroidEditorRow(field: HTMLElement, previous: HTMLElement | null): void {
  const dialog = editorDialog();
  const form = editorForm();
  if (!dialog?.open || !form?.contains(field)) return;
  stepScroll.guard?.cancel();
  cancelPosEditorMobileAlignment();

  // Measured once, before this follower scrolls anything; later updates keep the answer.
  const isSameRow = stand(field, previous);
  const ended = new AbortController();
  const { signal } = ended;
  let frame = 0;
  let lastPlace = '';

  const guard: StepScrollGuard = {
    field,
    restore: () => {
      // Resizes that come before the next frame share one update, which sets frame back to 0 so
      // that a later resize can ask again.
      frame ||= requestAnimationFrame(update);
    },
    cancel: () => {
      ended.abort();
      cancelAnimationFrame(frame);
      // A newer guard may hold the place by now and must keep it.
      if (stepScroll.guard === guard) stepScroll.guard = null;
    },
    positions: capturePosEditorStepScroll,
  };

  function update(): void {
    frame = 0;
    if (!dialog?.open || !form || document.activeElement !== field) {
      guard.cancel();
      return;
    }
    const screen = visibleSpan([shownScreen(), dialog.getBoundingClientRect(), betweenBars(form)], screenMarginPx);
    const scroller = scrollerOf(field);
    if (!screen || !scroller) {
      field.scrollIntoView({ block: isSameRow ? 'nearest' : 'center', inline: 'nearest' });
      return;
    }
    const { top, bottom } = scroller.getBoundingClientRect();
    // The margin is 0 because both spans have been narrowed already.
    const visible = visibleSpan([screen, { top: top + scrollerMarginPx, bottom: bottom - scrollerMarginPx }], 0);
    if (!visible) {
      field.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      return;
    }
    const box = field.getBoundingClientRect();
    // Our own scrolling doesn't change this: only what moves the field within the page or resizes the screen does.
    const place = [visible.top, visible.bottom, box.top + scroller.scrollTop, box.height].map(Math.round).join('/');
    // A scroll of 40 px lowers box.top by 40 and raises scrollTop by 40, so the sum stays and a
    // smooth scroll under way isn't started again.
    if (place === lastPlace) return;
    lastPlace = place;
    const behavior = prefersReducedMotion() ? 'instant' : 'smooth';
    // With 100 to 500 visible, a field at 450 to 490 scrolls by 188 in a new row and by 0 in the
    // same row.
    scrollPosEditorStep(scroller, distanceToFollow(box, visible, isSameRow), behavior);
  }

  stepScroll.guard = guard;
  visualViewport?.addEventListener('resize', guard.restore, { signal });
  window.addEventListener('resize', guard.restore, { signal });
  field.addEventListener('blur', guard.cancel, { signal });
  dialog.addEventListener('close', guard.cancel, { signal });
  whenUserScrolls(dialog, signal, guard.cancel);
  guard.restore();
}

/** Brings the field that has just received the cursor into view. */
export function revealPosEditorStep(field: HTMLElement, previous: HTMLElement | null = null): void {
  // Without the focus the first update would cancel the follower before it scrolled.
  if (isAndroidEditorStepMotion() && document.activeElement === field) followAndroidEditorRow(field, previous);
  else field.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}
