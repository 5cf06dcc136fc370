import type { LabelPrintBatch, TemplateKind } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { callLabelPrintApi } from '../workbench-state/api';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { takeJob } from './job';
import { done, hasOnly, isUnsynchronised, unsent } from './statuses';

/** A batch prints one kind of label after the other: each of its groups has a job of its own. */

export type BatchGroup = LabelPrintBatch['groups'][number];

/** The one that is to be printed now; null while the one before isn't finished. */
export function nextGroup(batch: LabelPrintBatch | null): BatchGroup | null {
  const open = batch?.groups.find(({ status }) => !done.has(status));
  return open && unsent.has(open.status) ? open : null;
}

/** The page goes on with the same job, or with the first that isn't finished. */
export function takeBatch(batch: LabelPrintBatch, job_id: Id | null | undefined = page.job?.id): void {
  const jobs = batch.groups.flatMap(({ job }) => job ?? []);
  const current = jobs.find(({ id }) => id === job_id) ?? jobs.find((job) => !hasOnly(job, done)) ?? jobs[0];
  if (!current) throw new Error('没有收到打印任务，请稍后刷新。');
  page.batch = batch;
  takeJob(current);
}

/** After everything that may have finished a group. */
export async function refreshBatch(): Promise<void> {
  const { batch, job } = page;
  if (!batch) return;
  const now = await callLabelPrintApi('batch_get', { batch_id: batch.batch_id });
  const isOfBatch = now.groups.some(({ job_id }) => job_id === job?.id);
  // Labels that are printed again have a job beside the batch, and the phone may know more than the server.
  const isAhead = job !== null && (isOfBatch ? isUnsynchronised(job) : !hasOnly(job, done));
  if (!isAhead) return takeBatch(now);
  page.batch = now;
  takeJob(job);
}

/** Its products go on waiting for their labels. */
export async function abandonGroup(template_kind: TemplateKind): Promise<void> {
  const { batch } = page;
  if (!batch) return;
  takeBatch(await callLabelPrintApi('batch_abandon', { batch_id: batch.batch_id, template_kind }));
  setStatus('这一组不打印了，商品仍在待打印列表。');
}
