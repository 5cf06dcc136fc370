/*
 * Has labels of the current job printed again, as a new job that takes its place on the page. The
 * request is first set in page.pendingReprint and noted on the device, and only then sent, so a
 * lost answer can be asked for again under the same request_id. A phone job is then sent at once;
 * other jobs are shown as a preview first.
 */
import type { ReprintRequest } from '../../../contract/label-print';
import { randomHex } from '../../core/bytes';
import { services } from '../../core/services';
import { callLabelPrintApi } from '../workbench-state/api';
import { holdPage } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { isRefused, requireJob, takeJob } from './job';
import { isPhoneJob } from './phone';
import { requireRecoveryRecord, saveRecoveryRecord } from './recovery-record';
import { previewRemaining, sendJob } from './sending';

export function dropReprint(): void {
  // Cleared before saving, because the record is built from the page. The job itself stays.
  page.pendingReprint = null;
  saveRecoveryRecord();
  services.clearLabelPreview();
}

/** Makes the job that was asked for, or finds it again. */
export async function submitReprint(): Promise<void> {
  const { pendingReprint } = page;
  if (!pendingReprint) return;
  const isCurrent = holdPage();
  try {
    const job = await callLabelPrintApi('reprint', pendingReprint);
    // takeJob saves the record, so the request has to be gone by then.
    page.pendingReprint = null;
    takeJob(job);
  } catch (error) {
    // After any other failure the request stays pending, since the server may have made the job.
    if (isRefused(error) && isCurrent()) dropReprint();
    throw error;
  }
}

async function reprint(prefix: string, items: ReprintRequest['items']): Promise<void> {
  const { id: job_id } = requireJob();
  if (page.pendingReprint) throw new Error('上次补打还没有核对，请先点“核对上次结果”。');
  page.pendingReprint = { job_id, request_id: `${prefix}${randomHex()}`, items };
  try {
    requireRecoveryRecord();
  } catch (error) {
    // Nothing was sent, so the request mustn't block the next try.
    page.pendingReprint = null;
    throw error;
  }
  await submitReprint();
  // Who stands at the shelf has just looked at them.
  await (isPhoneJob(requireJob()) ? sendJob() : previewRemaining());
}

export async function reprintItem(item_id: string, copies: number): Promise<void> {
  if (!Number.isInteger(copies) || copies < 1 || copies > 100) throw new Error('补打张数应为1至100');
  await reprint('reprint-item-', [{ item_id, copies }]);
}

export async function reprintPage(page_id: string, slots: readonly string[]): Promise<void> {
  if (slots.length === 0) throw new Error('请选择需要补打的价签');
  await reprint('reprint-', [{ page_id, slots: [...slots].sort() }]);
}

/** Everything whose paper nobody has confirmed. */
export async function reprintMissing(): Promise<void> {
  const { items, pages } = requireJob();
  // Sheets are compared by slot: "a", "b", "c" with "b" confirmed leaves "a" and "c". Without
  // sheets copies count: 3 with 1 confirmed leaves 2.
  const missing = pages
    ? pages
        .map(({ page_id, slots, confirmed_slots }) => ({
          page_id,
          slots: slots.map(({ slot_id }) => slot_id).filter((slot) => !confirmed_slots.includes(slot)),
        }))
        .filter(({ slots }) => slots.length > 0)
    : items
        .map(({ item_id, copies, confirmed_copies }) => ({ item_id, copies: copies - confirmed_copies }))
        .filter(({ copies }) => copies > 0);
  await reprint('reprint-', missing);
}
