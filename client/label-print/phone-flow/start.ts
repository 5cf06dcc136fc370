import type { LabelPrintJob } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { isPhoneJob, readJob } from '../jobs-steps/phone';
import { refreshJob } from '../jobs-steps/sending';
import { hasLine, inFlight, isUnsynchronised } from '../jobs-steps/statuses';
import { startPhonePicker } from '../picker-phone/start';
import { hasPhonePage } from '../workbench-state/layout';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { isLabelPageShown, switchLabelPage } from '../workbench-state/sub-pages';
import { runPageTask } from '../workbench-state/tasks';
import { arrangeForPhone } from './arrangement';
import { renderHint } from './guidance';
import { closePhonePreview, followPhonePreview, openPhonePreview } from './preview-sheet';

const betweenLooksMs = 4000;

function followSettings(): void {
  const sheet = $<HTMLDialogElement>('#lpPhoneSettings');
  $('#lpOpenSettings')?.addEventListener('click', () => sheet?.showModal());
  for (const key of sheet?.querySelectorAll('header .key, footer .key') ?? []) {
    key.addEventListener('click', () => sheet?.close());
  }
  $('#lpPrinter')?.addEventListener('click', () => switchLabelPage('printers'));
  // Both lead to another page.
  for (const id of ['lpPrinter', 'lpTemplate']) $(`#${id}`)?.addEventListener('click', () => sheet?.close());
}

/** Nobody knows yet how far the printer has come, or the shop hasn't heard of it. */
const isUnclear = (job: LabelPrintJob | null): boolean =>
  job !== null && isPhoneJob(job) && (isUnsynchronised(job) || hasLine(job, inFlight));

function resumeJob(): void {
  if (isUnclear(page.job)) void runPageTask(refreshJob);
}

/** Who chooses products has read what went wrong before. */
function forgetProblem(): void {
  if (page.statusIsError && !page.busy) setStatus('');
}

/** On a slow line the phone goes on telling the shop of its labels: whoever waits for that needn't press again. */
async function lookForNews(): Promise<void> {
  const { job } = page;
  if (!job || !isUnclear(job) || page.busy || !isLabelPageShown()) return;
  const now = await readJob(job.id, job).catch(() => null);
  if (now && !isUnclear(now) && page.job === job) resumeJob();
}

/** What the phone kept for itself is known to the shop as soon as there is a line. */
function followLine(): void {
  window.addEventListener('online', resumeJob);
  setInterval(lookForNews, betweenLooksMs);
}

/** The page in the phone's app: one press prints what is chosen. */
export function startPhoneFlow(): void {
  if (!hasPhonePage()) return;
  provide({
    openPhoneLabelPreview: openPhonePreview,
    closePhoneLabelPreview: closePhonePreview,
    followLabelStatus: renderHint,
    resumeLabelJob: resumeJob,
  });
  startPhonePicker();
  arrangeForPhone();
  followSettings();
  followPhonePreview();
  followLine();
  $('#lpRows')?.addEventListener('change', forgetProblem);
}
