import type { LabelPrintJob, LabelPrintScope, PrinterProfile } from '../../contract/label-print';
import type { PosProductSaveReply } from '../../contract/saving';
import type { Id, Instant } from '../../contract/values';
import type { CurrencyTest } from '../core/current';

/** The phone's label printer, as the product editor sees it. */
export interface PrinterConnectionState {
  connected: boolean;
  /** Of the connected printer, and how it is driven; empty without one. */
  address?: string;
  driver?: string;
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
  /** The product may have been saved days ago. */
  pendingHistory?: boolean;
}

/** What a label from the editor is printed with; kept for half a minute. */
export interface EditorPrintContext {
  /** The account and the database, as text. */
  key: string;
  /** Milliseconds. */
  at: number;
  scope: LabelPrintScope;
  profiles: PrinterProfile[];
}

export interface LabelPrinting {
  editorConnection(): Promise<PrinterConnectionState>;
  /** Reads ahead what the next print needs, or takes it from what is known; fails with a message for the user. */
  prepareEditorPrint(
    known?: Promise<Pick<EditorPrintContext, 'scope' | 'profiles'> | null>,
  ): Promise<EditorPrintContext>;
  /** Once for each save; fails with a message for the user. */
  printEditorProduct(
    barcode: string,
    target: 'bluetooth' | 'computer',
    isCurrent?: CurrencyTest,
    options?: EditorPrintOptions,
  ): Promise<boolean>;
  /** Asks the phone's app for one of its printer's actions. */
  immediateCall(action: string, parameters?: object, id?: Id, limitMs?: number): Promise<unknown>;
  /** Something is being printed, or waits for a look at the paper. */
  hasPendingOutput(): boolean;
  /** Shows the page. */
  open(): Promise<void>;
  /** While the page is shown, a scanned product joins its list. */
  takeScan(code: string): boolean;
  /** For whoever hides the page or signs its user out. */
  leave(): void;
}

/** A product that is being saved. */
export interface ImmediateSave {
  saveRequestId: Id;
  barcode: string;
  /** The product as it will be, field by field. */
  body: Readonly<Record<string, unknown>>;
  /** Hears when each step is done. */
  trace?(step: string): void;
}

/** Labels that the phone draws itself, and prints while the product is still being saved. */
export interface ImmediateProductPrint {
  available(): boolean;
  warmFonts(): Promise<boolean>;
  /** Reads ahead what this product's label needs; true when the phone can draw it. Fails with a message for the user. */
  prepare(barcode: string): Promise<boolean>;
  mode(barcode: string): LabelMode;
  invalidate(): void;
  /** Why the last preparation failed; empty when it didn't. */
  error(): string;
  /** Prints once `accepted` settles: the save is in safe hands. Fails with a message for the user. */
  start(save: ImmediateSave, accepted: Promise<unknown>): Promise<Pick<LabelPrintJob, 'status' | 'problem'>>;
  /** What became of the label that a save asked for: "accepted" once the printer has it. */
  status(saveRequestId: Id): { state: string } | null;
  /** The phone draws the label of this save by itself, or did. */
  has(saveRequestId: Id): boolean;
  /** The product is stored in this version. Answers whether the phone began its label; fails as the print did. */
  saved(save: { saveRequestId: Id; savedProductVersion?: string }): Promise<boolean>;
  /** The product won't be stored: tells the user if its label is out. */
  failed(saveRequestId: Id, reason?: string): Promise<void>;
  /** Tells the phone's app again what it hasn't heard of the saves. */
  retryPending(): Promise<void>;
}

/** A save whose label was asked for. */
export interface LabelledSave {
  id: Id;
  identity: string;
  barcode: string;
  action?: { target: string } | undefined;
}

/** What the phone prints needn't come out of the shop's computer too. */
export interface BluetoothSaveRoute {
  /** Does nothing for other targets. Settles once the server knows, or the user has heard that it doesn't yet. */
  saved(save: LabelledSave, reply: PosProductSaveReply): Promise<unknown>;
  /** Tells the server again what it hasn't confirmed. */
  retryPending(): Promise<void>;
}

/** The label that a save asked for and that isn't out yet, though the database has the product. */
export interface StagedPrint {
  id: Id;
  identity: string;
  barcode: string;
  gid: number;
  savedProductVersion?: string;
  target: 'none' | 'bluetooth' | 'computer';
}

export interface StagedPrintRow extends StagedPrint {
  /** "attention": it failed, or nobody knows whether it came out; somebody has to look at the paper. */
  state: 'waiting' | 'sending' | 'done' | 'attention';
  updated_at: Instant;
  /** Why it didn't come out, for the user. */
  error?: string;
  manually_checked?: true;
}

/** Labels that come out after their save: one for each, its editor long closed. Other targets answer null. */
export interface StagedPrintOutbox {
  /** Notes the label; it isn't printed yet. */
  register(print: StagedPrint): Promise<StagedPrintRow | null>;
  /** Settles once the label is out or somebody has to look after it; where the phone can't print now, it goes on waiting. */
  complete(print: StagedPrint, isCurrent?: CurrencyTest): Promise<StagedPrintRow | null>;
  /** Settles once the label is noted. It comes out as soon as the phone can print. */
  enqueue(print: StagedPrint, isCurrent?: CurrencyTest): Promise<StagedPrintRow | null>;
  /** The user has seen to his printer: what was held back comes out. */
  resume(): void;
  /** Draws the button and the list anew. */
  refresh(): Promise<void>;
  hasPendingOutput(): boolean;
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
