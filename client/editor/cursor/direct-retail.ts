import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { readText, writeText } from '../../core/storage';
import { editorAccountKey } from '../surroundings';

/** Whether an opened product starts at its retail price or at its cost. */

const checkbox = (): HTMLInputElement | null => $<HTMLInputElement>('#directRetailEditMode');

export const directRetailEditModeKey = (): string => `varno-direct-retail-edit-v1:${editorAccountKey()}`;

export const directRetailEditModeEnabled = (): boolean => readText(directRetailEditModeKey()) === 'true';

export function syncDirectRetailEditMode(): void {
  const control = checkbox();
  if (control) control.checked = directRetailEditModeEnabled();
}

export function saveDirectRetailEditMode(): void {
  const isOn = checkbox()?.checked === true;
  writeText(directRetailEditModeKey(), String(isOn));
  services.notice(isOn ? '打开商品时，光标会在零售价' : '打开商品时，光标会在成本价');
}
