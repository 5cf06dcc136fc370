/*
 * Handles the keyboard around the product inquiry: F1 to F3 switch the search mode, and stray
 * scanner input is kept out of the product editor. The second part relies on a deadline in the
 * shared state, measured on the clock of performance.now().
 */
import type { InquirySearchMode } from '../../inquiry/services';
import { $, supplierDialogOpen } from '../dom';
import { isSunmiHandheldMode } from '../host/mode';
import { showFailure } from '../requests/show-failure';
import { services } from '../services';
import { state } from '../state';
import { editorForm } from './product-editor';
import { isPanelShown } from './shown-area';

const searchModes: Partial<Record<string, InquirySearchMode>> = { F1: 'barcode', F2: 'keyword', F3: 'internal' };

/** The scanner types each character within this time after the one before. */
const scannerPauseMs = 200;

/**
 * An element under display: none has no boxes, but one with hidden visibility keeps them, so both
 * are tested.
 */
function isVisible(element: Element): boolean {
  return element.getClientRects().length > 0 && getComputedStyle(element).visibility !== 'hidden';
}

/**
 * An open dialog blocks the keys only while it is visible.
 */
function inquiryTakesKeys(event: KeyboardEvent): boolean {
  const panel = $('#priceSearch');
  const target = event.target instanceof Element ? event.target : null;
  const dialogs = document.querySelectorAll('dialog[open], [role="dialog"][aria-modal="true"]');
  return (
    panel !== null &&
    isPanelShown('priceSearch') &&
    isVisible(panel) &&
    !panel.closest('[inert], [hidden], [aria-hidden="true"]') &&
    !target?.closest('[data-pos-shortcut-capture]') &&
    ![...dialogs].some(isVisible) &&
    !supplierDialogOpen()
  );
}

/** F1 to F3 choose how the inquiry searches. */
export function handleInquiryShortcutKey(event: KeyboardEvent): void {
  const mode = searchModes[event.key];
  // Key code 229 marks a key that an input method is still handling.
  if (!mode || event.defaultPrevented || event.isComposing || event.keyCode === 229) return;
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || event.repeat) return;
  if (!inquiryTakesKeys(event)) return;
  // Comes after all tests, so that elsewhere the browser keeps its own use of these keys.
  event.preventDefault();
  try {
    services.setInquirySearchMode(mode, { resetCategory: true })?.scrollIntoView({ block: 'nearest' });
  } catch (error) {
    showFailure(error);
  }
}

/** Keeps the rest of a barcode that a terminal's own scanner types out of the product that the scan has opened. */
export function guardSunmiProductEditorInput(event: Event): void {
  if (isSunmiHandheldMode()) return;
  const now = performance.now();
  if (now >= (state.sunmiHardwareInputUntil ?? 0)) return;
  const isEnter = event instanceof KeyboardEvent && event.key === 'Enter';
  const isText = event instanceof InputEvent && event.inputType.startsWith('insert');
  if (!isEnter && !isText) return;
  // Each swallowed key can extend the deadline but never shorten it: with 1000 set, a key at 900
  // moves it to 1100, one at 700 leaves it.
  state.sunmiHardwareInputUntil = Math.max(state.sunmiHardwareInputUntil ?? 0, now + scannerPauseMs);
  event.preventDefault();
  event.stopPropagation();
}

export function startInquiryKeys(): void {
  document.addEventListener('keydown', handleInquiryShortcutKey);
  const form = editorForm();
  // Capturing lets the guard act before the fields' own listeners. Enter is caught at keydown,
  // text at beforeinput.
  for (const type of ['keydown', 'beforeinput']) form?.addEventListener(type, guardSunmiProductEditorInput, true);
}
