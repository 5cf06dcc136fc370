import {
  type LabelPreview,
  type PreviewRequest,
  type PrinterProfile,
  templateVersion,
} from '../../../contract/label-print';
import { randomHex } from '../../core/bytes';
import { syncDefaultTemplateProfile } from '../printers/template-profile';
import { callLabelPrintApi } from '../workbench-state/api';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { upperRooms } from '../workbench-state/upper-rooms';
import { chosenItems, requirePrintableChoice } from './chosen-items';
import { copiesForAll, copiesOf } from './copies';
import { emptyPreview, renderPreview } from './preview-view';
import { templateChanged, templateStamp } from './template-stamp';

const choiceChanged = '商品或打印设置在预览时有变化，请重新预览。';

/** Raised by everything that makes other labels: a preview that was asked for before counts no longer. */
let cleared = 0;

/** What was looked at no longer says what would be printed. */
export function clearPreview(): void {
  cleared += 1;
  page.preview = null;
  page.continuedJob = null;
  emptyPreview();
  upperRooms.renderJob();
  upperRooms.updateControls();
}

function requireTemplate(stamp: string | null): void {
  if (templateStamp() === stamp) return;
  clearPreview();
  throw new Error(templateChanged);
}

function requireProfile(): PrinterProfile {
  if (page.settingsChanged || !page.profile) throw new Error('请先保存打印设置');
  return page.profile;
}

/** Shows what would be printed for the chosen products. Only this can be printed. */
export async function previewLabels(): Promise<void> {
  requireProfile();
  requirePrintableChoice();
  const stamp = templateStamp();
  await syncDefaultTemplateProfile();
  requireTemplate(stamp);

  const before = cleared;
  const { id: profile_id, version: profile_version } = requireProfile();
  const items = await chosenItems(copiesOf);
  const spec: PreviewRequest = { profile_id, profile_version, template_version_id: templateVersion, items };
  const preview = await callLabelPrintApi('preview', spec);
  requireTemplate(stamp);
  if (cleared !== before) throw new Error(choiceChanged);
  takePreview(preview, spec, stamp);
}

function takePreview(preview: LabelPreview, spec: PreviewRequest, stamp: string | null): void {
  const { can_print, preview_sha256 } = preview;
  page.preview = {
    ...preview,
    spec: { ...spec, preview_sha256 },
    templateStamp: stamp,
    request_id: `label-${randomHex()}`,
  };
  renderPreview(preview, page.profile?.paper.width_mm ?? 0, copiesForAll() ?? 1);
  setStatus(can_print ? '预览已生成，请核对后打印。' : '预览有错误，请调整后重新预览。', !can_print);
  upperRooms.updateControls();
}
