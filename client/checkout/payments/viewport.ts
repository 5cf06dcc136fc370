/*
 * Fits the open payment dialog to the visible part of the screen by setting a class and two style
 * properties. Watching starts once the dialog is open and refits it when the visible height or the
 * focus changes; releasing ends that and takes the styles away.
 */
import { $ } from '../../core/dom';
import { followVisibleHeight, visibleHeight } from '../session/phone-keyboard';

/** The payment dialog stays within what can be seen, also while the phone's keyboard covers half of the screen. */

const compactHeight = 300;
const edge = 4;
/** As on the till behind it. */
const phone = '(max-width: 760px)';

const paymentDialog = (): HTMLDialogElement | null => $('#outagePaymentDialog');

export function fitPaymentDialog(): void {
  const dialog = paymentDialog();
  if (!dialog?.open) return;
  const height = visibleHeight();
  // An offset of 120 gives 124; a negative one never gets above the edge of 4.
  const top = Math.max(edge, Math.round(visualViewport?.offsetTop ?? 0) + edge);
  dialog.classList.toggle('outage-payment-compact', height <= compactHeight);
  dialog.style.setProperty('--outage-payment-dialog-top', `${top}px`);
  // The edge is left free above and below: 500 visible leaves 492.
  dialog.style.setProperty('--outage-payment-dialog-max-height', `${Math.max(1, height - 2 * edge)}px`);
  // Waits for the next frame, so the field is measured with the new size applied.
  if (matchMedia(phone).matches) requestAnimationFrame(showFocusedField);
}

function showFocusedField(): void {
  const body = $('.outage-payment-body');
  const field = document.activeElement;
  if (!body || !(field instanceof HTMLInputElement) || !body.contains(field)) return;
  const [outer, inner] = [body.getBoundingClientRect(), field.getBoundingClientRect()];
  // A field ending at 510 in a body ending at 500 scrolls by 14, which includes the edge.
  if (inner.bottom > outer.bottom - edge) body.scrollTop += inner.bottom - outer.bottom + edge;
  else if (inner.top < outer.top + edge) body.scrollTop -= outer.top - inner.top + edge;
}

let watching: AbortController | null = null;

export function watchPaymentViewport(): void {
  // Ends an earlier watch, so listeners don't pile up.
  watching?.abort();
  watching = new AbortController();
  const { signal } = watching;
  followVisibleHeight(fitPaymentDialog, signal);
  paymentDialog()?.addEventListener('focusin', fitPaymentDialog, { signal });
  fitPaymentDialog();
}

export function releasePaymentViewport(): void {
  watching?.abort();
  watching = null;
  const dialog = paymentDialog();
  dialog?.classList.remove('outage-payment-compact');
  dialog?.style.removeProperty('--outage-payment-dialog-top');
  dialog?.style.removeProperty('--outage-payment-dialog-max-height');
}
