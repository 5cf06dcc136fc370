/*
 * Turns a payment code into a span that the style sheet fills with a picture, and publishes this
 * with the catalogue on `window`.
 */
import type { PaymentMethodEntry } from '../services';
import { isPaymentMethod, methods } from './catalogue';

const imageInfo = (code: string): PaymentMethodEntry | null => methods.find((method) => method.code === code) ?? null;

export function paymentIcon(code: string): HTMLSpanElement {
  const icon = document.createElement('span');
  // An unknown code gets a bare span without class, while `html` gives an empty string for it.
  if (!isPaymentMethod(code)) return icon;
  icon.className = `payment-icon payment-icon-${code}`;
  icon.dataset.paymentIcon = code;
  icon.ariaHidden = 'true';
  return icon;
}

export function publishPaymentIcons(): void {
  window.VarnoPaymentIcons = Object.freeze({
    methods,
    html: (code: string) => (isPaymentMethod(code) ? paymentIcon(code).outerHTML : ''),
    element: paymentIcon,
    imageInfo,
  });
}
