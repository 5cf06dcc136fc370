import { $ } from '../../core/dom';
import { isNativeApp } from '../../core/host/mode';
import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { isPhoneLayout } from '../../ui/phone-layout';

/** The field for codes and names always listens to the scanner; the phone's keyboard comes only when it is touched. */

const entryField = (): HTMLInputElement | null => $('#outageBarcodeInput');
const isShowing = (): boolean => $('#outageCheckoutDialog[open]') !== null;
const isPhoneApp = (): boolean => navigator.userAgent.includes('VarnoAndroid/');

const isCovered = (): boolean => openDialogs().some((dialog) => dialog.id !== 'outageCheckoutDialog');

let keptInputMode: string | null = null;

/** Answers whether the field has the focus now. */
export function focusCheckoutEntry(): boolean {
  const field = entryField();
  const isCameraOn = window.VarnoBarcodeScanner?.isActive() === true;
  if (!field || field.disabled || field.readOnly || !isShowing() || document.hidden || isCameraOn) return false;
  // Looking for dialogs takes long on a page with thousands of elements, and where the cursor stands nothing covers it.
  if (document.activeElement !== field && isCovered()) return false;
  suppressEntryKeyboard();
  field.focus({ preventScroll: true });
  return document.activeElement === field;
}

/**
 * The next code belongs into the field, in place of a name that was looked for. In a phone's browser its keyboard would
 * open, and hide the order.
 */
export function returnToEntry(): void {
  if (isPhoneLayout() && !isNativeApp()) return;
  if (focusCheckoutEntry()) entryField()?.select();
}

export function suppressEntryKeyboard(): void {
  const field = entryField();
  if (!field || !isPhoneApp()) return;
  keptInputMode ??= field.inputMode;
  field.inputMode = 'none';
}

export function restoreEntryKeyboard(): void {
  const field = entryField();
  if (field && keptInputMode !== null) field.inputMode = keptInputMode;
  keptInputMode = null;
}

export function bindEntryKeyboard(): void {
  const field = entryField();
  field?.addEventListener('pointerdown', restoreEntryKeyboard);
  field?.addEventListener('blur', () => (isShowing() ? suppressEntryKeyboard() : restoreEntryKeyboard()));
}
