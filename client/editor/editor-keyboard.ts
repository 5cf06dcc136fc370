/*
 * Connects the editor's keyboard handling to the page. Startup first hands functions to the shared
 * services and to window, then attaches the listeners to the form, the dialog, the body, the
 * document and the window. What a key does is decided in the imported modules; the element and the
 * phase chosen here decide in which order their handlers see it.
 */
import { $ } from '../core/dom';
import { provide } from '../core/services';
import { isAndroidApp } from '../ui/app-host';
import { directRetailEditModeKey, saveDirectRetailEditMode, syncDirectRetailEditMode } from './direct-retail-switch';
import { handlePosEditorFieldBlur, handlePosEditorFieldFocus, handlePosEditorKeyboard } from './editor-keys';
import { editorDialog, editorForm, isDesktopPosShortcutEnvironment } from './editor-keys-page';
import { focusInitialPosEditorPrice } from './first-focus';
import { focusInitialNewPosEditorName } from './first-focus-new-product';
import { applyPosEditorCellVisibility } from './hidden-cells';
import { handlePosEditorBeforeInput, handlePosEditorOverwriteInput } from './input-method';
import {
  armPosEditorNumericOverwrite,
  disarmPosEditorNumericOverwrite,
  maintainPosEditorNumericSelection,
  releaseFocusedNumber,
  selectPosEditorFieldValue,
} from './numeric-overwrite';
import { bindProductNameField, updatePosProductNamePreview } from './product-name-field';
import { cancelPosEditorStepScroll } from './scroll-keeping-guard';
import { cancelPosEditorMobileAlignment } from './scroll-keeping-keyboard';
import { revealPosEditorStep } from './scroll-keeping-rows';
import { bindShortcutSettings } from './shortcut-settings';
import { guardEscape, handlePosEditorShortcut, handleWindowsPosEditorShortcut } from './shortcuts';
import { applyPosShortcutSettings } from './shortcuts-hints';
import { currentPosShortcutSettings, posShortcutStorageKey } from './shortcuts-store';
import { movePosEditorFocusToNext } from './stepping';

/** The sign on the phone keyboard's Enter key. The name and the percentages have theirs in the page. */
function refreshPosEnterKeyHints(): void {
  const fields = '#posProductEditForm input:not([name="total_fee_percent"], [name="profit_percent"])';
  // The fields are looked up at each call, so a later call also reaches inputs added since.
  for (const field of document.querySelectorAll<HTMLInputElement>(fields)) {
    field.enterKeyHint = isAndroidApp() ? 'next' : 'enter';
  }
}

function bindFields(form: HTMLFormElement): void {
  // Listening in the capture phase puts this handler before listeners on the fields themselves.
  // The end of a composition is heard too, as input methods deliver their finished text with it.
  for (const type of ['input', 'compositionend']) form.addEventListener(type, handlePosEditorOverwriteInput, true);
  form.addEventListener('beforeinput', handlePosEditorBeforeInput);
  // Unlike focus and blur, focusin and focusout bubble, so one listener on the form serves its
  // fields.
  form.addEventListener('focusin', handlePosEditorFieldFocus);
  form.addEventListener('focusout', handlePosEditorFieldBlur);
  form.addEventListener('pointerdown', releaseFocusedNumber);
  form.addEventListener('posproductloaded', () => applyPosEditorCellVisibility());
  // Standing on the document, this also hears selections made outside the form.
  document.addEventListener('selectionchange', maintainPosEditorNumericSelection);
}

function bindKeys(dialog: HTMLDialogElement): void {
  // The order of these lines isn't the order of the handlers. A key pressed in a field of the
  // dialog passes the window first, then guardEscape on its way down, then handlePosEditorKeyboard
  // on the dialog, and handlePosEditorShortcut last on its way up. A handler that stops the event
  // keeps it from those after it.
  window.addEventListener('keydown', handleWindowsPosEditorShortcut, true);
  // The page's body hears the keys also when no field of the editor has the focus.
  document.body.addEventListener('keydown', guardEscape, true);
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
  // As properties of window these can be called by scripts that import nothing.
  Object.assign(window, {
    selectPosEditorFieldValue,
    armPosEditorNumericOverwrite,
    disarmPosEditorNumericOverwrite,
  });
  // The form and the dialog are looked up once, and their listeners stay with these elements.
  // Should this run twice, the browser would ignore the named handlers that are already there but
  // add the arrow functions again.
  const form = editorForm();
  const dialog = editorDialog();
  if (form) bindFields(form);
  if (dialog) bindKeys(dialog);
  bindProductNameField();
  bindShortcutSettings();
  $('#directRetailEditMode')?.addEventListener('change', saveDirectRetailEditMode);
}
