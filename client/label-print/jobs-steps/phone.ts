import type { ItemConfirmation, LabelPrintJob } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { hasPhonePort, immediateCall, UnansweredCall } from '../phone-port/calls';
import { callLabelPrintApi } from '../workbench-state/api';

/** Jobs that this phone prints by itself. Its app keeps what became of them, also without a line. */

export const isPhoneJob = ({ profile }: LabelPrintJob): boolean =>
  profile.target_kind === 'ANDROID_BLUETOOTH' && hasPhonePort();

async function askPhone(job_id: Id): Promise<LabelPrintJob> {
  try {
    return await immediateCall('print_status', { job_id });
  } catch (error) {
    if (error instanceof UnansweredCall) throw error;
    return callLabelPrintApi('get', { job_id });
  }
}

/** The job as far as anybody knows it. */
export async function readJob(job_id: Id, known: LabelPrintJob | null): Promise<LabelPrintJob> {
  const job = known?.id === job_id && isPhoneJob(known) ? known : await callLabelPrintApi('get', { job_id });
  return isPhoneJob(job) ? askPhone(job_id) : job;
}

/** Prints it, once however often it is asked for. */
export const printJob = (job: LabelPrintJob): Promise<LabelPrintJob> =>
  isPhoneJob(job) ? immediateCall('print', { job_id: job.id }) : callLabelPrintApi('dispatch', { job_id: job.id });

/** Answers whether the server knows it by now, too. */
export async function confirmOnPhone(job_id: Id, confirmations: readonly ItemConfirmation[]): Promise<boolean> {
  const replies = await Promise.all(confirmations.map((each) => immediateCall('confirm', { job_id, ...each })));
  return !replies.some(({ confirmation_sync_pending }) => confirmation_sync_pending);
}
