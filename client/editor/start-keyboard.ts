/*
 * Connects the editor's focus, pointer and key handlers to the page and offers some of them to
 * other code through the services and the window. Offering comes first and happens even without a
 * form or dialog; listeners are bound only to the elements that exist. A key pressed inside the
 * dialog passes the window's and the body's capturing listeners, then the dialog's own, and last
 * the body's bubbling one, unless a handler stops it on the way.
 */
import { $ } from '../core/dom';
import { isAndroidApp } from '../core/host/mode';
import { editorDialog, editorForm } from '../core/navigation/product-editor';
import { provide } from '../core/services';
import { directRetailEditModeKey, saveDirectRetailEditMode, syncDirectRetailEditMode } from './cursor/direct-retail';
import { focusInitialPosEditorPrice } from './cursor/first-focus';
import { focusInitialNewPosEditorName } from './cursor/first-focus-new-product';
import { handlePosEditorBeforeInput, handlePosEditorOverwriteInput } from './cursor/input-method';
import { handlePosEditorFieldBlur, handlePosEditorFieldFocus, handlePosEditorKeyboard } from './cursor/keys';
import { movePosEditorFocusToNext } from './cursor/stepping';
import { bindProductNameField, updatePosProductNamePreview } from './form/name-preview';
import {
  armPosEditorNumericOverwrite,
  disarmPosEditorNumericOverwrite,
  maintainPosEditorNumericSelection,
  releaseFocusedNumber,
  selectClickedNumber,
  selectPosEditorFieldValue,
} from './numbers/overwrite';
import { revealPosEditorStep } from './scrolling/follow-row';
import { cancelPosEditorStepScroll } from './scrolling/guard';
import { keepCursorInView } from './scrolling/keep-in-view';
import { cancelPosEditorMobileAlignment } from './scrolling/keyboard';
import { applyPosEditorCellVisibility } from './shortcuts/hidden-cells';
import { applyPosShortcutSettings } from './shortcuts/hints';
import { bindShortcutSettings } from './shortcuts/settings';
import { guardEscape, handlePosEditorShortcut, handleWindowsPosEditorShortcut } from './shortcuts/shortcuts';
import { currentPosShortcutSettings, posShortcutStorageKey } from './shortcuts/store';
import { isDesktopPosShortcutEnvironment } from './surroundings';

/** The sign on the phone keyboard's Enter key. Some fields have theirs in the page. */
function refreshPosEnterKeyHints(): void {
  // These three are left out of the loop, so a hint set for them in the page is not overwritten.
  const ownHints = '[name="total_fee_percent"], [name="profit_percent"], [name="retail_price"]';
  const fields = `#posProductEditForm input:not(${ownHints})`;
  for (const field of document.querySelectorAll<HTMLInputElement>(fields)) {
    field.enterKeyHint = isAndroidApp() ? 'next' : 'enter';
  }
}

function bindFields(form: HTMLFormElement): void {
  // Capturing on the form runs this before any listener on the input itself. The end of a
  // composition is heard too, since text from an input method is settled only then.
  for (const type of ['input', 'compositionend']) form.addEventListener(type, handlePosEditorOverwriteInput, true);
  form.addEventListener('beforeinput', handlePosEditorBeforeInput);
  form.addEventListener('focusin', handlePosEditorFieldFocus);
  form.addEventListener('focusout', handlePosEditorFieldBlur);
  form.addEventListener('pointerdown', releaseFocusedNumber);
  form.addEventListener('click', selectClickedNumber);
  // The wrapper keeps the event from arriving as an argument.
  form.addEventListener('posproductloaded', () => applyPosEditorCellVisibility());
  // Bound to the document, so it runs for selection changes outside the form as well.
  document.addEventListener('selectionchange', maintainPosEditorNumericSelection);
}

function bindKeys(dialog: HTMLDialogElement): void {
  // Capturing on the window precedes the body and the fields; an event whose propagation is
  // stopped here reaches none of the listeners below.
  window.addEventListener('keydown', handleWindowsPosEditorShortcut, true);
  // The page's body hears the keys also when no field of the editor has the focus.
  document.body.addEventListener('keydown', guardEscape, true);
  // Passes the event alone, so `fromWindows` stays false and in the desktop shell this route
  // returns at once. There the window's listener calls the same handler with true.
  document.body.addEventListener('keydown', (event) => handlePosEditorShortcut(event));
  dialog.addEventListener('keydown', handlePosEditorKeyboard);
}

export function startEditorKeyboard(): void {
  provide({
    isDesktopPosShortcutEnvironment,
    currentPosShortcutSettings,
    applyPosShortcutSettings,
    posShortcutStorageKey,
    directRetailEditModeKey,
    syncDirectRetailEditMode,
    focusInitialPosEditorPrice,
    focusInitialNewPosEditorName,
    refreshPosEnterKeyHints,
    movePosEditorFocusToNext,
    updatePosProductNamePreview,
    revealPosEditorStep,
    cancelPosEditorMobileAlignment,
    cancelPosEditorStepScroll,
  });
  Object.assign(window, {
    selectPosEditorFieldValue,
    armPosEditorNumericOverwrite,
    disarmPosEditorNumericOverwrite,
  });
  const form = editorForm();
  const dialog = editorDialog();
  // Each binding adds its listeners once per call, and the wrapped ones would be doubled by a
  // second start.
  if (form) bindFields(form);
  if (dialog) bindKeys(dialog);
  keepCursorInView();
  bindProductNameField();
  bindShortcutSettings();
  $('#directRetailEditMode')?.addEventListener('change', () => void saveDirectRetailEditMode());
}
