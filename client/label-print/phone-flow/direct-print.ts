import type { PrinterProfile } from '../../../contract/label-print';
import { services } from '../../core/services';
import { hasOwnTemplate } from '../jobs-preview/direct-mode';
import { needsReadyLabels, previewLabels } from '../jobs-preview/preview';
import { submitLabels } from '../jobs-steps/submission';
import { connectPrinter } from '../phone-connection/connecting';
import { selectDefaultProfile } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { holdDefaults } from './defaults';
import { openPhonePreview } from './preview-sheet';

function requireDefaults(): PrinterProfile {
  if (page.job || page.recovery || page.pendingReprint) throw new Error('请先处理完当前的打印任务。');
  const profile = selectDefaultProfile();
  if (!profile) throw new Error('请先选择默认打印机。');
  if (!hasOwnTemplate()) throw new Error('请先选择价签模板。');
  return profile;
}

/** The ready labels are made for the printer that is connected; all others are drawn while it is being connected. */
async function prepare(profile: PrinterProfile, requireWanted: () => void): Promise<void> {
  const connecting = connectPrinter(profile, requireWanted);
  if (needsReadyLabels(profile)) await connecting;
  // Both have ended before anybody hears of a failure: what came later would take its place on the page.
  for (const end of await Promise.allSettled([connecting, previewLabels()])) {
    if (end.status === 'rejected') throw end.reason;
  }
  requireWanted();
}

/** One press: draws the chosen labels, connects the printer and prints. */
export async function printWithDefaults(): Promise<void> {
  const profile = requireDefaults();
  const requireWanted = holdDefaults();
  setStatus('正在准备打印…');
  await prepare(profile, requireWanted);
  if (!page.preview?.can_print) {
    openPhonePreview();
    throw new Error('有价签不能打印，请调整后再打印。');
  }
  await submitLabels({ requireWanted });
  const problem = page.job?.problem;
  services.notice(problem || page.statusText, Boolean(problem) || page.statusIsError);
}
