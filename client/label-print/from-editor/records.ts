import type { LabelPrintScope, PreviewRequest, PrintItem, PrintStatus } from '../../../contract/label-print';
import type { Hash, Id } from '../../../contract/values';
import { isRecord } from '../../core/json-record';
import { keepText } from '../../core/kept-texts';
import { readJson } from '../../core/storage';

/** What the device knows of the labels that were printed from the editor: no save prints two. */

export const recordPrefix = 'varno-label-editor-print-v1:';
const notKept = '本机没有保存打印记录，价签没有打印。请清理手机存储后到打印里补打。';

export interface EditorPrintRecord {
  version: 1;
  /** Names the job on the server, however often it is asked for. */
  request_id: Id;
  barcode: string;
  gid: number;
  /** "new": nothing has gone to the printer; "attention": somebody has to look at the paper. */
  state: 'new' | 'accepted' | 'attention' | 'failed';
  spec: PreviewRequest & { preview_sha256?: Hash };
  job_id?: Id;
  status?: PrintStatus;
  error?: string;
  /** Milliseconds. */
  updated_at: number;
}

/** One for each save; where a save has no name, for each version of the product. */
export function recordKey(scope: LabelPrintScope, { gid, expected_version }: PrintItem, saveRequestId?: Id): string {
  const save = saveRequestId || JSON.stringify([gid, expected_version]);
  return `${recordPrefix}${JSON.stringify([scope.author_kind, scope.actor_key, scope.resource_id, scope.device_id, save])}`;
}

export function readRecord(key: string): EditorPrintRecord | null {
  const record = readJson(key);
  return isRecord(record) && record.version === 1 ? (record as unknown as EditorPrintRecord) : null;
}

type Changes = Partial<EditorPrintRecord>;

/** What became of the label. On a full phone the record stays as it was: enough to print nothing twice. */
export function noteRecord(key: string, record: EditorPrintRecord, changes: Changes = {}): boolean {
  Object.assign(record, changes, { updated_at: Date.now() });
  return keepText(key, JSON.stringify(record));
}

/** Before anything goes to the printer. Fails when the device doesn’t keep it: then nothing may be printed. */
export function keepRecord(key: string, record: EditorPrintRecord, changes?: Changes): void {
  if (!noteRecord(key, record, changes)) throw new Error(notKept);
}
