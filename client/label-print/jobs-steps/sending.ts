import type { LabelPrintJob } from '../../../contract/label-print';
import { errorMessage } from '../../core/requests/error';
import { renderPreview } from '../jobs-preview/preview-view';
import { callLabelPrintApi } from '../workbench-state/api';
import { holdPage } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { upperRooms } from '../workbench-state/upper-rooms';
import { findJob, jobGone, requireJob, takeJob } from './job';
import { hasLine, readyToSend } from './statuses';

/** What is known of the paper once the computer was asked for it. */
function tellOutcome({ status, dispatch_status, problem }: LabelPrintJob): void {
  if (status === 'FAILED_BEFORE_SUBMIT') setStatus(problem || '没有打印，请检查打印机后重新打印。', true);
  else if (dispatch_status === 'WAITING_FOR_HOST') setStatus('已通知门店电脑，请稍候再点“刷新状态”。');
  else setStatus('请核对实际纸张，再确认已出纸张数。');
}

/** The store's computer prints the job, once however often it is asked. After a failure the job stays open. */
export async function sendJob(): Promise<void> {
  const isCurrent = holdPage();
  try {
    const job = await callLabelPrintApi('dispatch', { job_id: requireJob().id });
    takeJob(job);
    tellOutcome(job);
  } catch (error) {
    if (!isCurrent()) return;
    setStatus(`价签任务已保存，但发送没有完成：${errorMessage(error)}`, true);
    upperRooms.renderJob();
  }
}

export async function refreshJob(): Promise<void> {
  if (!(await findJob(requireJob().id))) throw new Error(jobGone);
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
  upperRooms.renderJob();
  setStatus('请核对预览，没有问题就继续打印。');
}

export async function continuePrinting(): Promise<void> {
  if (!page.continuedJob || page.continuedJob !== page.job?.id) throw new Error('请先预览未发送的价签，再继续打印。');
  page.continuedJob = null;
  await sendJob();
}
