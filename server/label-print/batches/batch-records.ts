/*
 * Keeps a batch as one row that holds just the kinds and job ids of its groups, as JSON. Reading
 * it back looks up each job afresh, so a batch shows the present state of its jobs and not the one
 * at the time it was sent.
 */
import type { LabelPrintBatch, PrintStatus, TemplateKind } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { notFound } from '../../requests/errors';
import { newId } from '../ids';
import { findJob, type JobPlace, keptMs } from '../jobs/job-records';

interface StoredGroup {
  template_kind: TemplateKind;
  job_id: Id;
}

export function addBatch({ db, accountId, now }: JobPlace, groups: readonly StoredGroup[]): Id {
  const id = newId('batch');
  // The condition names no account: whoever adds a batch clears out the outdated ones of
  // everybody.
  db.prepare('DELETE FROM label_batches WHERE created_at < ?').run(now - keptMs);
  db.prepare('INSERT INTO label_batches (id, account_id, created_at, groups) VALUES (?, ?, ?, ?)').run(
    ...[id, accountId, now, JSON.stringify(groups)],
  );
  return id;
}

export function readBatch(place: JobPlace, batch_id: Id): LabelPrintBatch {
  // The account is part of the condition, so a batch of another account is answered as not found,
  // just like an id that doesn't exist.
  const text = place.db
    .prepare<[Id, Id], string>('SELECT groups FROM label_batches WHERE id = ? AND account_id = ?')
    .pluck()
    .get(batch_id, place.accountId);
  if (text === undefined) throw notFound('没有找到这批价签。');
  const groups: StoredGroup[] = JSON.parse(text);
  return {
    batch_id,
    groups: groups.map(({ template_kind, job_id }) => {
      const { job } = findJob(place, job_id);
      return { template_kind, job_id, job, status: groupStatus(job.status) };
    }),
  };
}

/** No printer has had it, so it can be sent as if for the first time. */
const groupStatus = (status: PrintStatus): PrintStatus => (status === 'FAILED_BEFORE_SUBMIT' ? 'RENDERED' : status);
