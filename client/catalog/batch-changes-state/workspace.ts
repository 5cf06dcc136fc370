import type { BatchPreview, BatchPreviewItem, BatchSaveRequest } from '../../../contract/catalog';
import type { PosProduct, PosProductMetadata } from '../../../contract/editor';
import type { InquiryRow } from '../../../contract/inquiry';
import type { SupplierRecord } from '../../../contract/suppliers';
import type { InquirySearchMode } from '../../inquiry/services';

/** The workspace looks for products by these; the inquiry knows more ways. */
export const batchSearchModes = ['barcode', 'keyword', 'internal'] as const satisfies readonly InquirySearchMode[];
export type BatchSearchMode = (typeof batchSearchModes)[number];

/** The product as it is now, with what the preview says about it. */
export interface PreviewedProduct extends BatchPreviewItem, Partial<Omit<PosProduct, keyof BatchPreviewItem>> {
  /** By field: what the product will have, changed or not. */
  preview_values: { readonly [field: string]: unknown };
}

export interface ShownPreview extends BatchPreview {
  items: PreviewedProduct[];
}

type BatchSupplier = Pick<SupplierRecord, 'source' | 'id' | 'code' | 'name'>;

interface BatchPriceWorkspaceState {
  active: boolean;
  /** Raised at every opening and closing. */
  generation: number;
  /** Whose products these are: taken when the workspace opened. */
  contextKey: string;
  searchMode: BatchSearchMode;
  /** Every product that the workspace knows, by barcode. */
  readonly products: Map<string, InquiryRow>;
  /** The barcodes of the result page, and of what was looked up or scanned since. */
  listed: string[];
  /** In the order in which they were chosen. */
  readonly selected: Set<string>;
  /** A search whose ticket is no longer this one drops its answer. */
  searchTicket: number;
  pageOffset: number;
  lastQuery: string;
  hasMore: boolean;
  /** A preview or a save is running. */
  busy: boolean;
  saving: boolean;
  /** Raised whenever the preview no longer holds. */
  previewGeneration: number;
  /** Ends the request of a preview that is no longer wanted: the next one can be asked for at once. */
  previewRead: AbortController | null;
  previewId: string | null;
  preview: ShownPreview | null;
  /** Those that the preview changes in at least one field. */
  changedItems: PreviewedProduct[];
  /** Made once for each preview: pressed again, a save sends the same. */
  saveRequest: BatchSaveRequest | null;
  /** It was sent, and nobody knows what has become of it. */
  mayBeSaved: boolean;
  /** The price that was typed; the other follows from it. */
  basis: 'cost' | 'carton' | null;
  /** Raised whenever the edit dialog begins anew. */
  editGeneration: number;
  metadata: Pick<PosProductMetadata, 'categories' | 'subcategories' | 'units'> & Partial<PosProductMetadata>;
  supplierDirectory: BatchSupplier[];
  supplierResource: string | null;
  /** Shared by all who ask while it runs. */
  supplierLoad: Promise<void> | null;
  /** Raised whenever suggestions for similar codes are read or put away. */
  similarTicket: number;
}

export const batch: BatchPriceWorkspaceState = {
  active: false,
  generation: 0,
  contextKey: '',
  searchMode: 'barcode',
  products: new Map(),
  listed: [],
  selected: new Set(),
  searchTicket: 0,
  pageOffset: 0,
  lastQuery: '',
  hasMore: false,
  busy: false,
  saving: false,
  previewGeneration: 0,
  previewRead: null,
  previewId: null,
  preview: null,
  changedItems: [],
  saveRequest: null,
  mayBeSaved: false,
  basis: null,
  editGeneration: 0,
  metadata: { categories: [], subcategories: [], units: [] },
  supplierDirectory: [],
  supplierResource: null,
  supplierLoad: null,
  similarTicket: 0,
};
