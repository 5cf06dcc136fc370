import type { PosProductFields } from '../../contract/saving';
import type { CheckoutApi } from '../checkout/services';
import type { DraftRestorer } from '../saving/services';

/** The screen for changing many prices at once. While it is active, the inquiry's table belongs to it. */
export interface BatchPriceWorkspace {
  isActive(): boolean;
  /** Its own search, in the inquiry's present mode. */
  search(): Promise<unknown>;
  refresh(): void;
}

/** The code that links the prices of similar products, as the editor shows it. */
export interface SimilarCode {
  /** Whose recently used codes these are. */
  usageScope(): string;
  recordUsed(code: string, scope?: string): void;
  /** Adds the code to the body of a save when it must be sent; throws when the field was never loaded. */
  applyTo(body: Partial<PosProductFields>): void;
  /** Updates the linked products; false when the user must look after them first. */
  afterSaved(saved: {
    code: string;
    scope: string;
    barcode: string;
    values: Partial<Record<'retail_price' | 'cost_price' | 'total_fee_percent' | 'profit_percent', number>>;
  }): Promise<boolean>;
  captureDraft(): DraftRestorer;
  /** Takes the code of a product that was opened from the phone's copy; with `kept` the field counts as changed. */
  loadVerifiedProduct(product: object, kept?: object): boolean;
}

/** What was typed as an amount and a category's key: "3+150A" is three pieces at 150 pesos. */
export interface CheckoutCategoryShortcut {
  name: string;
  category_id: number;
  quantity: number;
  unit_price_cents: number;
  source: string;
}

export interface CategoryShortcuts {
  /** Null when the text ends in no category's key; fails with a message when only the rest of it is wrong. */
  parse(text: string, entries?: readonly object[]): CheckoutCategoryShortcut | null;
  /** Reads the keys for the till. Never fails. */
  refreshCheckout(api: CheckoutApi, scope: () => string): Promise<void>;
  /** As `parse`, with the keys that were read for this scope. */
  parseCheckout(text: string, scope: string): CheckoutCategoryShortcut | null;
}

declare global {
  interface Window {
    VarnoCategoryShortcuts?: CategoryShortcuts;
    VarnoSimilarCode?: SimilarCode;
    VarnoBatchPriceWorkspace?: BatchPriceWorkspace;
    LumatraPriceTableImport?: { activate(): Promise<void> | void };
  }
}

declare module '../core/services' {
  interface Services {
    /** Reads the category list of the catalogue anew. */
    loadCatalogFoundation(): Promise<void>;
  }
}
