import type { LabelPrintJob } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { isPaperWaiting, takePaperBack } from '../printing/print-system';
import { findJob, type JobPlace, reprintedJob, withStatus, writeJob } from './job-records';

/**
 * Labels that are printed again shouldn't come out twice, perhaps with the price of before: what the print system still has of
 * the first time is taken back. Answers whether nothing more will come of it.
 */
export async function takeEarlierBack(place: JobPlace, id: Id): Promise<boolean> {
  let earlierId = reprintedJob(place.db, id);
  // In place of one that never got to the printer, those that it should have replaced may wait there still.
  while (earlierId !== undefined && findJob(place, earlierId).job.status === 'FAILED_BEFORE_SUBMIT')
    earlierId = reprintedJob(place.db, earlierId);
  if (earlierId === undefined) return true;
  const { job, systemJob } = findJob(place, earlierId);
  // The print system didn't say in time what it calls it.
  if (!systemJob) return job.status !== 'DELIVERY_UNCERTAIN';
  if (!(await isPaperWaiting(systemJob))) return true;
  if (!hasAllMissing(findJob(place, id).job, job) || !(await takePaperBack(systemJob))) return false;
  const earlier = findJob(place, earlierId);
  writeJob(place.db, { ...earlier, job: withStatus(earlier.job, 'CANCELLED'), systemJob: '' });
  return true;
}

/** Else somebody still waits for the others. */
function hasAllMissing(again: LabelPrintJob, { items }: LabelPrintJob): boolean {
  const ordered = new Map(again.items.map(({ barcode, copies }) => [barcode, copies]));
  return items.every(
    ({ barcode, copies, confirmed_copies }) => (ordered.get(barcode) ?? 0) >= copies - confirmed_copies,
  );
}
