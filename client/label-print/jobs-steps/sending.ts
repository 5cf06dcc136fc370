import type { LabelPrintBatch, LabelPrintJob, PrintStatus } from '../../../contract/label-print';
import { ApiError, errorMessage, isUnanswered } from '../../core/requests/error';
import { services } from '../../core/services';
import { renderPreview } from '../jobs-preview/preview-view';
import { UnansweredCall } from '../phone-port/calls';
import { callLabelPrintApi } from '../workbench-state/api';
import { holdPage } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { type BatchGroup, nextGroup, refreshBatch, takeBatch } from './batches';
import { findJob, jobGone, requireJob, takeJob } from './job';
import { isPhoneJob, printJob } from './phone';
import { hasLine, readyToSend, unsent } from './statuses';

/** What is known of the paper once the computer was asked for it. */
function tellOutcome({ status, dispatch_status, problem }: LabelPrintJob): void {
  if (status === 'FAILED_BEFORE_SUBMIT') setStatus(problem || '没有打印，请检查打印机后重新打印。', true);
  else if (dispatch_status === 'WAITING_FOR_HOST') setStatus('已通知门店电脑，请稍候再点“刷新状态”。');
  // What is wrong with the printer stands above the labels.
  else setStatus(problem ? '' : '请核对实际纸张，再确认已出纸张数。');
}

/** Nothing of it is said to be unsent while it may be coming out. */
function onItsWay(job: LabelPrintJob): LabelPrintJob {
  const begun = <Line extends { status: PrintStatus }>(line: Line): Line =>
    unsent.has(line.status) ? { ...line, status: 'SUBMITTING' } : line;
  return {
    ...job,
    status: 'SUBMITTING',
    items: job.items.map(begun),
    ...(job.pages && { pages: job.pages.map(begun) }),
    problem: '',
  };
}

/** Nobody knows how far the printer is: its state is asked for, and nothing is sent again. */
const unanswered = '没有收到打印结果，不确定是否已经出纸。';

/** The phone's app says by itself that a printer has had nothing. */
const mayBePrinted = (job: LabelPrintJob, error: unknown): boolean =>
  isPhoneJob(job) ? error instanceof UnansweredCall : isUnanswered(error);

/** Products that changed since the preview are shown as they will be printed now, and printed at the next press. */
const isOutdated = (error: unknown): boolean => error instanceof ApiError && error.code === 'PRODUCT_CHANGED';

/** The phone or the store's computer prints the job, once however often it is asked. After a failure it stays open. */
export async function sendJob(): Promise<void> {
  const isCurrent = holdPage();
  const waiting = requireJob();
  // What went wrong the last time would stand there while the labels come out.
  setStatus('正在送往打印机…');
  takeJob(onItsWay(waiting));
  try {
    const job = await printJob(waiting);
    takeJob(job);
    tellOutcome(job);
  } catch (error) {
    if (!isCurrent()) throw error;
    const isUnclear = mayBePrinted(waiting, error);
    takeJob(isUnclear ? { ...onItsWay(waiting), problem: unanswered } : waiting);
    if (isOutdated(error)) await previewRemaining();
    const problem = errorMessage(error);
    if (isPhoneJob(waiting)) throw new Error(problem);
    throw new Error(
      isUnclear ? '没有收到打印结果。请刷新状态，再核对纸张。' : `价签任务已保存，但发送没有完成：${problem}`,
    );
  }
}

export async function refreshJob(): Promise<void> {
  if (!(await findJob(requireJob().id))) throw new Error(jobGone);
  await refreshBatch();
  // How things stand is said by the job itself now.
  setStatus('');
}

/** What hasn't been sent yet is looked at again: prices may have changed since. */
export async function previewRemaining(): Promise<void> {
  await refreshJob();
  const job = requireJob();
  if (!hasLine(job, readyToSend)) throw new Error('这批价签已经发送过，请核对实际纸张。');
  const preview = await callLabelPrintApi('job_preview', { job_id: job.id });
  renderPreview(preview, job.profile.paper.width_mm);
  if (!preview.can_print) throw new Error('这批价签现在不能打印，请放弃本次打印后重新选择商品。');
  page.continuedJob = job.id;
  services.renderLabelJob();
  services.openPhoneLabelPreview();
  setStatus('请核对预览，没有问题就继续打印。');
}

/** A phone's labels were looked at before: it prints them as they are, unless a product has changed since. */
export function canContinue(job: LabelPrintJob): boolean {
  const isOfBatch = page.batch?.groups.some(({ job_id }) => job_id === job.id);
  return page.continuedJob === job.id || (isPhoneJob(job) && !isOfBatch);
}

export async function continuePrinting(): Promise<void> {
  if (!canContinue(requireJob())) throw new Error('请先预览未发送的价签，再继续打印。');
  page.continuedJob = null;
  await sendJob();
}

async function prepareGroup({ batch_id }: LabelPrintBatch, { template_kind, job_id }: BatchGroup): Promise<void> {
  try {
    takeBatch(await callLabelPrintApi('batch_prepare', { batch_id, template_kind }), job_id);
  } catch (error) {
    if (isOutdated(error)) await previewRemaining();
    throw error;
  }
}

/** The batch's next kind of label. */
export async function sendNextGroup(): Promise<void> {
  const { batch } = page;
  const group = nextGroup(batch);
  if (!batch || !group) throw new Error('请先核对上一组价签的出纸。');
  if (group.job) takeJob(group.job);
  await prepareGroup(batch, group);
  await sendJob();
}
