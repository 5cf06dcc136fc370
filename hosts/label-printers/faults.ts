import { readRecord, writeBesidePhone } from '../records';

/**
 * What is wrong with a label printer, by its id ("belt", "hm", "builtin"): with
 * `localStorage['stand-in:printer-faults'] = '{"belt":{"labelsLeft":2}}'` the belt printer has paper for two more. Read
 * whenever the printer is spoken to; all is well again without an entry.
 */
export interface PrinterFaults {
  isOff?: boolean;
  /** Out of reach: the phone looks for it a while. */
  isAway?: boolean;
  isCoverOpen?: boolean;
  /** Counts down; a new roll is a larger number, or none. */
  labelsLeft?: number;
  /** Its battery is spent half-way through what it is sent next; then it is off. */
  diesHalfway?: boolean;
  /** Prints everything, and never answers. */
  isSilent?: boolean;
  /** How long it takes to answer. */
  delayMs?: number;
}

const name = 'printer-faults';
const allFaults = (): Record<string, PrinterFaults> => readRecord(name, {});

export const faultsOf = (id: string): PrinterFaults => allFaults()[id] ?? {};

export function changeFaults(id: string, faults: PrinterFaults): void {
  writeBesidePhone(name, { ...allFaults(), [id]: faults });
}

/** Whether there was paper for one more label. */
export function takePaper(id: string): boolean {
  const faults = faultsOf(id);
  if (faults.isCoverOpen || faults.labelsLeft === 0) return false;
  if (faults.labelsLeft) changeFaults(id, { ...faults, labelsLeft: faults.labelsLeft - 1 });
  return true;
}
