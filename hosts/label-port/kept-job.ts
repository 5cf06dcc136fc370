import type { ItemConfirmation, LabelPrintItem, LabelPrintJob, PrintStatus } from '../../contract/label-print';
import type { Id } from '../../contract/values';
import type { Outcome } from './transfer';

/** What the phone itself remembers of a job. */
export interface KeptJob {
  begun_at: number;
  resource_id: Id;
  take_id: Id;
  /** Null until the server has handed it over. */
  job: LabelPrintJob | null;
  /** Before the end, what is true if the app is closed now. */
  outcome: Outcome;
  is_outcome_told: boolean;
  /** Those that the server hasn't heard of. */
  confirmations: ItemConfirmation[];
}

const isOut = ({ copies, confirmed_copies }: LabelPrintItem): boolean => confirmed_copies === copies;
export const isAllOut = ({ items }: Pick<LabelPrintJob, 'items'>): boolean => items.every(isOut);

/** The job as it stands at the printer; null while there is none. */
export function shownJob(kept: KeptJob, isPrinting: boolean): LabelPrintJob | null {
  const { job, outcome, is_outcome_told, confirmations } = kept;
  if (!job) return null;
  const status: PrintStatus = isPrinting ? 'SUBMITTING' : outcome.status;
  const isDone = isAllOut(job);
  const statusOf = (item: LabelPrintItem): PrintStatus => {
    if (isOut(item)) return 'CONFIRMED_PRINTED';
    return !isPrinting && outcome.unsent_items?.includes(item.item_id) ? 'FAILED_BEFORE_SUBMIT' : status;
  };
  return {
    ...job,
    status: isDone ? 'CONFIRMED_PRINTED' : status,
    items: job.items.map((item) => ({ ...item, status: statusOf(item) })),
    problem: isDone || isPrinting ? '' : outcome.problem,
    confirmation_sync_pending: confirmations.length > 0,
    result_sync_pending: !is_outcome_told && !isPrinting,
  };
}

/** Somebody has looked at the paper: so many labels of a product have come out, in all. */
export function withConfirmation(kept: KeptJob & { job: LabelPrintJob }, confirmation: ItemConfirmation): KeptJob {
  const { confirmation_id, item_id, confirmed_copies } = confirmation;
  if (kept.outcome.status === 'FAILED_BEFORE_SUBMIT') throw new Error('这批价签还没有送到打印机，不能确认出纸。');
  const item = kept.job.items.find((one) => one.item_id === item_id);
  if (!item) throw new Error('没有找到这件商品的打印记录。');
  if (!(confirmed_copies >= Math.max(1, item.confirmed_copies) && confirmed_copies <= item.copies))
    throw new Error('累计已出纸张数不能减少或超过本任务张数');
  const items = kept.job.items.map((one) => (one === item ? { ...one, confirmed_copies } : one));
  const others = kept.confirmations.filter((one) => one.confirmation_id !== confirmation_id);
  return { ...kept, job: { ...kept.job, items }, confirmations: [...others, confirmation] };
}
