import { isAndroidApp } from '../../core/host/mode';
import type { DraftRestorer } from '../../saving/services';
import type { SupplierDirectory } from '../services';
import { removeField, showField } from './field';
import { intentOf, isPickerValid, type OfflinePicker, offlinePickerOf } from './intent';

/** The supplier of a product that is created without the database; null for every other product. */
let picker: OfflinePicker | null = null;

function show(next: OfflinePicker): void {
  picker = next;
  // A desktop keeps no list of suppliers: there the typed name has to do, as on a phone that has read none yet.
  if (isAndroidApp() && next.choices.length > 0 && isPickerValid(next)) showField(next);
}

export const isPickingOffline = (): boolean => picker !== null;

export function stopPickingOffline(): void {
  picker = null;
  removeField();
}

export const loadLocalCreate: NonNullable<SupplierDirectory['loadLocalCreate']> = ({ intent, isActive }) =>
  show(offlinePickerOf(intent, isActive));

export const captureLocalCreate: NonNullable<SupplierDirectory['captureLocalCreate']> = () =>
  isPickerValid(picker) ? intentOf(picker) : null;

export function captureOfflinePicker(): DraftRestorer {
  const captured = picker;
  return (isActive) => {
    if (captured) show({ ...captured, isActive });
  };
}
