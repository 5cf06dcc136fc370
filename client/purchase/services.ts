import type { Dashboard } from '../../contract/database';
import type { BindingProduct, SkuGroup } from '../../contract/price-lists';
import type { ReferenceSharing, ReferenceUser } from '../../contract/price-sharing';
import type { Purchase, PurchaseColumnKey, PurchaseResultRow } from '../../contract/purchase';
import type { PosProductFields } from '../../contract/saving';
import type { SupplierChanges, SupplierRecord, SupplierSelection } from '../../contract/suppliers';
import type { Id } from '../../contract/values';
import type { CurrencyTest } from '../core/current';
import type { Decimal } from '../core/prices/decimals';
import type { DraftRestorer } from '../saving/services';

export interface PurchaseResultsSort {
  key: string;
  direction: 'asc' | 'desc';
}

export interface ReferencePreference {
  contact: boolean;
  reference: boolean;
  share: boolean;
}

/** Purchase prices entered in dollars. */
export interface UsdPurchase {
  enabled(): boolean;
  /** The cost in pesos that follows from the dollars; null while they are off. */
  costARS(): number | null;
  /** Brings carton price and cost into step after one of them changed; false leaves that to the caller. */
  link(changed: string): boolean;
  /** Shows a dollar amount in its own form; false leaves the field to the caller. */
  formatField(field: HTMLInputElement, ungrouped?: boolean): boolean;
  /** Whether the editor may show only once the dollar amounts are there. */
  wantsDirectEditor(): boolean;
  /** While it is being read how the open product is bought; null else. */
  whenReady(): Promise<unknown> | null;
  /** The same, but for products that may be edited meanwhile. */
  whenReadyToEdit(): Promise<unknown> | null;
  load(): Promise<unknown>;
  /** Throws with a message for the user while the amounts are not ready. */
  beforeSave(): Promise<void>;
  /** Adds the purchase to the body of a save; throws as `beforeSave` does. */
  applyTo(body: Partial<PosProductFields>): void;
  /** The same for an edit that is sent later; with how the product was bought before, where the database has told. */
  captureDeferred(changes: Partial<PosProductFields>): { baseline?: Purchase | null };
  captureDraft(): DraftRestorer;
  /** Purchase prices that the user had given before, of a save that didn't reach the database. */
  resumePrices(given: Partial<PosProductFields>): void;
  /** The database's prices in pesos, for a product that was opened from the phone's copy; what the user typed stays. */
  applyVerifiedBackupPesos(product: object, kept?: object): void;
  /** Reads how such a product is bought. */
  verifyBackupFirst(kept?: object): Promise<void>;
}

/** The supplier of a product that is created without the database: picked from a list, or only searched for. */
export interface SupplierIntent {
  query: string;
  selection: (Pick<SupplierSelection, 'resource' | 'source' | 'id' | 'code'> & { name: string }) | null;
  /** The product's number there. */
  item_code: string;
}

/** What the suppliers in the shop's settings are at, for whoever works on them too. */
export interface SupplierCatalogContext {
  /** Empty until the list has been read. */
  resource: Id;
  /** 0 without tables of the suppliers' codes. */
  catalogVersion: number;
  /** They are shown, and still those of the present database and account. */
  valid: boolean;
  /** They can be changed right now. */
  canManage: boolean;
  key: string;
  /** The supplier in the open form; null for a new one. */
  target: SupplierRecord | null;
}

/** The shop's suppliers, and those of the product in the editor. */
export interface SupplierDirectory {
  catalogContext(): SupplierCatalogContext;
  /** Reads the list in the shop's settings again, where it is shown. */
  refreshCatalogSuppliers(): Promise<unknown> | undefined;
  configure(options: { canManage: () => boolean; contextKey: () => string }): void;
  reset(): void;
  load(options: { canManage: boolean; isActive: () => boolean }): Promise<unknown>;
  /** Shows all suppliers in the shop's settings, to be changed. */
  openManage?(): Promise<unknown>;
  /** Adds the choice of suppliers to the body of a save; throws when it can't be saved. */
  applyTo(body: Partial<PosProductFields>): void;
  captureDraft(): DraftRestorer;
  /** Whether it knows the suppliers of the product in the editor. */
  handlesEditor(): boolean;
  /** The user has changed something there that no save has taken yet. */
  hasEdits?(): boolean;
  /** Shows what an earlier save, which the user goes on with, said of the suppliers; the next save says it again. */
  resumeChanges?(changes: SupplierChanges | undefined): void;
  /** Lets the user choose without the database. Until there is a directory, a supplier's name can only be typed. */
  loadLocalCreate?(options: { intent: SupplierIntent | null; isActive: CurrencyTest }): unknown;
  /** What was chosen that way. */
  captureLocalCreate?(): SupplierIntent | null;
}

/** The exact fraction n / d; null where a number is missing or unreadable. */
type Exact = Decimal | null;

/** A product's prices in dollars, and the pesos that one of them is worth. */
export interface DollarPrices {
  cost: Exact;
  carton: Exact;
  /** Pieces in a carton. */
  quantity: Exact;
  rate: Exact;
  /** Which of the two prices the other follows from. */
  source: 'unit' | 'carton';
}

export interface DollarConversion {
  /** What a piece costs in dollars. */
  unit: Exact;
  cartonARS: Exact;
  costARS: Exact;
}

export interface UsdPurchaseCore {
  /** Reads a decimal as it is stored, "1234.5". */
  stored(value: unknown): Exact;
  /** Reads what a person typed, "1.234,5". */
  input(typed: unknown): Exact;
  multiply(one: Exact, other: Exact): Exact;
  divide(dividend: Exact, divisor: Exact): Exact;
  equal(one: Exact, other: Exact): boolean;
  /** Rounded half up, twelve decimals unless told. */
  decimal(value: Exact, decimals?: number): string | null;
  format(value: Exact, decimals?: number, isGrouped?: boolean): string;
  convert(prices: DollarPrices): DollarConversion;
  /** False for more than two decimals. */
  ratePrecisionAllowed(text: string): boolean;
}

export interface SupplierItems {
  items: { barcode: string; name?: string }[];
  total: number;
  supplier: { name: string };
}

/** The phone's search for what a supplier sells under a code of its own. */
export interface SupplierItemSearch {
  /** The supplier, with the database that it was chosen in. */
  selected(): { name: string; resource: Id } | null;
  search(itemCode: string): Promise<SupplierItems>;
  clear(): void;
  syncMode(mode: string): void;
}

/** The suppliers' own tables of item codes. */
export interface SupplierCatalogs {
  /** Nothing happens where the suppliers can't be changed, or their database has no tables. */
  open(target?: SupplierRecord): void;
}

/** Whoever buys at least `minimum_quantity` pays `unit_price` for each. */
export interface PurchaseOffer {
  unit_price: unknown;
  minimum_quantity: unknown;
  label: string;
}

/** The figures of an offer depend on which of a product's quantities it is for. */
interface OfferFigures {
  unit_price: unknown;
  min_quantity: unknown;
  reference_cost: number | null;
  cost_change_percent: number | null;
  profit: number | null;
  markup: number | null;
}

/** A row of the analysis: a product with one of its supplier's offers. Numbers may be missing, or be texts. */
export interface PurchaseTableRow extends Omit<PurchaseResultRow, 'id' | keyof OfferFigures>, OfferFigures {
  /** Of a further offer: the product's id, ":tier:" and its number. */
  id: number | string;
  /** The product is the second, fourth… of the list. */
  _groupEven?: boolean;
  /** A further offer for the product above it. */
  _tierChild?: boolean;
  _tierCondition?: { quantity: unknown; label: string };
  /** The product has further offers, also when none of them is shown. */
  _hasPriceTiers?: boolean;
}

/** A product's first offer that is wanted, and the others. */
export interface PurchaseProductGroup extends PurchaseTableRow {
  _tierRows: PurchaseTableRow[];
}

export interface PurchasePriceTiers {
  offers(row: PurchaseResultRow): PurchaseOffer[];
  /** Products without an offer that is at most `limit` percent above the reference cost are left out. */
  groups(rows: readonly PurchaseResultRow[], limit?: number | null): PurchaseProductGroup[];
  flatten(groups: readonly PurchaseProductGroup[]): PurchaseTableRow[];
}

export interface PurchaseReferenceCost {
  /** The cost at which the retail price earns the profit, and how many percent the unit price lies above it. */
  metrics(
    retailPrice: unknown,
    profitPercent: unknown,
    unitPrice: unknown,
  ): { reference_cost: number | null; cost_change_percent: number | null };
  qualifies(retailPrice: unknown, profitPercent: unknown, unitPrice: unknown, limit: unknown): boolean;
  /** Null for no limit; throws for what is no number. */
  parseThreshold(value: unknown): number | null;
  initialThreshold(stored: unknown): number | null;
  /** Keeps the limit in the filter bar, if there is one, and answers it. */
  commit(): number | null;
}

/** Which product pages were opened on this device. */
export interface SourceVisits {
  refresh(): void;
  has(key: string): boolean;
  /** Answers whether the device will remember it. */
  mark(key: string): boolean;
}

export interface PurchaseRowOptions {
  money?(value: unknown): string;
  offline?: boolean;
  /** The barcode under which the row's product can be opened in the editor; empty for none. */
  editableBarcode?(row: PurchaseTableRow): string;
  visitedLinks?: Pick<SourceVisits, 'has'>;
}

export interface PurchaseResultsView {
  readonly keys: readonly PurchaseColumnKey[];
  /** What the row is sorted by in that column. */
  value(row: PurchaseTableRow, key: string): unknown;
  sortRows<Row extends PurchaseTableRow>(rows: readonly Row[], key: string, direction?: 'asc' | 'desc'): Row[];
  /** Table rows as markup. */
  rowsHtml(rows: readonly PurchaseTableRow[], options?: PurchaseRowOptions): string;
  sourceVisitKey(row: Pick<PurchaseTableRow, 'product_url' | 'source_page'>): string;
  createVisitStore(storage?: Pick<Storage, 'getItem' | 'setItem'> | null): SourceVisits;
}

export interface PurchaseResultsWindow {
  show(groups: readonly PurchaseProductGroup[], options: PurchaseRowOptions): void;
  /** Which rows are drawn when the table is scrolled there; all in pixels. */
  bounds(
    total: number,
    scrolled: number,
    viewHeight: number,
    rowHeight?: number,
  ): { readonly start: number; readonly end: number };
}

export interface PurchaseProductEdit {
  editableBarcode(row: Pick<PurchaseTableRow, 'match_barcode' | 'database_name'>): string;
}

/** How the user has arranged the analysis table. */
export interface PurchaseAnalysisSettings {
  /** Dresses the table as the settings say; only its heads when told so. */
  apply(headerOnly?: boolean): void;
  /** The shop's own figures that are shown, for which the server is asked. */
  getMetricFields(): readonly string[];
}

declare global {
  interface Window {
    VarnoPurchaseAnalysisSettings?: PurchaseAnalysisSettings;
    VarnoPurchasePriceTiers?: PurchasePriceTiers;
    VarnoPurchaseProductEdit?: PurchaseProductEdit;
    VarnoPurchaseReferenceCost?: PurchaseReferenceCost;
    VarnoPurchaseResultsView?: PurchaseResultsView;
    VarnoPurchaseResultsWindow?: PurchaseResultsWindow;
    VarnoSupplierCatalogs?: SupplierCatalogs;
    VarnoSupplierDirectory?: SupplierDirectory;
    VarnoSupplierItemSearch?: SupplierItemSearch;
    VarnoUsdPurchase?: UsdPurchase;
    VarnoUsdPurchaseCore?: UsdPurchaseCore;
  }
}

declare module '../core/services' {
  interface Services {
    loadResultRuns(): Promise<void>;
    /** False when the run, the database or the order changed meanwhile. */
    loadResults(): Promise<boolean>;
    loadPdfCatalogs(): Promise<void>;
    /** Of the price list that is shown there. */
    loadSelectedPdf(): Promise<void>;
    loadReferenceSources(): Promise<void>;
    loadSchedules(): Promise<void>;
    loadSavedSupplierIdentities(): Promise<void>;
    loadRuns(): Promise<void>;
    loadPromotionCombos(): Promise<void>;
    loadSkuBindings(): Promise<void>;
    /** Lets the user choose a supplier, and look for what he sells under a code of his own. */
    openSupplierItemSearch(): Promise<void>;
    /** A supplier's display name. */
    supplierLabel(key: string): string;
    /** Follows a price crawl until it ends. */
    watchRun(runId: Id): void;
    fillSettings(dashboard: Dashboard): void;
  }
}

declare module '../core/state' {
  interface AppState {
    currentRun: Id | null;
    selectedRun: Id | null;
    selectedPdf: Id | null;
    pollTimer: number | null;
    pdfPollTimer: number | null;
    skuBindings: SkuGroup[];
    productSearchRows: BindingProduct[];
    skuBindingOffset: number;
    skuBindingHasNext: boolean;
    pdfItemsOffset: number;
    pdfItemsHasNext: boolean;
    referenceUserPreferences: Map<Id, ReferencePreference>;
    referenceSearchResult: ReferenceUser | null;

    purchaseResultsSort?: PurchaseResultsSort;
    referenceSharing?: ReferenceSharing;
    referenceUsers?: ReferenceUser[];
  }
}
