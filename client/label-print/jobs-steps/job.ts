import type { LabelPrintBatch, LabelPrintJob } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { emptyPreview } from '../jobs-preview/preview-view';
import { holdPage } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { readJob } from './phone';
import { saveRecoveryRecord } from './recovery-record';

export const jobGone = '这次打印任务已不存在。请重新选择商品打印。';

/** Its group is as far as the job. */
function withJob(batch: LabelPrintBatch | null, job: LabelPrintJob): LabelPrintBatch | null {
  const groups = batch?.groups.map((group) =>
    group.job_id === job.id ? { ...group, job, status: job.status } : group,
  );
  return batch && { ...batch, groups: groups ?? [] };
}

/** From now on this is the job on the page; the device notes it. */
export function takeJob(job: LabelPrintJob): void {
  page.job = job;
  page.batch = withJob(page.batch, job);
  // The server knows the rest of what was sent.
  page.recovery = { ...(page.batch && { batch_id: page.batch.batch_id }), job_id: job.id };
  page.continuedJob = null;
  saveRecoveryRecord();
  emptyPreview();
  services.renderLabelJob();
  services.updateLabelControls();
}

export function dropJob(): void {
  Object.assign(page, { job: null, batch: null, recovery: null, pendingReprint: null, continuedJob: null });
  saveRecoveryRecord();
  services.renderLabelJob();
  services.clearLabelPreview();
}

export function requireJob(): LabelPrintJob {
  if (!page.job) throw new Error('现在没有打印任务。');
  return page.job;
}

const lost = new Set([404, 410]);
const refused = new Set([400, 404, 409, 410, 422]);

/** A repeated request would be refused again. Everything else may still have been done, or may yet be. */
export const isRefused = (error: unknown): boolean => refused.has(errorStatus(error));

/** What the server no longer has must not keep the page shut: it is dropped. */
export async function findAgain(read: () => Promise<void>): Promise<boolean> {
  const isCurrent = holdPage();
  try {
    await read();
    return true;
  } catch (error) {
    if (!lost.has(errorStatus(error)) || !isCurrent()) throw error;
    dropJob();
    return false;
  }
}

export const findJob = (job_id: Id): Promise<boolean> =>
  findAgain(async () => takeJob(await readJob(job_id, page.job)));
