/*
 * Puts the quantity tier and scale label functions on window as frozen objects, for scripts that
 * reach them as globals instead of importing them. Neither global is set here until its publishing
 * function has been called.
 */
import { calculate, mixedTotalsMinor, quantityTotalMinor } from './quantity-tiers';
import { hasValidEan13CheckDigit, parse255NoDecimal } from './scale-label';

declare global {
  interface Window {
    /** What a number of pieces costs under quantity tiers, as the till charges it. */
    VarnoQuantityTierPreview?: {
      readonly calculate: typeof calculate;
      readonly quantityTotalMinor: typeof quantityTotalMinor;
      readonly mixedTotalsMinor: typeof mixedTotalsMinor;
    };
  }
}

export function publishQuantityTiers(): void {
  window.VarnoQuantityTierPreview = Object.freeze({ calculate, quantityTotalMinor, mixedTotalsMinor });
}

export function publishScaleLabels(): void {
  window.VarnoScaleBarcode = Object.freeze({ hasValidEan13CheckDigit, parse255NoDecimal });
}
