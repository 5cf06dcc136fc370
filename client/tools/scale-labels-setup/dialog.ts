import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { isPhoneLayout } from '../../ui/phone-layout';
import { scanEntry } from '../scale-labels-page/entry';
import { mayScale, scalePage, scaleScope } from '../scale-labels-page/state';
import { canSetUp, resetSetup, setup, setupDialog } from './sample';

/** Leads to the first setup, or says why nobody can film labels here. */

function fillDialog(title: string, text: string, isSetup: boolean): void {
  resetSetup();
  $('#scaleSetupTitle')?.replaceChildren(title);
  $('#scaleSetupText')?.replaceChildren(text);
  for (const part of ['#scaleSetupSteps', '#scaleGoToSettings']) $(part)?.toggleAttribute('hidden', !isSetup);
  const dialog = setupDialog();
  if (!dialog?.open) dialog?.showModal();
}

export const showInformation = (text: string): void => fillDialog('现在不能扫描标签', text, false);

function showSteps(): void {
  fillDialog('先认识本店的标签', '找一张电子秤打出来的标签，拍下来，或输入条码下方的数字。只需做一次。', true);
  // On phones the photo comes first, and a keyboard would cover it
  if (!isPhoneLayout()) $('#scaleSetupBarcode')?.focus();
}

/** The large key. */
export async function openScaleEntry(): Promise<void> {
  // Who waits for the setup presses again to see whether somebody has done it
  const isWaiting = scalePage.config?.configured === false && !canSetUp();
  if (!scalePage.config || isWaiting || scalePage.scope !== scaleScope()) await services.activateScalePage();
  const { mode, message } = scanEntry(scalePage.config);
  if (mode === 'scan') return services.startBatchScan();
  if (mode === 'setup') showSteps();
  else showInformation(mode === 'retry' ? ($('#scaleMessage')?.textContent ?? '') : message);
}

export function closeScaleSetup(): void {
  resetSetup();
  setupDialog()?.close();
}

/** Managers alone have settings to open. */
export function openScaleSettings(): void {
  if (!mayScale('manage') || setup.isSaving) return;
  closeScaleSetup();
  const section = $<HTMLDetailsElement>('#scaleSettings');
  if (!section) return;
  section.open = true;
  section.querySelector<HTMLElement>('input, select, textarea')?.focus({ preventScroll: true });
  section.scrollIntoView({ block: 'start', behavior: 'smooth' });
}

export const openSettingsOrSetup = (): unknown => (canSetUp() ? openScaleEntry() : openScaleSettings());
