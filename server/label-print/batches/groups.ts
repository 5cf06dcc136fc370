import type { LabelPrintBatch, PrintStatus } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { conflict, invalidInput, notFound } from '../../requests/errors';
import type { StoreAccess } from '../../rights/store-access';
import { findJob, type JobPlace, readPaper, withStatus, writeJob } from '../jobs/job-records';
import { previewJob } from '../jobs/submission';
import { readBatch } from './batch-records';

type Group = LabelPrintBatch['groups'][number] & { job_id: Id };

const done: ReadonlySet<PrintStatus> = new Set(['CONFIRMED_PRINTED', 'CANCELLED']);
const unsent: ReadonlySet<PrintStatus> = new Set(['RENDERED', 'FAILED_BEFORE_SUBMIT']);

/**
 * Before a phone takes a group to its printer. One group comes after the other: else nobody knows which labels are missing
 * after a jam. What was sent already stays as it is.
 */
export async function prepareGroup(
  access: StoreAccess,
  place: JobPlace,
  batchId: Id,
  kind: string,
): Promise<LabelPrintBatch> {
  const { groups } = readBatch(place, batchId);
  const { job_id, status } = groupOf(groups, kind);
  const earlier = groups.slice(
    0,
    groups.findIndex(({ template_kind }) => template_kind === kind),
  );
  if (earlier.some((group) => !done.has(group.status)))
    throw conflict('前一组价签还没有确认出纸，请先核对，再打印这一组。', 'EARLIER_GROUP_OPEN');
  if (status === 'RENDERED') {
    changeUnsent(place, job_id, 'RENDERED');
    await refuseUnseen(access, place, job_id);
  }
  return readBatch(place, batchId);
}

/** Since the preview prices may have changed. The group has the present ones from now on, once somebody has looked at them. */
async function refuseUnseen(access: StoreAccess, place: JobPlace, jobId: Id): Promise<void> {
  const seen = readPaper(place.db, jobId).sha256;
  const { preview_sha256: present, items = [] } = await previewJob(access, place, jobId);
  const problem = items.find(({ error }) => error)?.error;
  if (problem) throw invalidInput(`${problem}。请修改商品后再打印，或放弃这一组。`);
  if (present !== seen)
    throw conflict('商品在预览后有改动，这组价签已换成最新的，还没有打印。请核对后再打印。', 'PRODUCT_CHANGED');
}

/** Only what no printer has had. Its products go on waiting for their labels. */
export function abandonGroup(place: JobPlace, batchId: Id, kind: string): LabelPrintBatch {
  const { job_id, status } = groupOf(readBatch(place, batchId).groups, kind);
  if (status !== 'CANCELLED' && !changeUnsent(place, job_id, 'CANCELLED'))
    throw conflict('这组价签可能已经发送，请先核对打印状态。', 'ALREADY_SENT');
  return readBatch(place, batchId);
}

function groupOf(groups: LabelPrintBatch['groups'], kind: string): Group {
  const group = groups.find(({ template_kind }) => template_kind === kind);
  if (!group?.job_id) throw notFound('没有找到这组价签。');
  return { ...group, job_id: group.job_id };
}

/** Answers whether it was still unsent. */
function changeUnsent(place: JobPlace, jobId: Id, status: 'RENDERED' | 'CANCELLED'): boolean {
  return place.db
    .transaction((): boolean => {
      const stored = findJob(place, jobId);
      const isUnsent = unsent.has(stored.job.status);
      if (isUnsent && stored.job.status !== status)
        writeJob(place.db, { ...stored, job: withStatus(stored.job, status), phoneTake: '' });
      return isUnsent;
    })
    .immediate();
}
