import type { Purchase } from '../../../contract/purchase';
import { barcodeOf, editorForm, modeOf } from '../../core/navigation/product-editor';
import { presentPlace } from '../../core/sessions/product-place';
import type { input } from './arithmetic';

/** What is known of the dollars of the product in the editor. */

export type Exact = ReturnType<typeof input>;
export type DollarField = 'cost_price' | 'carton_price';
export const dollarFields: readonly DollarField[] = ['cost_price', 'carton_price'];

/** An amount with all its digits, behind the text that shows some of them. */
interface ShownAmount {
  value: Exact;
  shown: string;
}

interface DollarEntry {
  /** Where and for which product it was begun. A new product has no barcode yet. */
  activeScope: string;
  activeBarcode: string;
  /** The database has told how the product is bought. */
  deferredCurrencyVerified: boolean;
  saved: Purchase | null;
  /** Which price the user has given; the other follows from it. */
  source: 'unit' | 'carton';
  /** The user has said in which currency the product is bought. */
  touched: boolean;
  /** It may be edited while it is still being read how it is bought. */
  entryReady: boolean;
  /** The product whose purchase prices the user has edited himself. */
  entryEdited: { scope: string; barcode: string } | null;
  exactUsd: Partial<Record<DollarField, ShownAmount>>;
}

const blank = {
  deferredCurrencyVerified: false,
  saved: null,
  source: 'unit',
  touched: false,
  entryReady: false,
} as const;

export const entry: DollarEntry = { ...blank, activeScope: '', activeBarcode: '', entryEdited: null, exactUsd: {} };

/** Raised by everything that makes a running read out of date. */
export const reading: { generation: number; running: Promise<void> | null } = { generation: 0, running: null };

export function forgetEntry(): void {
  Object.assign(entry, blank, { exactUsd: {} });
  dropReading();
}

export function dropReading(): void {
  reading.generation += 1;
  reading.running = null;
}

export function presentBarcode(): string {
  const form = editorForm();
  return modeOf(form) === 'edit' ? barcodeOf(form) : '';
}

/** The editor still shows the product that this was begun for, to the same user. */
export const isPresentEntry = ({ activeScope, activeBarcode }: DollarEntry = entry): boolean =>
  activeScope === presentPlace() && activeBarcode === presentBarcode();

export function markEdited(): void {
  entry.entryEdited = { scope: presentPlace(), barcode: presentBarcode() };
}

export const isEdited = (): boolean =>
  entry.entryEdited?.scope === presentPlace() && entry.entryEdited.barcode === presentBarcode();
