/*
 * Puts the card reader's mount function on window in a frozen object, once
 * publishPaymentTerminalLinks is called.
 */
import type { PaymentTerminalLinks } from '../services';
import { mountCardReader } from './link';

export function publishPaymentTerminalLinks(): void {
  window.VarnoPaymentTerminalLinks = Object.freeze<PaymentTerminalLinks>({ mount: mountCardReader });
}
