import type { Id } from '../../../contract/values';
import { services } from '../../core/services';
import { immediateCall } from '../phone-port/calls';
import {
  changeRecord,
  findRecord,
  type ImmediatePrintRecord,
  type KeptRecord,
  presentRecords,
  readRecord,
} from './records';

/** Tells the phone's app what became of the save whose label it printed; through it the server learns of the label. */

const telling = new Map<string, Promise<void>>();

function tell(kept: KeptRecord): Promise<void> {
  const known = telling.get(kept.key);
  if (known) return known;
  const run = tellOnce(kept).finally(() => telling.delete(kept.key));
  telling.set(kept.key, run);
  return run;
}

async function tellOnce({ key, record }: KeptRecord): Promise<void> {
  if (!record.markPending) return;
  const { saveRequestId: save_request_id, saveState: save_state, savedVersion: saved_version } = record;
  try {
    await immediateCall('label_mark_immediate_save', { save_request_id, save_state, saved_version });
  } catch {
    // It is told again in a moment.
    return;
  }
  const latest = readRecord(key);
  if (latest?.saveState === save_state && latest.savedVersion === saved_version) {
    changeRecord(key, { markPending: false });
  }
}

export async function retryPending(): Promise<void> {
  await Promise.all(presentRecords().map(tell));
}

/** Answers whether that is news. A product that was stored stays stored. */
function noteSave({ key, record }: KeptRecord, saveState: 'confirmed' | 'failed', savedVersion: string | null) {
  const isKnown = record.saveState === saveState && record.savedVersion === savedVersion;
  if (isKnown || (record.saveState === 'confirmed' && saveState === 'failed')) return false;
  const mark = { saveState, savedVersion, markPending: true };
  changeRecord(key, mark);
  void tell({ key, record: { ...record, ...mark } });
  return true;
}

/** False when the phone has printed no label for this save. */
export function noteStoredSave(saveRequestId: Id, savedVersion: string | null): boolean {
  const kept = findRecord(saveRequestId);
  if (kept) noteSave(kept, 'confirmed', savedVersion);
  return kept !== null;
}

/** What lies in front of the printer, as far as anybody knows. */
const mayBeOnPaper = ({ state, result }: ImmediatePrintRecord): boolean =>
  state !== 'attention' || result?.status === 'DELIVERY_UNCERTAIN';

/** Its label shows what the shop doesn't have: whoever holds it has to know. The save may still be repeated. */
export function noteFailedSave(saveRequestId: Id): void {
  const kept = findRecord(saveRequestId);
  if (!kept || !noteSave(kept, 'failed', null) || !mayBeOnPaper(kept.record)) return;
  const { name, barcode } = kept.record;
  services.notice(`“${name || barcode}”没有保存成功，刚打印的价签先不要贴。`, true);
}
