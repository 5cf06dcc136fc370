import type { PosProductSaveReply } from '../../contract/saving';
import type { Id } from '../../contract/values';
import type { CurrencyTest } from '../core/services';

/** The phone's label printer, as the product editor sees it. */
export interface PrinterConnectionState {
  connected: boolean;
  phase?: string;
  /** The way to the printer is open, but its settings aren't checked yet. */
  transportWarm?: boolean;
  /** The phone can still print by itself what it has prepared. */
  immediateReady?: boolean;
}

/** Which state of a product a label shows, and which save asked for it. */
export interface EditorPrintOptions {
  saveRequestId?: Id;
  expectedGid?: number;
  savedProductVersion?: string;
}

export interface LabelPrinting {
  editorConnection(): Promise<PrinterConnectionState>;
  /** Gets the open product's label ready on the computer; fails with a message for the user. */
  prepareEditorPrint(): Promise<unknown>;
  /** Once for each save; fails with a message for the user. */
  printEditorProduct(
    barcode: string,
    target: 'bluetooth' | 'computer',
    isCurrent: CurrencyTest,
    options: EditorPrintOptions,
  ): Promise<boolean>;
  /** Something is being printed, or waits for a look at the paper. */
  hasPendingOutput(): boolean;
  /** Shows the page. */
  open(): Promise<void>;
  /** For whoever hides the page or signs its user out. */
  leave(): void;
}

/** Labels that the phone draws itself, and prints while the product is still being saved. */
export interface ImmediateProductPrint {
  available(): boolean;
  warmFonts(): Promise<unknown>;
  prepare(barcode: string): Promise<boolean>;
  mode(barcode: string): LabelMode;
  invalidate(): void;
  /** What became of the label that a save asked for: "accepted" once the printer has it. */
  status?(saveRequestId: Id): { state: string } | null;
  /** The product is stored in this version: its label may come out. */
  saved?(save: { saveRequestId: Id; savedProductVersion: string }): unknown;
}

/** What the phone prints needn't come out of the shop's computer too. */
export interface BluetoothSaveRoute {
  /** Does nothing for other targets. */
  saved(
    save: { id: Id; identity: string; barcode: string; action?: { target: string } | undefined },
    reply: PosProductSaveReply,
  ): Promise<unknown>;
}

export interface StagedPrint {
  id: Id;
  identity: string;
  barcode: string;
  gid: number;
  savedProductVersion: string;
  target: 'bluetooth' | 'computer';
}

/** Labels of changes that the phone had kept. */
export interface StagedPrintOutbox {
  /** Settles once the label is noted; it is printed afterwards, and only once for each save. */
  enqueue(print: StagedPrint): Promise<unknown>;
}

/** Whether the phone draws the open product's label, the computer does, or that isn't known yet. */
export type LabelMode = 'local' | 'legacy' | 'preparing';

declare global {
  interface Window {
    VarnoLabelPrinting?: LabelPrinting;
    VarnoImmediateProductPrint?: ImmediateProductPrint;
    VarnoBluetoothSaveRoute?: BluetoothSaveRoute;
    VarnoStagedPrintOutbox?: StagedPrintOutbox;
  }
}
