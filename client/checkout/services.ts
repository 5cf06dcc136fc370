import type { CurrencyTest } from '../core/services';

/** One product in the cart; the camera's scanner shows what it has just brought. */
export interface CheckoutLine {
  readonly name?: string;
  readonly barcode?: string;
  readonly specification?: string | number | null;
  readonly unit?: string;
  readonly unit_price_cents?: number;
  readonly quantity?: number;
}

export interface Checkout {
  open(): Promise<void>;
  /** False while something keeps the checkout open. */
  close(): boolean;
  /** Puts the product into the cart; null when there is none, or when nobody waits for it any more. */
  acceptBarcode?(
    code: string,
    options: { source: string; signal: AbortSignal | undefined; isCurrent: CurrencyTest },
  ): Promise<CheckoutLine | null>;
  /** Nothing may be added while the customer pays. */
  isPaymentBusy?(): boolean;
  /** Closes for a product that is looked up, and keeps the order; false while the customer pays. */
  suspendForProductLookup?(): boolean;
  /** Tells by a tone that a code was recognised. */
  scanFeedback?: { prepare(): boolean; play(): void };
}

declare global {
  interface Window {
    OutageCheckout?: Checkout;
  }
}
