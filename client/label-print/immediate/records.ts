import type { ImmediateLabelReport, LabelPrintScope } from '../../../contract/label-print';
import type { Hash, Id } from '../../../contract/values';
import { isRecord } from '../../core/json-record';
import { keepText } from '../../core/kept-texts';
import { isPresentPlace } from '../../core/sessions/product-place';
import { readJson, storedKeys } from '../../core/storage';
import type { PrintOutcome } from '../phone-port/actions';

/** What the phone knows of the labels that it printed while their products were being saved: no save prints two. */

export const recordPrefix = 'varno-immediate-label-save-v1:';
/** On the window, after every change of a record. */
const recordChangeEvent = 'varno-immediate-label-change';

export interface ImmediatePrintRecord {
  version: 1;
  saveRequestId: Id;
  barcode: string;
  /** For the user, should the save be refused. */
  name: string;
  scopeKey: string;
  /** Of everything that the label shows. */
  fingerprint: Hash;
  /** "printing": nobody has heard yet; "attention": somebody has to look at the paper. */
  state: 'printing' | 'accepted' | 'attention';
  saveState: ImmediateLabelReport['save_state'];
  /** Milliseconds. */
  createdAt: number;
  result?: PrintOutcome;
  error?: string;
  savedVersion: string | null;
  /** The phone's app hasn't heard of `saveState`. */
  markPending: boolean;
}

export interface KeptRecord {
  key: string;
  record: ImmediatePrintRecord;
}

const isPrintRecord = (value: unknown): value is ImmediatePrintRecord => isRecord(value) && value.version === 1;

export const recordKey = (scope: LabelPrintScope, saveRequestId: Id): string =>
  recordPrefix +
  JSON.stringify([scope.author_kind, scope.actor_key, scope.resource_id, scope.device_id, saveRequestId]);

export function readRecord(key: string): ImmediatePrintRecord | null {
  const record = readJson(key);
  return isPrintRecord(record) ? record : null;
}

/** Those of the present account in the present database, whatever way leads there by now. */
export const presentRecords = (keys = storedKeys(recordPrefix)): KeptRecord[] =>
  keys.flatMap((key) => {
    const record = readRecord(key);
    return record && isPresentPlace(record.scopeKey) ? [{ key, record }] : [];
  });

export function findRecord(saveRequestId: Id): KeptRecord | null {
  const ending = `,${JSON.stringify(saveRequestId)}]`;
  const [found] = presentRecords(storedKeys(recordPrefix).filter((key) => key.endsWith(ending)));
  return found ?? null;
}

/** Answers whether the phone really keeps it. */
export function keepRecord({ key, record }: KeptRecord): boolean {
  const isKept = keepText(key, JSON.stringify(record));
  window.dispatchEvent(new Event(recordChangeEvent));
  return isKept;
}

/** The print and the save end in any order. On a full phone the record stays as it was: enough to print nothing twice. */
export function changeRecord(key: string, changes: Partial<ImmediatePrintRecord>): void {
  const record = readRecord(key);
  if (record) keepRecord({ key, record: { ...record, ...changes } });
}
