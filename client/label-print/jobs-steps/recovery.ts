import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { upperRooms } from '../workbench-state/upper-rooms';
import { findJob, jobGone } from './job';
import { storedRecord } from './recovery-record';

/** After a start: the job that the page was left with, or a request whose answer was lost. */
export async function restoreRecovery(): Promise<void> {
  const { pending_reprint = null, ...record } = storedRecord() ?? {};
  page.pendingReprint = pending_reprint;
  page.recovery = Object.keys(record).length > 0 ? record : null;
  if (record.job_id) {
    if (!(await findJob(record.job_id))) setStatus(jobGone, true);
  } else {
    upperRooms.renderJob();
    if (page.recovery || pending_reprint) setStatus('上次提交的结果还不清楚，请先核对。', true);
  }
}
