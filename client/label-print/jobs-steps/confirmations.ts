import type { LabelPrintJob, PaperConfirmation } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { randomHex } from '../../core/bytes';
import { callLabelPrintApi } from '../workbench-state/api';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { upperRooms } from '../workbench-state/upper-rooms';
import { requireJob, takeJob } from './job';

const wrongCount = '累计已出纸张数不能减少或超过本任务张数';
const nothingChosen = '请选择本页实际打印出的价签';

let sent = { generation: page.generation, ids: new Map<string, Id>() };

/** The same confirmation has the same id, however often it is sent. */
function confirmationId(prefix: string, ...what: readonly unknown[]): Id {
  if (sent.generation !== page.generation) sent = { generation: page.generation, ids: new Map() };
  const key = JSON.stringify(what);
  const id = sent.ids.get(key) ?? `${prefix}${randomHex()}`;
  sent.ids.set(key, id);
  return id;
}

/** What is on the shelf by now leaves the list of products that wait for a label. */
function takeConfirmed(job: LabelPrintJob, message: string): void {
  takeJob(job);
  upperRooms.showWaitingProducts();
  setStatus(job.confirmation_sync_pending ? '出纸确认已记录，等待同步。' : message);
}

/** So many labels of a product have come out, in all. */
export async function confirmItemCopies(item_id: Id, confirmed_copies: number): Promise<void> {
  const { id: job_id, items } = requireJob();
  const item = items.find((candidate) => candidate.item_id === item_id);
  const isPossible =
    item && Number.isInteger(confirmed_copies) && confirmed_copies >= Math.max(1, item.confirmed_copies);
  if (!isPossible || confirmed_copies > item.copies) throw new Error(wrongCount);
  const confirmation_id = confirmationId('confirm-item-', job_id, item_id, confirmed_copies);
  const job = await callLabelPrintApi('confirm', { job_id, confirmation_id, item_id, confirmed_copies });
  takeConfirmed(job, '出纸确认已保存。');
}

/** These labels of a sheet have come out. */
export async function confirmPage(page_id: Id, chosen: readonly Id[]): Promise<void> {
  if (chosen.length === 0) throw new Error(nothingChosen);
  const { id: job_id } = requireJob();
  const slots = [...chosen].sort();
  const confirmation_id = confirmationId('confirm-page-', job_id, page_id, slots);
  const job = await callLabelPrintApi('confirm_page', { job_id, page_id, confirmation_id, slots });
  takeConfirmed(job, '本页出纸确认已保存；刷新不会再次打印。');
}

/** All of this has come out. */
export async function confirmPaper(items: PaperConfirmation['items']): Promise<void> {
  const { id: job_id } = requireJob();
  const confirmation_id = confirmationId('confirm-paper-', job_id, items);
  const job = await callLabelPrintApi('confirm_paper', { job_id, confirmation_id, items });
  takeConfirmed(job, '出纸确认已保存；刷新不会再次打印。');
}
