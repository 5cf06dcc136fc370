import {
  type BatchPreviewRequest,
  type BatchSubmitRequest,
  type PrintItem,
  type SubmitRequest,
  templateKinds,
  templateVersion,
} from '../../../contract/label-print';
import { isRecord } from '../../core/json-record';
import { keepText } from '../../core/kept-texts';
import { readJson, readText } from '../../core/storage';
import { type PendingReprint, type PrintRecoveryRecord, page } from '../workbench-state/page';
import { recoveryKey } from '../workbench-state/stored';

const notKept = '本机存储空间不足或被禁用，没有打印。请清理后重试。';

/** What the device has to know to find the job again; null when there is none. */
function presentRecord(): PrintRecoveryRecord | null {
  const { recovery, job, pendingReprint } = page;
  if (!recovery && !job && !pendingReprint) return null;
  const job_id = job?.id ?? recovery?.job_id;
  return { ...recovery, ...(job_id && { job_id }), pending_reprint: pendingReprint };
}

/** The record as this window has last read or written it. */
let keptHere = '';

/** Answers whether the device keeps it. */
export function saveRecoveryRecord(): boolean {
  if (!page.scope) return false;
  const key = recoveryKey(page.scope);
  const record = presentRecord();
  // By now it may be that of a job in another window, which goes on.
  if (!record && readText(key) !== keptHere) return true;
  const text = JSON.stringify(record);
  const isKept = keepText(key, text);
  if (isKept) keptHere = text;
  return isKept;
}

/** Before a request that makes a job: if its answer is lost, only the record can tell that it was sent. */
export function requireRecoveryRecord(): void {
  if (!saveRecoveryRecord()) throw new Error(notKept);
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

const isPrintItem = (value: unknown): value is PrintItem =>
  isRecord(value) &&
  [value.barcode, value.expected_version].every((member) => typeof member === 'string') &&
  [value.gid, value.copies].every(Number.isInteger);

const isBatchLine = (value: unknown): value is BatchPreviewRequest['lines'][number] =>
  isRecord(value) && isPrintItem(value) && templateKinds.some((kind) => kind === value.template_kind);

/** The request whose answer is missing. */
export function submissionIn(record: Record<string, unknown>): SubmitRequest | BatchSubmitRequest | null {
  const { request_id, profile_id, profile_version, preview_sha256, items, lines, profile_by_kind } = record;
  if (!isText(request_id) || !isText(preview_sha256)) return null;
  if (Array.isArray(lines) && lines.every(isBatchLine) && isRecord(profile_by_kind))
    return { request_id, lines, profile_by_kind, preview_sha256 };
  if (!isText(profile_id) || !isText(profile_version)) return null;
  if (!Array.isArray(items) || !items.every(isPrintItem)) return null;
  return { request_id, profile_id, profile_version, template_version_id: templateVersion, items, preview_sha256 };
}

function jobIn({ job_id, batch_id }: Record<string, unknown>): Pick<PrintRecoveryRecord, 'job_id' | 'batch_id'> | null {
  const known = { ...(isText(job_id) && { job_id }), ...(isText(batch_id) && { batch_id }) };
  return Object.keys(known).length > 0 ? known : null;
}

function reprintIn(record: unknown): PendingReprint | null {
  if (!isRecord(record) || !isText(record.job_id) || !isText(record.request_id)) return null;
  if (!Array.isArray(record.items) || !record.items.every(isRecord)) return null;
  return { job_id: record.job_id, request_id: record.request_id, items: record.items as PendingReprint['items'] };
}

/** What this device was left with; what can't be read counts as nothing. */
export function storedRecord(): PrintRecoveryRecord | null {
  if (!page.scope) return null;
  const key = recoveryKey(page.scope);
  keptHere = readText(key);
  const record = readJson(key);
  if (!isRecord(record)) return null;
  const pending_reprint = reprintIn(record.pending_reprint);
  const known = jobIn(record) ?? submissionIn(record);
  return known || pending_reprint ? { ...known, pending_reprint } : null;
}
