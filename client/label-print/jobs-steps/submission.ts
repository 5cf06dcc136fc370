import type { BatchSubmitRequest, PrintTargetKind, SubmitRequest } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { services } from '../../core/services';
import { clearPreview } from '../jobs-preview/preview';
import { templateChanged, templateStamp } from '../jobs-preview/template-stamp';
import { callLabelPrintApi } from '../workbench-state/api';
import { holdPage } from '../workbench-state/context';
import { type PreviewResult, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { takeBatch } from './batches';
import { dropJob, isRefused, requireJob, takeJob } from './job';
import { requireRecoveryRecord, submissionIn } from './recovery-record';
import { submitReprint } from './reprints';
import { previewRemaining, sendJob, sendNextGroup } from './sending';

function printablePreview(): PreviewResult {
  const { preview, settingsChanged } = page;
  if (settingsChanged) throw new Error('请先保存打印设置');
  if (page.job || page.recovery || page.pendingReprint) throw new Error('请先处理完当前的打印任务。');
  if (!preview?.can_print) throw new Error('请先预览价签，再打印。');
  if (preview.templateStamp === templateStamp()) return preview;
  clearPreview();
  throw new Error(templateChanged);
}

type Submission = SubmitRequest | BatchSubmitRequest;

async function send(request: Submission): Promise<void> {
  if ('lines' in request) takeBatch(await callLabelPrintApi('batch_submit', request));
  else takeJob(await callLabelPrintApi('submit', request));
}

/** The server answers a repeated request with the job that the first one made. */
async function submit(request: Submission): Promise<void> {
  const isCurrent = holdPage();
  try {
    await send(request);
  } catch (error) {
    if (isRefused(error) && isCurrent()) {
      dropJob();
      // The list still shows the price of before.
      services.showWaitingLabels();
    }
    throw error;
  }
}

interface SubmissionLimits {
  /** Where the labels have to come out. */
  target_kind?: PrintTargetKind;
  /** Fails once nobody wants the labels any more: nothing is sent then. */
  requireWanted?: () => void;
}

/** Prints what the preview shows. The device notes the request first: a lost answer is asked for again, not printed again. */
export async function submitLabels({ target_kind, requireWanted = () => {} }: SubmissionLimits = {}): Promise<void> {
  const { request } = printablePreview();
  requireWanted();
  page.recovery = request;
  try {
    requireRecoveryRecord();
  } catch (error) {
    page.recovery = null;
    throw error;
  }
  await submit(request);
  requireWanted();
  if (target_kind && requireJob().profile.target_kind !== target_kind)
    throw new Error('打印设备与本次选择不一致，已停止发送');
  await (page.batch ? sendNextGroup() : sendJob());
}

const unansweredRequest = (): Id | undefined => page.pendingReprint?.request_id ?? page.recovery?.request_id;

/** Was asked for again, in vain. */
let hopeless: Id | undefined;

/** No printer gets anything before the page has its answer: a request that stays without one can be given up. */
export const canGiveUpRequest = (): boolean => hopeless !== undefined && hopeless === unansweredRequest();

async function repeatSubmission(): Promise<void> {
  const request = page.recovery && submissionIn({ ...page.recovery });
  if (!request) return dropJob();
  await submit(request);
  setStatus('已找到上次的打印任务，还没有发送。请预览后继续打印。');
}

async function repeatReprint(): Promise<void> {
  await submitReprint();
  await previewRemaining();
}

/** Asks again for the answer that was lost. Nothing is printed by it. */
export async function repeatLastRequest(): Promise<void> {
  const request = unansweredRequest();
  try {
    await (page.pendingReprint ? repeatReprint() : repeatSubmission());
  } catch (error) {
    hopeless = request;
    throw error;
  }
}
