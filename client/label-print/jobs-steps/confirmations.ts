/*
 * Records which labels have come out on paper, counted by product, by sheet or for a whole job.
 * Each exported function starts from the job on the page and gives the confirmation an id that
 * stays the same on a repeat. It then goes to the server, or to the phone's app for a job that the
 * phone prints itself. Both ways end in takeConfirmed, which puts the resulting job on the page
 * and refreshes the list of waiting labels.
 */
import type { ItemConfirmation, LabelPrintJob, PaperConfirmation } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { randomHex } from '../../core/bytes';
import { services } from '../../core/services';
import { callLabelPrintApi } from '../workbench-state/api';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { requireJob, takeJob } from './job';
import { confirmOnPhone, isPhoneJob } from './phone';
import { refreshJob } from './sending';

const wrongCount = '累计已出纸张数不能减少或超过本任务张数';
const nothingChosen = '请选择本页实际打印出的价签';

/**
 * Ids live in memory only, and only for one page.generation; the first confirmation after a change
 * starts with an empty map.
 */
let sent = { generation: page.generation, ids: new Map<string, Id>() };

/** The same confirmation has the same id, however often it is sent. */
function confirmationId(prefix: string, ...what: readonly unknown[]): Id {
  if (sent.generation !== page.generation) sent = { generation: page.generation, ids: new Map() };
  // The key holds the values but not the prefix. Job "job-1", item "item-1" and count 2 give the
  // same id at every repeat, while count 3 gets a new one.
  const key = JSON.stringify(what);
  const id = sent.ids.get(key) ?? `${prefix}${randomHex()}`;
  sent.ids.set(key, id);
  return id;
}

/** What is on the shelf by now leaves the list of products that wait for a label. */
function takeConfirmed(job: LabelPrintJob, message: string): void {
  takeJob(job);
  services.showWaitingLabels();
  setStatus(job.confirmation_sync_pending ? '出纸确认已记录，等待同步。' : message);
}

type ItemCount = Omit<ItemConfirmation, 'confirmation_id'>;
const isItemCount = (entry: PaperConfirmation['items'][number]): entry is ItemCount => 'item_id' in entry;

/** Until there is a line, only the phone knows it. */
function noteConfirmed(job: LabelPrintJob, counts: readonly ItemCount[]): LabelPrintJob {
  // Counts replace the old ones, they aren't added; items without an entry keep theirs.
  const confirmed = new Map(counts.map(({ item_id, confirmed_copies }) => [item_id, confirmed_copies]));
  const items = job.items.map((item) => ({
    ...item,
    confirmed_copies: confirmed.get(item.item_id) ?? item.confirmed_copies,
  }));
  // The pending flag makes takeConfirmed report that the confirmation waits for the server, and
  // keeps canAbandon false.
  return { ...job, items, confirmation_sync_pending: true };
}

/** The phone keeps what has come out, also without a line. */
async function confirmPhonePaper(job: LabelPrintJob, counts: readonly ItemCount[], message: string): Promise<void> {
  const confirmations = counts.map((count) => ({
    ...count,
    confirmation_id: confirmationId('confirm-item-', job.id, count.item_id, count.confirmed_copies),
  }));
  const isKnown = await confirmOnPhone(job.id, confirmations);
  // Once no reply is pending, the job is read anew and requireJob returns that fresh one.
  // Otherwise the job at hand is shown with the new counts.
  if (isKnown) await refreshJob();
  takeConfirmed(isKnown ? requireJob() : noteConfirmed(job, counts), message);
}

/** So many labels of a product have come out, in all. */
export async function confirmItemCopies(item_id: Id, confirmed_copies: number): Promise<void> {
  const job = requireJob();
  const { id: job_id, items } = job;
  const item = items.find((candidate) => candidate.item_id === item_id);
  // The count is a running total. With 3 copies and 2 confirmed, 2 and 3 pass, while 1 and 4 are
  // refused; an unknown item fails with the same error.
  const isPossible =
    item && Number.isInteger(confirmed_copies) && confirmed_copies >= Math.max(1, item.confirmed_copies);
  if (!isPossible || confirmed_copies > item.copies) throw new Error(wrongCount);
  if (isPhoneJob(job)) return confirmPhonePaper(job, [{ item_id, confirmed_copies }], '出纸确认已保存。');
  const confirmation_id = confirmationId('confirm-item-', job_id, item_id, confirmed_copies);
  takeConfirmed(
    await callLabelPrintApi('confirm', { job_id, confirmation_id, item_id, confirmed_copies }),
    '出纸确认已保存。',
  );
}

/** These labels of a sheet have come out. */
export async function confirmPage(page_id: Id, chosen: readonly Id[]): Promise<void> {
  if (chosen.length === 0) throw new Error(nothingChosen);
  const { id: job_id } = requireJob();
  // Sorted, so that choosing "b", "a" or "a", "b" gives the same id; the copy leaves the caller's
  // list untouched.
  const slots = [...chosen].sort();
  const confirmation_id = confirmationId('confirm-page-', job_id, page_id, slots);
  const job = await callLabelPrintApi('confirm_page', { job_id, page_id, confirmation_id, slots });
  takeConfirmed(job, '本页出纸确认已保存；刷新不会再次打印。');
}

/** All of this has come out. */
export async function confirmPaper(items: PaperConfirmation['items']): Promise<void> {
  const job = requireJob();
  const message = '出纸确认已保存；刷新不会再次打印。';
  // The phone takes counts by item only, so a job with sheets goes to the server even when the
  // phone prints it.
  if (isPhoneJob(job) && !job.pages) return confirmPhonePaper(job, items.filter(isItemCount), message);
  const { id: job_id } = job;
  const confirmation_id = confirmationId('confirm-paper-', job_id, items);
  takeConfirmed(await callLabelPrintApi('confirm_paper', { job_id, confirmation_id, items }), message);
}
