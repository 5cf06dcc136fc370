/*
 * Moves the cursor from one field to the next if that can be written in, and otherwise passes an
 * End key press on from the old field. The keyboard is asked for only when the focus has reached
 * another writable field.
 */
import { showNativeKeyboard } from '../../core/host/keyboard';
import { services } from '../../core/services';
import { isReady, shown } from '../supplier-groups/shown';

/** Enter on the phone: from the supplier to the code, to the name, and on through the editor. */

const isWritable = (field: Element | null): field is HTMLInputElement | HTMLTextAreaElement =>
  (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) &&
  field.isConnected &&
  !field.disabled &&
  !field.readOnly;

export function stepTo(next: HTMLElement | null, from: HTMLInputElement): void {
  if (!isReady(shown.state) || !isWritable(from) || document.activeElement !== from) return;
  if (isWritable(next)) {
    next.focus({ preventScroll: true });
    services.revealPosEditorStep(next, from);
  } else from.dispatchEvent(new KeyboardEvent('keydown', { key: 'End', code: 'End', bubbles: true, cancelable: true }));
  // Listeners of the End key have run by the time dispatchEvent returns, so a focus that they
  // moved is seen here as well.
  const { activeElement: arrived } = document;
  if (arrived !== from && isWritable(arrived)) showNativeKeyboard(arrived.name || arrived.id);
}
