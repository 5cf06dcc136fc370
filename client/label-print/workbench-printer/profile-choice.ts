import type { PrinterProfile } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { fillSelect } from '../workbench-state/fields';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { upperRooms } from '../workbench-state/upper-rooms';
import { defaultProfile, keepDefaultPrinter } from './default-printer';
import { renderQueues, renderTargets } from './output-choice';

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
    if (field) field.value = `${value ?? ''}`.replace('.', ',');
  }
}

const nameOfTarget = ({ target_device_id }: PrinterProfile): string =>
  page.targets.find(({ id }) => id === target_device_id)?.name ?? '电脑';

/** Keeps the choice. */
export function renderProfiles(): void {
  const select = choice();
  const chosen = select?.value ?? '';
  const choices = page.profiles.map(
    (profile) => [profile.id, `${nameOfTarget(profile)} · ${profile.queue_name || '打印机'}`] as const,
  );
  fillSelect(select, choices, '请选择打印机');
  if (select && page.profiles.some(({ id }) => id === chosen)) select.value = chosen;
}

/** Labels are printed as the chosen profile says from now on; its form shows the same. */
export function applySelectedProfile(): void {
  const profile = page.profiles.find(({ id }) => id === choice()?.value) ?? null;
  page.temporaryTemplate = false;
  page.profile = profile;
  page.designLayout = structuredClone(profile?.design_layout ?? null);
  page.settingsChanged = false;
  upperRooms.clearPreview();
  renderTargets(profile?.target_device_id ?? '');
  renderQueues(profile?.queue_name ?? '');
  fillPrinterForm(formValues(profile));
  setStatus(profile?.blocked_reason ?? '', Boolean(profile?.blocked_reason));
  upperRooms.updateControls();
}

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
    keepDefaultPrinter(profileId);
    selectDefaultProfile();
    setStatus('已设为默认打印机。');
  } catch (error) {
    setStatus(errorMessage(error), true);
  }
  // After a failure the list shows again what is kept.
  upperRooms.renderPrinterList();
  upperRooms.updateControls();
}
