export interface Checkout {
  open(): Promise<void>;
  /** False while something keeps the checkout open. */
  close(): boolean;
  /** Tells by a tone that a code was recognised. */
  scanFeedback?: { prepare(): boolean; play(): void };
}

declare global {
  interface Window {
    OutageCheckout?: Checkout;
  }
}
