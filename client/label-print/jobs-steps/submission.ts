import type { LabelPrintJob, SubmitRequest } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { clearPreview } from '../jobs-preview/preview';
import { templateChanged, templateStamp } from '../jobs-preview/template-stamp';
import { callLabelPrintApi } from '../workbench-state/api';
import { holdPage } from '../workbench-state/context';
import { type PreviewResult, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { upperRooms } from '../workbench-state/upper-rooms';
import { dropJob, isRefused, takeJob } from './job';
import { requireRecoveryRecord } from './recovery-record';
import { submitReprint } from './reprints';
import { sendJob } from './sending';

function printablePreview(): PreviewResult {
  const { preview, settingsChanged } = page;
  if (settingsChanged) throw new Error('请先保存打印设置');
  if (page.job || page.recovery || page.pendingReprint) throw new Error('请先处理完当前的打印任务。');
  if (!preview?.can_print) throw new Error('请先预览价签，再打印。');
  if (preview.templateStamp === templateStamp()) return preview;
  clearPreview();
  throw new Error(templateChanged);
}

/** The server answers a repeated request with the job that the first one made. */
async function submit(request: SubmitRequest): Promise<LabelPrintJob> {
  const isCurrent = holdPage();
  try {
    return await callLabelPrintApi('submit', request);
  } catch (error) {
    if (isRefused(error) && isCurrent()) {
      dropJob();
      // The list still shows the price of before.
      upperRooms.showWaitingProducts();
    }
    throw error;
  }
}

/** Prints what the preview shows. The device notes the request first: a lost answer is asked for again, not printed again. */
export async function submitLabels(): Promise<void> {
  const { request_id, spec } = printablePreview();
  const request = { request_id, ...spec };
  page.recovery = request;
  try {
    requireRecoveryRecord();
  } catch (error) {
    page.recovery = null;
    throw error;
  }
  takeJob(await submit(request));
  await sendJob();
}

const isSubmission = (record: Partial<SubmitRequest> | null): record is SubmitRequest =>
  typeof record?.request_id === 'string' && record.items !== undefined;

const unansweredRequest = (): Id | undefined => page.pendingReprint?.request_id ?? page.recovery?.request_id;

/** Was asked for again, in vain. */
let hopeless: Id | undefined;

/** No printer gets anything before the page has its answer: a request that stays without one can be given up. */
export const canGiveUpRequest = (): boolean => hopeless !== undefined && hopeless === unansweredRequest();

async function repeatSubmission(): Promise<void> {
  if (!isSubmission(page.recovery)) return dropJob();
  const { request_id, profile_id, profile_version, template_version_id, items, preview_sha256 } = page.recovery;
  takeJob(await submit({ request_id, profile_id, profile_version, template_version_id, items, preview_sha256 }));
  setStatus('已找到上次的打印任务，还没有发送。请预览后继续打印。');
}

/** Asks again for the answer that was lost. Nothing is printed by it. */
export async function repeatLastRequest(): Promise<void> {
  const request = unansweredRequest();
  try {
    await (page.pendingReprint ? submitReprint() : repeatSubmission());
  } catch (error) {
    hopeless = request;
    throw error;
  }
}
