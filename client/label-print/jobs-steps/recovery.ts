import { services } from '../../core/services';
import { callLabelPrintApi } from '../workbench-state/api';
import { type PrintRecoveryRecord, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { takeBatch } from './batches';
import { findAgain, findJob, jobGone } from './job';
import { storedRecord } from './recovery-record';

async function findWork({ batch_id, job_id }: PrintRecoveryRecord): Promise<boolean> {
  if (!batch_id) return job_id !== undefined && findJob(job_id);
  const isThere = await findAgain(async () => takeBatch(await callLabelPrintApi('batch_get', { batch_id }), job_id));
  // The phone may know more of it, and labels that are printed again have a job beside the batch.
  const current = job_id ?? page.job?.id;
  return isThere && current !== undefined && findJob(current);
}

/** After a start: the job that the page was left with, or a request whose answer was lost. */
export async function restoreRecovery(): Promise<void> {
  const { pending_reprint = null, ...record } = storedRecord() ?? {};
  page.pendingReprint = pending_reprint;
  page.recovery = Object.keys(record).length > 0 ? record : null;
  if (record.job_id || record.batch_id) {
    if (!(await findWork(record))) setStatus(jobGone, true);
  } else {
    services.renderLabelJob();
    if (page.recovery || pending_reprint) setStatus('上次提交的结果还不清楚，请先核对。', true);
  }
}
