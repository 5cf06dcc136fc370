import type { InventoryChanges } from '../../contract/editor';
import type { BatchReadReply } from '../../contract/inquiry';
import type {
  SalesDetailLine,
  SalesDetails,
  SalesDetailTotals,
  SalesDocument,
  SalesDocuments,
  SalesPoint,
  SalesSummary,
  SalesTrend,
} from '../../contract/sales';
import type { ApiOptions } from '../core/requests/options';
import type { SalesRangeKey } from './periods/presets';

/** The global objects through which the sales reports' rooms and their neighbours reach one another. */

export type ReportKind = 'documents' | 'details' | 'categories' | 'tax';
export type SortedReport = 'documents' | 'details';

/** One running query of a report. */
export type ReportQueryHandle =
  | { readonly duplicate: true; readonly promise: Promise<void> }
  | {
      readonly duplicate: false;
      readonly promise: Promise<void>;
      /** False once a newer query of the report runs, or this one was cancelled: its answer is dropped. */
      isCurrent(): boolean;
      end(): void;
    };

/** Shows that a report is being read, and keeps it from being asked for twice. */
export interface ReportQuery {
  /** Null when the page has nothing that could show it. */
  begin(kind: ReportKind, details?: readonly unknown[], scope?: string): ReportQueryHandle | null;
  /** Fades the results in; with `isReceipt` those of a receipt, and of the documents the list alone. */
  reveal(kind: ReportKind, isReceipt?: boolean): void;
  cancel(kind: ReportKind): void;
}

/** A range to the minute, in the shop's time. */
export interface MinuteBounds {
  start_date: string;
  end_date: string;
  start_at: string;
  end_at: string;
}

export interface SalesMinuteRange {
  /** Null unless a range of one's own is in use; throws with a message for the user when it can't be read. */
  readonly query: (prefix: string, hasDocument?: boolean) => MinuteBounds | null;
  /** Sets the bounds of the inputs, and the days of the last preset: with `force` also over what stands there. */
  readonly prepare: (prefix: string, force?: boolean) => void;
  /** Refuses a report of another range than the one that was asked for. */
  readonly verify: <Reply>(path: string, reply: Reply) => Reply;
}

interface SalesDocumentsControl {
  query(page?: number, sortOnly?: boolean): Promise<void>;
  invalidate(): void;
}

/** The details as they stood before a receipt was opened from one of their lines. */
export interface SalesDetailsSnapshot {
  /** What the account was allowed to do. */
  access: readonly string[];
  /** The product scope. */
  scope: string;
  data: SalesDetails | null;
  page: number;
  /** What stood in the inputs, by the ends of their ids. */
  values: Record<string, string>;
  customHidden: boolean;
  sort: unknown;
  pagination: readonly [label: string, prevDisabled: boolean, nextDisabled: boolean];
}

/** The details' cards reach the page only through this. */
export interface SalesDetailsControl {
  /** Changes with the account, its rights, the shop and the access to its database. */
  guard(): string;
  /** Under which the cards keep their settings. */
  scope(): string;
  query(page?: number, sortOnly?: boolean): Promise<void> | undefined;
  dateChanged(): void;
  kindChanged(kind: 'sales' | 'inventory'): void;
  error(message: string): void;
  /** The changes of stock made by hand; fails unless the text means one product. */
  readInventory(text: string, query: URLSearchParams, signal: AbortSignal): Promise<InventoryChanges>;
  /** At most 50. */
  readProducts(barcodes: string[]): Promise<BatchReadReply>;
  readPeople(): Promise<SalesDocuments>;
  preset(key: SalesRangeKey): void;
  capture(): SalesDetailsSnapshot;
  openReceipt(line: SalesDetailLine): Promise<void>;
  restore(snapshot: SalesDetailsSnapshot): void;
}

/** The receipts' filters by register, cashier and payment, and the figures above them. */
export interface DocumentQuery {
  /** Markup of the figures; with dashes while there are none. */
  stats(summary?: SalesSummary | null): string;
  curve(
    points: readonly SalesPoint[],
    x: (point: SalesPoint, index: number) => number,
    y: (point: SalesPoint) => number,
    path: (points: { x: number; y: number }[]) => string,
  ): string;
  trendRange(trend: SalesTrend): string;
  loadingPeople(scope: string): void;
  /** Throws when the server left out a filter that was asked for. */
  setPeople(reply: SalesDocuments, scope: string): void;
  selectedName(): void;
  syncDetailPeople(): void;
  resetPeople(): void;
}

/** A page of receipts or of sold lines. */
export interface SortedReportReply {
  items: object[];
  total: number;
  page: number;
  page_size: number;
  /** The filter as it was sent. */
  payment_method?: string;
}

export interface SortedReadOptions extends ApiOptions {
  /** The list stays as it is until it comes in its new order. */
  sortInPlace?: boolean;
}

export type ReadReport<Reply> = (path: string, options: ApiOptions) => Promise<Reply>;

export interface SalesReportSort {
  /** The page that the query asks for, of the whole list in the order that the user has chosen. */
  query<Reply extends SortedReportReply>(
    kind: SortedReport,
    query: URLSearchParams,
    options: SortedReadOptions,
    read: ReadReport<Reply>,
    scope: () => string,
  ): Promise<Reply>;
  /** Offers the visible ones of these columns to put the list in order by. */
  render(kind: SortedReport, columns: readonly SortableColumn[]): void;
  invalidate(kind: SortedReport): void;
  snapshot(kind: SortedReport): unknown;
  restore(kind: SortedReport, sort: unknown): void;
  sortItems<Item extends object>(kind: SortedReport, items: readonly Item[]): readonly Item[];
}

export interface ReceiptReadOptions extends SortedReadOptions {
  /** False once nobody waits for the receipt any more. */
  readonly isCurrent?: () => boolean;
  readonly orderItems?: (items: readonly SalesDetailLine[]) => readonly SalesDetailLine[];
}
export type ReadDetails = (query: URLSearchParams, options: SortedReadOptions) => Promise<SalesDetails>;

/** A receipt's lines; all but `readAll` and `render` answer markup. */
interface ReceiptItemCards {
  card(line: SalesDetailLine): string;
  cards(lines: readonly SalesDetailLine[]): string;
  stats(totals?: Partial<SalesDetailTotals>): string;
  /** Draws a receipt on a page that has no cards for the details; answers whether it did. */
  render(details: SalesDetails | null, isReceipt: boolean): boolean;
  message(text: string): void;
  /** All lines of the receipt that the query names, as one page. */
  readAll(read: ReadDetails, query: URLSearchParams, options?: ReceiptReadOptions): Promise<SalesDetails>;
}

export interface SortableColumn {
  readonly key: string;
  readonly label: string;
  readonly visible?: boolean;
}

export interface PaymentShare {
  code: string;
  label: string;
  /** In its own currency. */
  amount: number;
  /** Null for dollars without a sure rate. */
  ars: number | null;
  currency: string;
}

interface SalesPayments {
  readonly format: (value: unknown, currency?: string, decimals?: boolean) => string;
  readonly breakdown: (amounts: SalesDocument | SalesSummary) => PaymentShare[];
  readonly summary: (amounts: SalesDocument | SalesSummary) => string;
  readonly icon: (code: string) => string;
  readonly spanishName: (code: string) => string;
  readonly cell: (
    row: SalesDocument,
    column: { key: string; label: string },
    options?: { showDecimals?: boolean },
  ) => string | undefined;
  readonly orderColumns: (saved: readonly string[], defaults: readonly string[]) => string[];
  readonly bindSummary: (container: Element | null) => void;
  readonly fitDocuments: (table: Element | null) => void;
}

export interface SalesChartTouch {
  readonly bind: (
    chart: Element | null,
    points: string,
    dots: string,
    activate: (point: Element, dot: Element | null) => void,
  ) => void;
}

type FilterQuery = (query: URLSearchParams) => URLSearchParams;

declare global {
  interface Window {
    VarnoReportQuery?: ReportQuery;
    VarnoSalesSearchProgress?: { spinner(): HTMLElement | null };
    VarnoSalesMinuteRange?: SalesMinuteRange;
    VarnoSalesDocumentsQuery?: SalesDocumentsControl;
    VarnoSalesDetailsControl?: SalesDetailsControl;
    VarnoDocumentQuery?: DocumentQuery;
    VarnoSalesReportSort?: SalesReportSort;
    VarnoReceiptItemCards?: ReceiptItemCards;
    VarnoSalesPayments?: SalesPayments;
    VarnoSalesChartTouch?: SalesChartTouch;
    VarnoReceiptSearch?: { readonly query: FilterQuery; readonly amount: (text: string) => string };
    VarnoSalesPaymentFilter?: {
      readonly query: FilterQuery;
      readonly reset: () => void;
      readonly methods: readonly unknown[];
    };
    VarnoSalesMultiFilter?: {
      readonly query: FilterQuery;
      readonly reset: () => void;
      readonly selection: () => { register: string[]; operator: string[]; payment_method: string[] };
    };

    /**
     * What the presets load through: while it runs, the preset in force shows it and can't be pressed again. All other
     * loads call the members of `services`.
     */
    loadSalesDocuments?: (page?: number, sortOnly?: boolean, pageTurn?: boolean) => Promise<void>;
    loadSalesDetails?: (page?: number, sortOnly?: boolean, pageTurn?: boolean) => Promise<void>;
    loadSalesCategories?: () => Promise<void>;
    loadTaxInvoices?: () => Promise<void>;
    applySalesDetailsRange?: (key: string) => void;
    salesDetailsFullProductName?: (line: SalesDetailLine) => string;
  }
}
