import type { LabelPrintBatch, LabelPrintJob, PrintStatus } from '../../../contract/label-print';

const labels: Readonly<Record<PrintStatus, string>> = {
  RENDERED: '待发送',
  DISPATCH_REQUESTED: '等待门店电脑',
  SUBMITTING: '正在送往打印机',
  SUBMITTED_TO_OS: '已提交，等待出纸确认',
  DELIVERY_UNCERTAIN: '结果不确定，请核对纸张',
  FAILED_BEFORE_SUBMIT: '发送前失败',
  CONFIRMED_PRINTED: '已确认出纸',
  CANCELLED: '已取消',
};

/** A newer server may know further words; they are shown as they come. */
export const statusLabel = (status: string): string => (labels as Record<string, string>)[status] ?? status;

type Class = ReadonlySet<PrintStatus>;

export const readyToSend: Class = new Set(['RENDERED']);
export const inFlight: Class = new Set(['DISPATCH_REQUESTED', 'SUBMITTING']);
export const awaitingPaper: Class = new Set(['SUBMITTED_TO_OS', 'DELIVERY_UNCERTAIN']);
export const unsent: Class = new Set(['RENDERED', 'FAILED_BEFORE_SUBMIT']);
export const done: Class = new Set(['CONFIRMED_PRINTED', 'CANCELLED']);

/** Of its products and its sheets. */
export const lineStatuses = ({ items, pages = [] }: LabelPrintJob): PrintStatus[] =>
  [...items, ...pages].map(({ status }) => status);

export const hasLine = (job: LabelPrintJob, statuses: Class): boolean =>
  lineStatuses(job).some((status) => statuses.has(status));

/** A job without any line is none of them. */
export function hasOnly(job: LabelPrintJob, statuses: Class): boolean {
  const lines = lineStatuses(job);
  return lines.length > 0 && lines.every((status) => statuses.has(status));
}

/** Nothing is left to do for what is on the page. */
export const isFinished = ({ job, batch }: { job: LabelPrintJob | null; batch: LabelPrintBatch | null }): boolean =>
  job !== null && hasOnly(job, done) && !batch?.groups.some(({ status }) => !done.has(status));

/** The phone knows something of it that the server doesn't know yet. */
export const isUnsynchronised = (job: LabelPrintJob): boolean =>
  job.confirmation_sync_pending || job.result_sync_pending;

/** Nothing of it has gone to a printer, as far as anybody knows. */
export const canAbandon = (job: LabelPrintJob | null): job is LabelPrintJob =>
  job !== null && job.dispatch_status !== 'WAITING_FOR_HOST' && !isUnsynchronised(job) && hasOnly(job, unsent);
