import type { Id } from './values';

/** A wholesaler's price list as a PDF, and what was read from it. */
export interface PdfCatalog {
  id: Id;
  name: string;
  region: string;
  template: string;
  status: 'parsing' | 'ready' | 'failed';
  pages_read: number;
  /** Null until the file has been opened. */
  page_count: number | null;
  item_count: number;
  /** Articles whose code stands for a product of the shop. */
  matched_count: number;
  unbound_count: number;
  /** Lines that look like articles and couldn't be read, the first of them with their text. */
  unread_count: number;
  unread_lines: { page: number; text: string }[];
  /** "2026-12-31" */
  valid_from: string | null;
  valid_to: string | null;
  tax_mode: TaxMode;
  /** A fraction: 0.21 is 21 %. */
  tax_rate: number;
  /** Its prices are those that the analysis shows for the region, as far as its codes are bound. */
  is_offered: boolean;
  error: string | null;
}

export type TaxMode = 'unknown' | 'included' | 'excluded';

/** Answers the upload, which is a form with `template`, `region`, `valid_from`, `valid_to`, `supplier` and `file`. */
export interface PdfUploaded {
  id: Id;
  already_imported: boolean;
}

/** Sent to `…/pricing`. */
export interface PdfPricing {
  tax_mode: Exclude<TaxMode, 'unknown'>;
  tax_rate: number;
}

/** An article whose code stands for no product of the shop yet. */
export interface PdfItem {
  page: number;
  code: string;
  name: string;
  /** What further columns say of it. */
  detail: string;
  status: string;
  /** Both together are what a product of the shop is looked for by. */
  search_name: string;
  search_specification: string;
  units_per_box: number;
  /** Boxes that have to be taken for this price. */
  box_count: number;
  /** Of one piece, as the list has it. */
  price: number;
  original_price: number | null;
}

/** Boxes of several articles for one price. */
export interface PdfCombo {
  status: string;
  name: string;
  page: number;
  items: { name: string; units_per_box: number; box_count: number }[];
  purchase_total: number;
  /** Null, like what follows from it, unless the shop sells all of them. */
  sales_total: number | null;
  profit: number | null;
  /** A fraction: 0.25 is 25 %. */
  markup: number | null;
}

export interface SkuBinding {
  id: Id;
  barcode: string;
  /** Empty, like what follows, when the shop no longer has the product. */
  name: string;
  specification: string;
  unit: string;
  /** Counts for the profit. */
  is_primary: boolean;
  /** "manual" where somebody has chosen it. */
  origin: string;
  /** How much the names are alike: a fraction. */
  score: number | null;
}

/** A wholesaler's own article number with the barcodes that it stands for. */
export interface SkuGroup {
  sku: string;
  supplier_key: string;
  product_name: string;
  barcodes: string[];
  bindings: SkuBinding[];
}

/** A product of the shop that may be the wholesaler's article. */
export interface BindingProduct {
  barcode: string;
  name: string;
  specification: string;
  unit: string;
  retail_price: number;
  /** A fraction. */
  match_score: number;
}

/** Sent to `skuBindings`. */
export interface SkuBindingRequest {
  /** The wholesaler's article number. */
  supplier_key: string;
  barcodes: string[];
  primary_barcode: string | null;
}

export interface SkuBound {
  bound_count: number;
}

export const largestPdf = 20 * 1024 * 1024;

export const priceListPaths = {
  /** Followed by the list's id, then by `/items`, `/combos`, `/unbound-count`, `/file` or `/pricing`. */
  pdfCatalogs: '/api/pdf-catalogs',
  skuBindingCount: '/api/sku-bindings/count',
  bindingProducts: '/api/sku-bindings/products',
} as const;
