/*
 * Finds out what became of a print job by asking the phone for its status, with a second between
 * questions. Asking pauses while the page is hidden and ends with an error once the held page is
 * no longer current.
 */
import type { LabelPrintJob, PrintStatus } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { holdPage } from '../workbench-state/context';
import type { PrintOutcome } from './actions';
import { immediateCall, UnansweredCall } from './calls';

const betweenQuestionsMs = 1000;
const longestPrintMs = 90_000;
const underWay: ReadonlySet<PrintStatus> = new Set(['RENDERED', 'DISPATCH_REQUESTED', 'SUBMITTING']);

const isPageVisible = (): boolean => document.visibilityState === 'visible';

/** For as long as the phone lies in a pocket. */
export async function pageSeen(): Promise<void> {
  while (!isPageVisible()) {
    await new Promise((seen) => document.addEventListener('visibilitychange', seen, { once: true }));
  }
}

async function askState(job_id: Id): Promise<LabelPrintJob | null> {
  try {
    return await immediateCall('print_status', { job_id });
  } catch (error) {
    // On a hidden page silence proves nothing, so null makes jobOutcome ask again; a refusal, or
    // silence on a visible page, is thrown.
    if (error instanceof UnansweredCall && !isPageVisible()) return null;
    throw error;
  }
}

/** What became of a job whose answer didn't arrive. Nothing is sent again. */
export async function jobOutcome(job_id: Id): Promise<PrintOutcome> {
  const isCurrent = holdPage();
  for (const since = performance.now(); ; ) {
    await pageSeen();
    if (!isCurrent()) throw new UnansweredCall('用户或商品数据库已改变，请核对已打印的价签。');
    const job = await askState(job_id);
    // After 90 seconds a job is returned even if still under way, so callers must expect a status
    // such as SUBMITTING.
    if (job && (!underWay.has(job.status) || performance.now() - since > longestPrintMs)) return job;
    await new Promise((waited) => setTimeout(waited, betweenQuestionsMs));
  }
}
