import type { CatalogDeleteReply, CategoryRecord } from '../../contract/catalog';
import type { InquiryRow } from '../../contract/inquiry';
import type { PosProductFields } from '../../contract/saving';
import type { Id } from '../../contract/values';
import type { CheckoutApi } from '../checkout/services';
import type { DraftRestorer } from '../saving/services';

/** The screen for changing many products at once. While it is active, the inquiry's table belongs to it. */
export interface BatchPriceWorkspace {
  isActive(): boolean;
  /** Closes it when it is open. */
  open(): void;
  close(): void;
  /** Its own search, in the inquiry's present mode. */
  search(): Promise<unknown>;
  refresh(): void;
  scan(opener: HTMLElement | null): Promise<void>;
  /** The code that a terminal's own scanner has read; false when the products are settled. */
  takeScan(code: string): boolean;
  /** Opens it with these products and chooses those with the barcodes; false, and nothing is open, when it can't. */
  openForProducts(products: readonly InquiryRow[], barcodes: readonly unknown[]): boolean;
  /** Opens the dialog for what is to change, with these prices and percentages filled in. */
  configureWithValues(
    values?: {
      readonly [field in 'retail_price' | 'cost_price' | 'total_fee_percent' | 'profit_percent']?: unknown;
    },
  ): Promise<void>;
}

/** A saved product whose code links its prices with those of others. */
export interface SavedSimilarCodeLink {
  code: string;
  /** Whose product it is: `usageScope` before the save. */
  scope: string;
  barcode: string;
  /** What the save said of the prices. */
  values: { readonly [name in 'retail_price' | 'cost_price' | 'total_fee_percent' | 'profit_percent']?: number | null };
}

/** The code that links the prices of similar products, as the editor shows it. */
export interface SimilarCode {
  /** Whose recently used codes these are. */
  usageScope(): string;
  recordUsed(code: string, scope?: string): void;
  /** Reads anew which codes were used last. */
  refreshRecent(): Promise<void>;
  /** Adds the code to the body of a save when it must be sent; throws when the field was never loaded. */
  applyTo(body: Partial<PosProductFields>): void;
  /** Updates the linked products; false when the user must look after them first. */
  afterSaved(saved: SavedSimilarCodeLink): Promise<boolean>;
  captureDraft(): DraftRestorer;
  /** Takes the code of a product that was opened from the phone's copy; with `kept` the field counts as changed. */
  loadVerifiedProduct(product: object, kept?: object): boolean;
  /** The editor turns to something else. */
  reset(): void;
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

/** A supplier's price list becomes the shop's prices. */
export interface PriceTableImport {
  /** Its page is on screen. */
  activate(): Promise<void> | void;
  /**
   * A number of the list as a plain decimal, null for a blank text; fails with what is wrong. "ar" is the format
   * 1.234,50, any other 1,234.50; with `isPlain` the text is the spreadsheet's own number.
   */
  parseNumber?(text: string, isPlain: boolean, format: string, allowsNegative?: boolean): string | null;
}

/** What goes with a list of categories. */
export interface CategorySettingsContext {
  /** Of the database; empty without one. */
  resource_id: Id;
  /** Said in the place of an empty list. */
  emptyMessage: string;
  /** The list is the shop's newest, and may be changed here. */
  current(): boolean;
  /** Reads the list anew, and renders it. */
  reload(): Promise<unknown>;
}

export interface CategorySettings {
  /** Never fails: it says itself what went wrong. */
  render(list: readonly CategoryRecord[], context: CategorySettingsContext): Promise<void>;
}

/** The record that a form is editing. */
export interface CatalogDeleteTarget {
  /** Names it in all databases. */
  key: string;
  name: string;
  /** What the request says, but for its id. */
  payload: Record<string, unknown>;
  /** It is still on screen. */
  current(): boolean;
}

export interface CatalogDeleteBinding {
  form: HTMLFormElement | null;
  kind: 'unit' | 'category';
  /** Where the outcome is told. */
  status: HTMLElement;
  /** Null when nothing may be deleted now. */
  read(): CatalogDeleteTarget | null;
  setBusy(isBusy: boolean): void;
  complete(reply: CatalogDeleteReply): unknown;
}

export interface CatalogDelete {
  bind(binding: CatalogDeleteBinding): HTMLButtonElement | undefined;
}

/** Both warnings before something is deleted. All texts must be there. */
export interface CatalogDeleteQuestion {
  /** A second question about the same isn't asked while the first is open. */
  key: string;
  kind_label: string;
  name: string;
  first_warning: string;
  final_warning: string;
}

export interface CatalogDeleteConfirmation {
  /** True only when both were confirmed, and what they are about is still the same. */
  confirm(question: CatalogDeleteQuestion, options: { isCurrent: () => boolean }): Promise<boolean>;
}

declare global {
  interface Window {
    VarnoCategorySettings?: CategorySettings;
    VarnoCatalogDelete?: CatalogDelete;
    VarnoCatalogDeleteConfirmation?: CatalogDeleteConfirmation;
    VarnoCategoryShortcuts?: CategoryShortcuts;
    VarnoSimilarCode?: SimilarCode;
    VarnoBatchPriceWorkspace?: BatchPriceWorkspace;
    LumatraPriceTableImport?: PriceTableImport;
  }
}

declare module '../core/services' {
  interface Services {
    /** Reads the category list of the catalogue anew, unless somebody has changed something there. */
    loadCatalogFoundation(): Promise<unknown>;
  }
}
