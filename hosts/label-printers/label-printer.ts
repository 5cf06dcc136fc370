import type { LabelDots, LabelPaper } from '../../contract/label-print';

/** A label that came out. */
export interface PrintedLabel extends LabelDots {
  /** The printer's id. */
  printer: string;
  /** PNG as base64. */
  picture: string;
  /** How the printer was told to find the next label. */
  detection: LabelPaper['detection'];
  /** When its first byte left the phone, as `Date.now()` counts. */
  sentAt: number;
  /** What it was printed for, as `send` was told: a job or a save. */
  source: string;
  /** The power failed while it was printed: the rest of it is missing. */
  isCutOff?: true;
}

export type PrinterCondition = 'ready' | 'printing' | 'no_paper' | 'cover_open';

export interface LabelPrinter {
  readonly id: string;
  readonly name: string;
  readonly mode: 'classic' | 'ble';
  readonly address: string;
  /** The end of its address, by which people tell two of a kind apart. */
  readonly tail: string;
  readonly bonded: boolean;
  readonly language: 'TSPL' | 'CPCL';
  /** The handheld's own: always there. */
  readonly builtin?: true;
  /**
   * Settles when the printer has taken all, which isn't to say that all came out: `state` tells. Fails when the printer
   * can't be reached, or is lost on the way; some never answer. Nothing but the records for tests heeds `source`.
   */
  send(bytes: Uint8Array, source?: string): Promise<void>;
  /** As it answers its status question; fails when it can't be reached, and some never answer. */
  state(): Promise<PrinterCondition>;
  /** All that it has put out since the page was opened. */
  readonly papers: readonly PrintedLabel[];
}
