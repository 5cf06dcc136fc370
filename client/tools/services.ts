import type { BankYuanQuote, PesoQuote, YuanQuote } from '../../contract/tools';
import type { RateTarget } from '../core/navigation/sub-targets';
import type { ScanGate } from './scale-labels-core/scan-gate';

export type PesoCurrency = 'usd' | 'ars';
export type YuanCurrency = 'usd' | 'cny';
export type CrossCurrency = 'ars' | 'cny';
/** With the source that it came from. */
export interface ShownPesoQuote extends PesoQuote {
  source_key: string;
}

/** Of a market, or the bank's in the same form: buying as the first rate, selling as the second. */
export interface ShownYuanQuote extends Omit<YuanQuote, 'rates'> {
  rates: Partial<YuanQuote['rates']>;
  quote_date?: string;
  quote_time?: string;
}

/** A weighed product's label: which product, and what it costs. */
export interface ScaleLabelCode {
  readonly mode: string;
  readonly scanned_barcode: string;
  /** Its first 7 digits. */
  readonly product_barcode: string;
  readonly amount_digits: string;
  readonly amount_cents: number;
}

export type BoxCalculatorMode = 'add' | 'multiply' | 'box';

/** As typed. */
export interface BoxCalculatorRow {
  /** The note. */
  product: string;
  /** The only value when adding. */
  boxes: string;
  /** In one box; the quantity when multiplying. */
  units: string;
  unitPrice: string;
}

export interface CalculatedBoxRow extends BoxCalculatorRow {
  subtotal: number;
}

export interface CalculatorExportColumn {
  key: string;
  label: string;
  /** Stands at the right and never breaks. */
  numeric: boolean;
}

export interface CalculatorExportRow {
  /** Counted with the blank rows, which are left out. */
  rowNumber?: number;
  note: string;
  expression: string;
  subtotal: string;
  /** What each column shows. */
  cells?: readonly string[];
  hasInput?: boolean;
}

/** What a calculator shows, for its pictures. */
export interface CalculatorExportSnapshot {
  mode: BoxCalculatorMode | 'custom';
  total: string;
  columns?: readonly CalculatorExportColumn[];
  rows: readonly CalculatorExportRow[];
  /** How each row was rounded. */
  rounding?: string;
}

/** With what stands around the table. */
export interface ShownCalculatorSnapshot extends CalculatorExportSnapshot {
  modeLabel: string;
  /** The sum in words. */
  chineseTotal: string;
}

export interface CalculatorExportPage {
  /** A JPEG picture. */
  readonly blob: Blob;
  readonly width: number;
  readonly height: number;
}

/** The first page, and all of them. */
export interface CalculatorExportImages extends CalculatorExportPage {
  readonly pages: readonly CalculatorExportPage[];
}

declare module '../core/host/bridges' {
  interface CalculatorExport {
    /** Fails when no calculator has a table. */
    snapshot(): ShownCalculatorSnapshot;
    /** Fails with what the user should know. */
    render(snapshot: CalculatorExportSnapshot & { chineseTotal?: string }): Promise<CalculatorExportImages>;
  }
}

export interface DecimalAlignmentMetrics {
  maxIntegerLength: number;
  maxFractionLength: number;
  widthCh: number;
  items: { integerLength: number; fractionLength: number; leftPad: number; rightPad: number }[];
}

/** The calculator of boxes, and what it lends the custom one. Until it has loaded there is only `activate`. */
export interface BoxCalculator {
  activate(options?: { mode?: 'multiply' }): Promise<void> | void;
  getExportSnapshot?(): CalculatorExportSnapshot;
  parseBoxCalculatorNumber?(value: unknown): number | null;
  formatBoxCalculatorNumber?(value: unknown, decimalPlaces?: number): string;
  limitBoxCalculatorIntegerDigits?(value: string, maxDigits?: number): string;
  boxCalculatorChineseAmount?(value: unknown): string;
  calculateBoxCalculatorRows?(rows: readonly BoxCalculatorRow[], mode?: string): CalculatedBoxRow[];
  boxCalculatorVisibleColumns?(mode: string): string[];
  boxCalculatorRowHasInput?(row: BoxCalculatorRow): boolean;
  boxCalculatorRowHasAnyValue?(row: BoxCalculatorRow): boolean;
  boxCalculatorEditableRowIndex?(rows: readonly BoxCalculatorRow[]): number;
  resetBoxCalculatorModeRows?<Mode extends string>(
    rowsByMode: Record<Mode, BoxCalculatorRow[]>,
    mode: Mode,
    createRows: () => BoxCalculatorRow[],
  ): BoxCalculatorRow[];
  nextBoxCalculatorInput?<Input>(editable: readonly Input[], current: Input): Input | null;
  boxCalculatorKeyboardScrollDelta?(
    element: Pick<DOMRect, 'top' | 'bottom'>,
    viewport: Partial<Pick<VisualViewport, 'height' | 'offsetTop'>> | null,
    innerHeight: number,
  ): number;
  boxCalculatorNoteWidthCh?(note: string): number;
  boxCalculatorNoteInputWidth?(input: HTMLInputElement): void;
  boxCalculatorInputWidthCh?(text: string, mode: string): number;
  boxCalculatorDecimalAlignmentMetrics?(
    values: readonly unknown[],
    displayed?: boolean,
    editing?: readonly boolean[],
  ): DecimalAlignmentMetrics;
}

/** Whole numbers without a limit: `d` is above 0, and nothing divides both. */
export interface ExactFraction {
  readonly n: bigint;
  readonly d: bigint;
}

export type CustomCalculatorOperation = 'add' | 'subtract' | 'multiply' | 'divide';

export interface CustomCalculatorColumn {
  readonly id: string;
  op: CustomCalculatorOperation;
  /** Every row counts with the first row's value. */
  fixed: boolean;
  /** Somebody has chosen what it does. */
  configured?: boolean;
}

/** As typed. */
export interface CustomCalculatorRow {
  base: string;
  /** By the column's id. */
  values: Record<string, string>;
  note?: string;
}

export interface CustomCalculationItem {
  /** What the row's result shows: also why there is none. */
  text: string;
  /** Rounded. */
  value: ExactFraction | null;
  error?: string;
}

export interface CustomCalculationResult {
  items: CustomCalculationItem[];
  total: string;
  /** The first one, with its row; empty when all rows were reckoned. */
  error: string;
  /** All results have two decimals. */
  decimalMode: boolean;
}

export interface CustomCalculator {
  /** Each row is rounded to so many decimals, below 0 to tens and hundreds, or not at all. */
  calculate(
    rows: readonly CustomCalculatorRow[],
    columns: readonly CustomCalculatorColumn[],
    decimals?: number | null,
  ): CustomCalculationResult;
  /** The text of a field being typed, or the fallback for what can't become a number. */
  normalizeInput(value: string, fallback?: string): string;
  /** Null while another calculator is open. */
  getExportSnapshot?(): CalculatorExportSnapshot | null;
}

export interface CalculatorEntryLayout {
  /** Keeps the field in hand above the phone's keyboard. */
  alignFocused(): void;
  /** Scrolls the table sideways; false where the caller has to do it. */
  alignTableLeft(left: number): boolean;
}

declare global {
  interface Window {
    /** Reads the labels of weighed products. */
    VarnoScaleBarcode?: {
      hasValidEan13CheckDigit?(code: unknown): boolean;
      parse255NoDecimal(code: unknown): ScaleLabelCode | null;
    };
    VarnoScaleTracking?: { activate(): Promise<void> | void; readonly ScanGate?: typeof ScanGate };
    LumatraBoxCalculator?: BoxCalculator;
    VarnoCustomCalculator?: CustomCalculator;
    VarnoCalculatorEntryLayout?: Readonly<CalculatorEntryLayout>;
    /** `refreshBadge` reads what the form offers anew; it comes with the page's area. */
    LumatraProductRisk?: { activate(): Promise<void>; refreshBadge?(): Promise<void> };
  }
}

declare module '../core/services' {
  interface Services {
    /** What somebody has asked for by a key or a choice is read in any case. */
    refreshExchangeRate(event?: Event): Promise<void>;
    refreshYuanRate(): Promise<void>;
    refreshCrossRate(): Promise<void>;
    /** In the phone app. Answers whether it is there now: its user may say no. */
    savePictureToGallery(picture: CalculatorExportPage, fileName: string): Promise<boolean>;
    /** Groups the thousands of an amount while it is typed; a keypad's comma is its decimal mark. */
    formatDolarAmountInput(field: HTMLInputElement, event?: Event): void;
  }
}

declare module '../core/state' {
  interface AppState {
    exchangeRateQuote: ShownPesoQuote | null;
    exchangeRateSource: string;
    exchangeRateLoading: boolean;
    dolarInputCurrency: PesoCurrency;
    /** What was typed last, for each currency. */
    dolarInputValues: Record<PesoCurrency, string>;
    rateTarget: RateTarget | null;
    yuanRateQuote: ShownYuanQuote | null;
    yuanRateSource: string;
    yuanRateLoading: boolean;
    yuanInputCurrency: YuanCurrency;
    yuanInputValues: Record<YuanCurrency, string>;
    crossRateLoading: boolean;
    crossPesoQuote: PesoQuote | null;
    crossYuanQuote: BankYuanQuote | null;
    crossInputCurrency: CrossCurrency;
    crossInputValues: Record<CrossCurrency, string>;
  }
}
