/*
 * Holds the editor's scroll positions while the cursor arrives at a field, and moves the form only
 * as far as that field needs. preservePosEditorStepScroll replaces the former guard with a new
 * one, or hands over to the row follower in the phone app. The guard answers scroll and resize
 * events by putting the old positions back, showing the field and remembering the result.
 * keepCursorInView covers the resizes that come when neither a guard nor a scheduled alignment is
 * at work.
 */
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { isPhoneLayout } from '../../ui/phone-layout';
import { editorCursor, isStepField } from '../form/focus-order';
import { followAndroidEditorRow, isAndroidEditorStepMotion } from './follow-row';
import { capturePosEditorStepScroll, type ScrollPosition, type StepScrollGuard, stepScroll } from './guard';
import { cancelPosEditorMobileAlignment, waitsForKeyboard } from './keyboard';
import { sumAround } from './price-sum';
import { distanceToShow, visibleSpan } from './rules';
import { betweenBars, scrollPosEditorStep, shownScreen, whenUserScrolls } from './screen';

const marginPx = 12;
const scrollKeys = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home']);

/** Scrolls the form by the least that shows the field, with its caption and what is worked out from it. */
export function ensurePosEditorFieldVisible(field: HTMLElement): void {
  const dialog = editorDialog();
  const form = editorForm();
  if (!dialog?.open || !form || document.activeElement !== field || !isPhoneLayout()) return;
  const boxes = [form.getBoundingClientRect(), dialog.getBoundingClientRect(), shownScreen(), betweenBars(form)];
  const visible = visibleSpan(boxes, marginPx);
  if (!visible) return;
  const cell = field.closest('.field') ?? field;
  // The whole price sum is shown where it fits; otherwise the field's cell, or the field itself
  // where it has none.
  scrollPosEditorStep(form, distanceToShow(sumAround(field, visible) ?? cell.getBoundingClientRect(), visible));
}

function putBack(positions: readonly ScrollPosition[]): void {
  for (const { element, top, left } of positions) {
    // Instant, because the field is measured right after this and a smooth scroll would still be
    // under way.
    if (element.scrollTop !== top || element.scrollLeft !== left) element.scrollTo({ top, left, behavior: 'instant' });
  }
}

function holdStepScroll(dialog: HTMLDialogElement, field: HTMLElement, positions: ScrollPosition[]): StepScrollGuard {
  const ended = new AbortController();
  const { signal } = ended;
  let held = positions;
  let arrived = false;

  const guard: StepScrollGuard = { field, cancel, restore, positions: () => held };
  const frame = requestAnimationFrame(restore);

  function cancel(): void {
    ended.abort();
    cancelAnimationFrame(frame);
    if (stepScroll.guard === guard) stepScroll.guard = null;
  }

  function restore(): void {
    if (stepScroll.guard !== guard) return;
    const hasFocus = document.activeElement === field;
    // Before the focus has arrived its absence means only waiting; afterwards it means that the
    // user has left the field.
    if (!dialog.open || (arrived && !hasFocus)) {
      cancel();
      return;
    }
    if (!hasFocus) return;
    arrived = true;
    // The order matters. If 300 was held and the browser jumped to 450, the form goes back to 300,
    // moves by perhaps 24 for the field, and 324 is held. The scroll event that this causes then
    // finds nothing left to move.
    putBack(held);
    ensurePosEditorFieldVisible(field);
    held = capturePosEditorStepScroll();
  }

  for (const { element } of positions) {
    // Scrolling of the page itself is reported on the document, not on its scrolling element.
    const scroller = element === document.scrollingElement ? document : element;
    scroller.addEventListener('scroll', restore, { signal });
  }
  visualViewport?.addEventListener('resize', restore, { signal });
  visualViewport?.addEventListener('scroll', restore, { signal });
  dialog.addEventListener('close', cancel, { signal });
  dialog.addEventListener('keydown', ({ key }) => scrollKeys.has(key) && cancel(), { capture: true, signal });
  whenUserScrolls(dialog, signal, cancel);
  return guard;
}

/**
 * Browser and keyboard scroll on their own account when the cursor arrives at a field. Until the user scrolls, the editor
 * is put back to where it was each time, and moves only as far as the field needs.
 */
export function preservePosEditorStepScroll(field: HTMLElement, positions = capturePosEditorStepScroll()): void {
  if (isAndroidEditorStepMotion()) {
    const focused = document.activeElement instanceof HTMLElement ? document.activeElement : null;
    // If the field has the focus already, the field left behind is the last one the editor
    // remembers; otherwise it is the one still focused.
    followAndroidEditorRow(field, focused === field ? editorCursor.last : focused);
    return;
  }
  const dialog = editorDialog();
  stepScroll.guard?.cancel();
  cancelPosEditorMobileAlignment();
  // The guard is in place before its first frame runs; restore does nothing for a guard that isn't
  // the current one.
  if (dialog) stepScroll.guard = holdStepScroll(dialog, field, positions);
}

/** The phone's keyboard also opens late, and again after it was put away. */
export function keepCursorInView(): void {
  visualViewport?.addEventListener('resize', () => {
    const { activeElement: field } = document;
    if (!stepScroll.guard && !waitsForKeyboard() && isStepField(field)) ensurePosEditorFieldVisible(field);
  });
}
