import type { gallery } from './gallery';
import type { PrintedLabel } from './label-printers/label-printer';
import type { labelCounts } from './label-printers/printed-labels';
import type { spoken } from './payment-speech';
import type { PrintedReceipt } from './receipts/printer';

interface StandIn {
  /**
   * Pulls the scanner's trigger before a code: `await standIn.scan('7793017017545')` in the console or in a test. True when the
   * page took the code. `type` is what the terminal calls the kind of code, such as "EAN-13" or "QR".
   */
  scan(value: string, type?: string): Promise<boolean>;
  /** The receipts that lie in front of a handheld terminal's printer. */
  readonly printed: readonly PrintedReceipt[];
  /**
   * The labels that came out of all label printers since the page was opened. What is wrong with a printer is written into
   * `localStorage['stand-in:printer-faults']`, as `PrinterFaults` says.
   */
  readonly labels: readonly PrintedLabel[];
  labelCounts: typeof labelCounts;
  /** The payments that it has said aloud since the page was opened. */
  readonly spoken: Readonly<typeof spoken>;
  /**
   * The pictures of calculated tables that it has put into its gallery since the page was opened. `hosts/gallery.ts` says how
   * to let it refuse one.
   */
  readonly gallery: Readonly<typeof gallery>;
}

declare global {
  interface Window {
    /** What a person does with the device itself. */
    standIn?: StandIn;
  }
}

const typesByLength: Readonly<Record<number, string>> = { 8: 'EAN-8', 12: 'UPC-A', 13: 'EAN-13' };

/** Whether the page wants the codes handed over. Otherwise the terminal types them, as other scanners do. */
let isHandingOver = false;

export function setScanOptions(isWanted: boolean): { ok: true } {
  isHandingOver = isWanted;
  return { ok: true };
}

export const scanner: Pick<StandIn, 'scan'> = {
  async scan(value, type = typesByLength[value.length] ?? 'CODE-128') {
    const isTaken = (await window.VarnoSunmiHandheld?.receiveHardwareScan({ value, type })) ?? false;
    return isTaken || (!isHandingOver && typeCode(value));
  },
};

/** Into whatever has the cursor, with Enter at the end; true when something there took it. */
function typeCode(code: string): boolean {
  const target = document.activeElement ?? document.body;
  const field = target instanceof HTMLInputElement ? target : null;
  const press = (key: string): boolean =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  for (const digit of code) if (press(digit) && field) document.execCommand('insertText', false, digit);
  const isLeftToField = press('Enter');
  if (isLeftToField) field?.form?.requestSubmit();
  return !isLeftToField || field !== null;
}
