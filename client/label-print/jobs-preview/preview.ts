/*
 * Has the server draw the labels of the chosen products and keeps the request that was drawn, with
 * the hash of the answer and a new request id, in `page.preview`. `previewLabels` checks the
 * settings and the choice, then takes the path for ready labels or the one for the shop's own
 * template. Both note the template stamp and the counter `cleared` before asking and compare them
 * afterwards. An answer that was overtaken by a change is thus never shown or kept.
 */
import {
  type BatchPreviewRequest,
  type PreviewRequest,
  type PrinterProfile,
  templateVersion,
} from '../../../contract/label-print';
import { randomHex } from '../../core/bytes';
import { isAndroidApp } from '../../core/host/mode';
import { services } from '../../core/services';
import { ensureKindProfiles } from '../phone-printers/kind-profiles';
import { syncDefaultTemplateProfile } from '../printers-form/template-profile';
import { callLabelPrintApi } from '../workbench-state/api';
import { type PreviewResult, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { chosenItems, requirePrintableChoice } from './chosen-items';
import { copiesForAll, copiesOf } from './copies';
import { hasOwnTemplate } from './direct-mode';
import { emptyPreview, renderBatchPreview, renderPreview } from './preview-view';
import { hasSpecialKinds, kindOf } from './template-kinds';
import { templateChanged, templateStamp } from './template-stamp';

const choiceChanged = '商品或打印设置在预览时有变化，请重新预览。';

/** Raised by everything that makes other labels: a preview that was asked for before counts no longer. */
let cleared = 0;

/** What was looked at no longer says what would be printed. */
export function clearPreview(): void {
  // It rises even when nothing is shown, because a preview may be under way that has to be dropped
  // when it arrives.
  cleared += 1;
  page.preview = null;
  page.continuedJob = null;
  emptyPreview();
  services.renderLabelJob();
  services.updateLabelControls();
}

function requireTemplate(stamp: string | null): void {
  // A temporary template gives null, while no default template gives the text "null", so going
  // from one to the other counts as a change.
  if (templateStamp() === stamp) return;
  clearPreview();
  throw new Error(templateChanged);
}

function requireProfile(): PrinterProfile {
  // The request names a profile by id and version, which can't express settings that are changed
  // but not saved.
  if (page.settingsChanged || !page.profile) throw new Error('请先保存打印设置');
  return page.profile;
}

/** Makes sure that what was drawn is still what would be drawn now. */
function holdChoice(stamp: string | null): () => void {
  const before = cleared;
  return () => {
    requireTemplate(stamp);
    // Nothing has to be cleared here, since only `clearPreview` raises the counter and it has
    // emptied everything already.
    if (cleared !== before) throw new Error(choiceChanged);
  };
}

/** The shop's ready labels: for several kinds, or where no template was chosen. */
export const needsReadyLabels = ({ target_kind }: PrinterProfile): boolean =>
  isAndroidApp() && (hasSpecialKinds() || (target_kind === 'ANDROID_BLUETOOTH' && !hasOwnTemplate()));

/** Shows what would be printed for the chosen products. Only this can be printed. */
export async function previewLabels(): Promise<void> {
  const profile = requireProfile();
  requirePrintableChoice();
  await (needsReadyLabels(profile) ? previewBatch() : previewOwnTemplate());
}

async function previewOwnTemplate(): Promise<void> {
  const stamp = templateStamp();
  await syncDefaultTemplateProfile();
  // The template may have changed while the profile was synchronised, so this is checked before
  // any label is drawn.
  requireTemplate(stamp);

  // The counter is noted only after the synchronisation: the profile and the products are read
  // below, so earlier changes are already in them.
  const requireSame = holdChoice(stamp);
  const { id: profile_id, version: profile_version, paper } = requireProfile();
  const items = await chosenItems(copiesOf);
  const asked: PreviewRequest = { profile_id, profile_version, template_version_id: templateVersion, items };
  const preview = await callLabelPrintApi('preview', asked);
  requireSame();
  renderPreview(preview, paper.width_mm, copiesForAll() ?? 1);
  takePreview(preview, stamp, { ...asked, request_id: `label-${randomHex()}`, preview_sha256: preview.preview_sha256 });
}

/** Each kind is printed with settings of its own. */
async function previewBatch(): Promise<void> {
  const stamp = templateStamp();
  // Here it is noted first, so that a change while the items or the profiles are fetched counts
  // too.
  const requireSame = holdChoice(stamp);
  const items = await chosenItems(copiesOf);
  const lines = items.map((item) => ({ ...item, template_kind: kindOf(item.barcode) }));
  // Each kind is asked for once: lines of normal, promo and normal need two profiles.
  const profile_by_kind = await ensureKindProfiles([...new Set(lines.map(({ template_kind }) => template_kind))]);
  const asked: BatchPreviewRequest = { lines, profile_by_kind };
  const preview = await callLabelPrintApi('batch_preview', asked);
  requireSame();
  renderBatchPreview(preview);
  takePreview(preview, stamp, { ...asked, request_id: `batch-${randomHex()}`, preview_sha256: preview.preview_sha256 });
}

function takePreview(
  { can_print }: Pick<PreviewResult, 'can_print'>,
  stamp: string | null,
  request: PreviewResult['request'],
): void {
  // A preview with errors is kept as well, and `can_print` goes with it to tell the two apart.
  page.preview = { can_print, templateStamp: stamp, request };
  setStatus(can_print ? '预览已生成，请核对后打印。' : '预览有错误，请调整后重新预览。', !can_print);
  services.updateLabelControls();
}
