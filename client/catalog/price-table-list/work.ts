import type { BatchPreview, BatchSaveRequest, PriceTable } from '../../../contract/catalog';
import type { PosProductMetadata } from '../../../contract/editor';
import type { ImportField, NewProductField } from './fields';

/** One list on its way into the shop. */
interface PriceTableWork {
  file: File | null;
  table: PriceTable | null;
  /** Keys of the cells that the spreadsheet holds as numbers. */
  numericCells: ReadonlySet<string>;
  /** What each column is; those without a field are left out. */
  mapping: Map<number, ImportField>;
  /** What was typed over a cell, by `cellKey`. */
  cellEdits: Map<string, string>;
  /** What new products need and the list doesn't have, by `addedKey`. */
  addedValues: Map<string, string>;
  /** The same for all rows at once, as last given. */
  wholeColumns: Map<NewProductField, string>;
  /** The user has said how the file writes its numbers. */
  isFormatChosen: boolean;
  /** From 0. */
  page: number;
  metadata: PosProductMetadata | null;
  preview: BatchPreview | null;
  /** The rows that the preview was made of, by barcode: their places in the list. */
  previewedRows: ReadonlyMap<string, number>;
  /** Made once for each preview: pressed again, the save sends the same. */
  commit: BatchSaveRequest | null;
  /** A save is on its way. */
  isCommitting: boolean;
  /** Nobody knows whether the last save arrived. Until that is settled only the same save may be sent. */
  isUncertain: boolean;
  isBusy: boolean;
  /** Raised by whatever makes answers that are still on their way useless. */
  generation: number;
  /** Whose products the preview is about. */
  previewScope: string | null;
}

export const work: PriceTableWork = {
  file: null,
  table: null,
  numericCells: new Set(),
  mapping: new Map(),
  cellEdits: new Map(),
  addedValues: new Map(),
  wholeColumns: new Map(),
  isFormatChosen: false,
  page: 0,
  metadata: null,
  preview: null,
  previewedRows: new Map(),
  commit: null,
  isCommitting: false,
  isUncertain: false,
  isBusy: false,
  generation: 0,
  previewScope: null,
};

export const cellKey = (row: number, column: number): string => `${row}:${column}`;
export const addedKey = (row: number, field: NewProductField): string => `${row}:${field}`;

/** While a save is open nothing else may be touched. */
export const isLocked = (): boolean => work.isBusy || work.isUncertain;

export function forgetTable(): void {
  work.table = null;
  work.mapping.clear();
  work.cellEdits.clear();
  work.addedValues.clear();
  work.wholeColumns.clear();
  work.page = 0;
}

export const rowsOnPage = 25;
export const pageCount = (): number => Math.max(1, Math.ceil((work.table?.rows.length ?? 0) / rowsOnPage));
