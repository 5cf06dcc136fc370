/*
 * Scrolls the form once so that a price field, with its whole sum where that fits, stands above
 * the phone's keyboard. Scheduling replaces an earlier wait, and each resize of the visual
 * viewport starts the wait anew.
 */
import { editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { isPhoneLayout } from '../../ui/phone-layout';
import { sumAround } from './price-sum';
import { visibleSpan } from './rules';
import { betweenBars, scrollPosEditorStep, shownScreen } from './screen';

/** Brings the first price above the phone's keyboard, once that has come to rest. */

const quietMs = 160;
/**
 * Counts only until the first resize: with resizes every 80 ms from 0 to 560 ms, the alignment is
 * due at 720 ms.
 */
const latestMs = 520;
const latestWithoutViewportMs = 320;
const marginPx = 20;

let pending: AbortController | null = null;

export const waitsForKeyboard = (): boolean => pending !== null;

export function cancelPosEditorMobileAlignment(): void {
  pending?.abort();
  pending = null;
}

function alignPosEditorForMobilePriceKeyboard(field: HTMLElement): void {
  const form = editorForm();
  // Checked again because the user may have moved on during the wait.
  if (!form || !isEditorOpen() || document.activeElement !== field || !isPhoneLayout()) return;
  const visible = visibleSpan([shownScreen(), betweenBars(form)], marginPx);
  if (!visible) return;
  const { bottom } = sumAround(field, visible) ?? field.getBoundingClientRect();
  // Only ever scrolls down: a lower edge at 620 with 580 visible gives 40, one at 500 gives 0.
  scrollPosEditorStep(form, Math.max(0, bottom - visible.bottom));
}

export function schedulePosEditorMobileAlignment(field: HTMLElement): void {
  cancelPosEditorMobileAlignment();
  if (!isPhoneLayout()) return;
  const own = new AbortController();
  pending = own;
  const run = (): void => {
    if (pending === own) cancelPosEditorMobileAlignment();
    requestAnimationFrame(() => alignPosEditorForMobilePriceKeyboard(field));
  };
  let timer = setTimeout(run, visualViewport ? latestMs : latestWithoutViewportMs);
  // Reads timer when the abort comes, so it clears the latest one that wait has set.
  own.signal.addEventListener('abort', () => clearTimeout(timer));
  const wait = (): void => {
    clearTimeout(timer);
    timer = setTimeout(run, quietMs);
  };
  visualViewport?.addEventListener('resize', wait, { signal: own.signal });
}
