/*
 * Measures one backup run and keeps a short history of finished runs in storage. An attempt adds
 * up what is reported to it until finish closes it and returns the record; a store puts such a
 * record in front of the earlier ones, under a key made from the scope. The two don't call each
 * other: the caller has to pass the finished record on.
 */
import { isRecord } from '../../core/json-record';
import type { BackupAttempt, BackupAttemptOptions, BackupAttemptRecord, BackupHistoryStore } from '../copying/services';

const keptRecords = 30;
const longestError = 180;
const storagePrefix = 'varno-product-backup-history-v1:';

function firstMode({ request_cursor, cursor, ready }: BackupAttemptOptions['initial'] & object) {
  // A requested cursor that differs from the one reached means a run stopped halfway: 40 against
  // 20 resumes, 20 against 20 doesn't. A missing cursor counts as 0.
  const isInterrupted = (request_cursor ?? null) !== null && Number(request_cursor) !== Number(cursor ?? 0);
  if (isInterrupted) return 'resume';
  return ready ? 'incremental' : 'full';
}

/** Counts what one run brings. */
export function createAttempt({
  trigger = 'automatic',
  initial = {},
  now = () => performance.now(),
  startedAt = Date.now(),
}: BackupAttemptOptions = {}): BackupAttempt {
  const begun = now();
  let isOpen = true;
  const record: BackupAttemptRecord = {
    started_at: startedAt,
    duration_ms: 0,
    response_bytes: 0,
    pages: 0,
    upserts: 0,
    deletes: 0,
    categories: 0,
    units: 0,
    mode: firstMode(initial),
    trigger,
    status: 'running',
    item_count: null,
    error: '',
  };
  return {
    bytes(count) {
      if (isOpen && Number.isFinite(count) && count > 0) record.response_bytes += count;
    },
    metadata({ categories = [], subcategories = [], units = [] }) {
      // Sets the counts instead of adding to them, so metadata that is read twice isn't counted
      // twice.
      if (isOpen) Object.assign(record, { categories: categories.length + subcategories.length, units: units.length });
    },
    page({ events }) {
      if (!isOpen) return;
      record.pages += 1;
      for (const { operation } of events) {
        if (operation === 'delete') record.deletes += 1;
        else if (operation === 'upsert') record.upserts += 1;
      }
    },
    rebuild() {
      if (isOpen) record.mode = 'rebuild';
    },
    finish({ complete, item_count = 0 }, failure) {
      // A second finish changes nothing and returns the same record, with the first outcome.
      if (!isOpen) return record;
      isOpen = false;
      // A run that ends without a failure but also without complete counts as failed, with an
      // empty error.
      const isSuccess = !failure && complete === true;
      const error = failure ? (failure instanceof Error && failure.message) || String(failure) : '';
      return Object.assign(record, {
        duration_ms: Math.max(0, Math.round(now() - begun)),
        status: isSuccess ? 'success' : 'failed',
        item_count: isSuccess ? item_count : null,
        error: error.slice(0, longestError),
      });
    },
  };
}

function isFinished(value: unknown): value is BackupAttemptRecord {
  return isRecord(value) && (value.status === 'success' || value.status === 'failed');
}

/** The last runs of each copy; one that can't be read has none. */
export function createStore(storage: Pick<Storage, 'getItem' | 'setItem'>): BackupHistoryStore {
  const keyOf = (scope: string): string => storagePrefix + encodeURIComponent(scope);
  const list = (scope: string): BackupAttemptRecord[] => {
    if (!scope) return [];
    try {
      const kept: unknown = JSON.parse(storage.getItem(keyOf(scope)) ?? '[]');
      return Array.isArray(kept) ? kept.filter(isFinished).slice(0, keptRecords) : [];
    } catch {
      return [];
    }
  };
  return {
    list,
    append(scope, record) {
      if (!scope) return false;
      try {
        const records = [{ ...record, error: record.error.slice(0, longestError) }, ...list(scope)];
        // One new record before 30 kept ones makes 31, and the cut drops the oldest. A full
        // storage makes setItem throw, which ends in false.
        storage.setItem(keyOf(scope), JSON.stringify(records.slice(0, keptRecords)));
        return true;
      } catch {
        return false;
      }
    },
  };
}
