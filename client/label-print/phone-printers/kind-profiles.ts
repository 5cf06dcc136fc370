/*
 * Makes sure that the printer has settings for the kinds of label to be printed, and returns their
 * ids and versions. It first requires printable settings of a Bluetooth printer and connects to
 * it. Then, kind by kind, it fetches the ready layout for the printer's paper and looks for a
 * profile with the same settings. Only if there is none is a new one saved and added to
 * page.profiles, where the next kind can find it.
 */
import type { LabelLayout } from '../../../contract/label-layout';
import type { BatchPreviewRequest, PrinterProfile, ProfileDraft, TemplateKind } from '../../../contract/label-print';
import { randomHex } from '../../core/bytes';
import { holdCurrent } from '../../core/current';
import { canonicalJson } from '../../core/offline/lease-signature';
import { connectPrinter } from '../phone-connection/connecting';
import { kindProfileBeginning } from '../phone-port/phone';
import { saveProfile } from '../printers-form/shared-profiles';
import { callLabelPrintApi } from '../workbench-state/api';
import { page } from '../workbench-state/page';

const texts = {
  notReady: '请先保存并核实本手机的蓝牙打印设置',
  turned: '请先在打印机设置里把出纸方向改成“不旋转”。',
  left: '已离开打印页面，请重新预览。',
  blocked: '手机打印设置当前不可用',
};

/** Whoever left the page, or signed in to another shop, no longer waits for the printer. */
function holdVisit(): () => void {
  // Two counters are held, and a change in either makes the returned function throw. It is handed
  // to connectPrinter, since waiting for a printer may outlast the visit.
  const isCurrent = holdCurrent(
    () => page.generation,
    () => page.leaveCount,
  );
  return () => {
    if (!isCurrent()) throw new Error(texts.left);
  };
}

/**
 * The saved settings are checked before the connection is tried, so a missing setting or a turned
 * page is reported without waiting for the printer.
 */
async function requireReadyPrinter(): Promise<PrinterProfile> {
  const { profile } = page;
  if (profile?.target_kind !== 'ANDROID_BLUETOOTH' || !profile.can_print) throw new Error(texts.notReady);
  if (profile.protocol !== 'TSPL' && profile.protocol !== 'CPCL') throw new Error(texts.notReady);
  if (profile.paper.orientation !== 'portrait') throw new Error(texts.turned);
  // Printers fall asleep between two labels.
  await connectPrinter(profile, holdVisit());
  return profile;
}

/** Ready labels reach to the edge, and keep their own distance from it. */
const settingsFor = (printer: PrinterProfile, design_layout: LabelLayout): Omit<ProfileDraft, 'id' | 'fonts'> => ({
  target_kind: printer.target_kind,
  target_device_id: printer.target_device_id,
  queue_name: '',
  protocol: printer.protocol,
  bluetooth_address: printer.bluetooth_address,
  paper: { ...printer.paper, margin_mm: 0 },
  design_layout,
});

/**
 * Only the names in settings are compared. Id, version and fonts aren't among them, so profiles
 * with other fonts still match, and so does one made for another kind with the same layout. The
 * canonical form keeps the order of keys from mattering.
 */
const isMadeFor = (settings: object, profile: PrinterProfile): boolean => {
  const own = Object.fromEntries(Object.keys(settings).map((name) => [name, profile[name as keyof PrinterProfile]]));
  return profile.can_print && canonicalJson(own) === canonicalJson(settings);
};

async function profileFor(template_kind: TemplateKind, printer: PrinterProfile): Promise<PrinterProfile> {
  const { width_mm, height_mm } = printer.paper;
  // The layout is asked for even when a profile exists, because it is part of what is compared. A
  // changed layout therefore leads to a new profile.
  const layout = await callLabelPrintApi('mobile_preset', { template_kind, width_mm, height_mm });
  const settings = settingsFor(printer, layout);
  const present = page.profiles.find((profile) => isMadeFor(settings, profile));
  if (present) return present;
  // The shared beginning marks the profile as one made for a kind; the random end keeps it apart
  // from an earlier one for the same kind.
  const id = `${kindProfileBeginning}${template_kind}-${randomHex()}`;
  const saved = await saveProfile({ ...settings, id, fonts: printer.fonts }, null);
  // The server may store the profile and still refuse printing; then its reason is shown, or a
  // general one if it gives none.
  if (!saved.can_print) throw new Error(saved.blocked_reason || texts.blocked);
  // A new array takes the place of the old one. Without this step, a second kind with the same
  // layout would be saved again.
  page.profiles = [...page.profiles, saved];
  return saved;
}

/** For each kind of label the printer's settings with the shop's ready layout; made where there are none yet. */
export async function ensureKindProfiles(
  kinds: readonly TemplateKind[],
): Promise<BatchPreviewRequest['profile_by_kind']> {
  // The printer is checked and connected once for the whole list, not for each kind.
  const printer = await requireReadyPrinter();
  const profiles: BatchPreviewRequest['profile_by_kind'] = {};
  // One after the other: two kinds may share one.
  for (const kind of kinds) {
    const { id, version } = await profileFor(kind, printer);
    profiles[kind] = [id, version];
  }
  return profiles;
}
