/*
 * Keeps the printer list, the printer's form and the page's current profile in step. The value of
 * the select is the source of the choice: selectProfile sets it, and applySelectedProfile reads it
 * back, finds that profile in page.profiles and redraws devices, queues and paper fields from it.
 * Profiles must therefore be taken and listed before one can be selected. A new default is stored
 * first and then selected by the same path.
 */
import type { PrinterProfile } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { hasPhonePort } from '../phone-port/calls';
import { isKindProfile } from '../phone-port/phone';
import { fillSelect } from '../workbench-state/fields';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { defaultProfile, keepDefaultPrinter } from './default-printer';
import { renderQueues, renderTargets } from './output-choice';

const onPhone = '已设为默认打印机。选好默认模板后，手机点击打印即可直接发送。';

const choice = (): HTMLSelectElement | null => $('#lpProfile');

/** The fields of the printer's form that say how a profile prints. */
export const formValues = (
  profile: Pick<PrinterProfile, 'paper' | 'fonts'> | null,
): Record<string, string | number | undefined> => ({
  lpWidth: profile?.paper.width_mm,
  lpHeight: profile?.paper.height_mm,
  lpMargin: profile?.paper.margin_mm,
  lpGap: profile?.paper.gap_mm,
  lpDpi: profile?.paper.dpi,
  lpOrientation: profile?.paper.orientation,
  lpDetection: profile?.paper.detection,
  lpNameFont: profile?.fonts.name,
  lpPriceFont: profile?.fonts.price,
  lpSpecFont: profile?.fonts.specification,
});

export function fillPrinterForm(values: Readonly<Record<string, string | number | undefined>>): void {
  for (const [id, value] of Object.entries(values)) {
    const field = $<HTMLInputElement | HTMLSelectElement>(`#${id}`);
    // A missing value empties the field, and 2.5 is shown as "2,5".
    if (field) field.value = `${value ?? ''}`.replace('.', ',');
  }
}

const nameOfTarget = ({ target_device_id, target_kind }: PrinterProfile): string =>
  page.targets.find(({ id }) => id === target_device_id)?.name ?? (target_kind === 'WINDOWS_QUEUE' ? '电脑' : '手机');

const nameOfPrinter = ({ queue_name, bluetooth_address }: PrinterProfile): string =>
  queue_name || bluetooth_address || '打印机';

/** Keeps the choice. */
export function renderProfiles(): void {
  const select = choice();
  // Read before the options are replaced, because the old choice is lost with them.
  const chosen = select?.value ?? '';
  const choices = page.profiles
    .filter((profile) => !isKindProfile(profile))
    .map((profile) => [profile.id, `${nameOfTarget(profile)} · ${nameOfPrinter(profile)}`] as const);
  fillSelect(select, choices, '请选择打印机');
  if (select && page.profiles.some(({ id }) => id === chosen)) select.value = chosen;
}

/** Other phones' printers are out of reach. */
export function takeProfiles(profiles: readonly PrinterProfile[] = []): void {
  const { scope } = page;
  // Compares with the scope's device, so the scope has to be set before; without one no phone's
  // printer gets through.
  page.profiles = profiles.filter(
    ({ target_kind, target_device_id }) => target_kind !== 'ANDROID_BLUETOOTH' || target_device_id === scope?.device_id,
  );
  renderProfiles();
}

/** Labels are printed as the chosen profile says from now on; its form shows the same. */
export function applySelectedProfile(): void {
  const profile = page.profiles.find(({ id }) => id === choice()?.value) ?? null;
  page.temporaryTemplate = false;
  // Set before the queues are drawn: queuesOf reads page.profile to list a queue that can't be
  // found now.
  page.profile = profile;
  // A copy, so that changes in the paper fields don't reach the profile in the list.
  page.designLayout = structuredClone(profile?.design_layout ?? null);
  page.settingsChanged = false;
  services.clearLabelPreview();
  fillPrinterForm({ lpProtocol: profile?.protocol, lpAddress: profile?.bluetooth_address });
  renderTargets(profile?.target_device_id ?? '');
  // renderTargets has drawn the queues with the value the select had before; this pass chooses the
  // profile's own.
  renderQueues(profile?.queue_name ?? '');
  // Comes after the devices, since showOutputKind may empty lpDpi when it changes the protocol.
  fillPrinterForm(formValues(profile));
  setStatus(profile?.blocked_reason ?? '', Boolean(profile?.blocked_reason));
  services.updateLabelControls();
}

/**
 * A value set by script fires no change event, so the profile is applied here. An id that isn't
 * listed leaves no profile chosen.
 */
export function selectProfile(id: string): void {
  const select = choice();
  if (select) select.value = id;
  applySelectedProfile();
}

/** Null when this device has none that prints. */
export function selectDefaultProfile(): PrinterProfile | null {
  const profile = defaultProfile();
  if (profile) selectProfile(profile.id);
  return profile;
}

export function setDefaultPrinter(profileId: string): void {
  try {
    // Throws when the printer can't be used or stored, and then neither the recovery nor the
    // selection is touched.
    keepDefaultPrinter(profileId);
    services.stopPrinterRecovery();
    selectDefaultProfile();
    // Said last, because applying the profile overwrites the status line.
    setStatus(hasPhonePort() ? onPhone : '已设为默认打印机。');
  } catch (error) {
    setStatus(errorMessage(error), true);
  }
  // After a failure the list shows again what is kept.
  services.renderPrinterList();
  services.updateLabelControls();
}
