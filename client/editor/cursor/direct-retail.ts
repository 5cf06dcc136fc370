import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { untilUserKnown } from '../../core/sessions/finding-shop';
import { readText, writeText } from '../../core/storage';
import { editorAccountKey } from '../surroundings';

/** Whether an opened product starts at its retail price or at its cost. */

const checkbox = (): HTMLInputElement | null => $<HTMLInputElement>('#directRetailEditMode');

export const directRetailEditModeKey = (): string => `varno-direct-retail-edit-v1:${editorAccountKey()}`;

export const directRetailEditModeEnabled = (): boolean => readText(directRetailEditModeKey()) === 'true';

export function syncDirectRetailEditMode(): void {
  const control = checkbox();
  if (control) control.checked = directRetailEditModeEnabled();
  // On the phone a key stands in its place.
  window.VarnoAndroidFocusPreference?.sync();
}

export async function saveDirectRetailEditMode(): Promise<void> {
  const isOn = checkbox()?.checked === true;
  // It is kept for the account, which a page that has just opened doesn't know yet.
  await untilUserKnown();
  writeText(directRetailEditModeKey(), String(isOn));
  syncDirectRetailEditMode();
  services.notice(isOn ? '打开商品时，光标会在零售价' : '打开商品时，光标会在成本价');
}
