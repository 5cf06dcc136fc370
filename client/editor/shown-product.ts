import { editorForm, isEditorOpen } from '../core/navigation/product-editor';
import { currentUser } from '../core/rights/scoped-identity';
import { services } from '../core/services';

/** What the editor says of the product that it holds. */

export function currentPosEditorBarcode(): string {
  return editorForm()?.dataset.barcode?.trim() ?? '';
}

/** A product of the database, not one that is being made. */
export function holdsExistingProduct(): boolean {
  return editorForm()?.dataset.mode === 'edit';
}

export function isEditingExistingProduct(): boolean {
  return isEditorOpen() && holdsExistingProduct() && currentPosEditorBarcode() !== '';
}

export function isPhoneDraft(): boolean {
  return editorForm()?.dataset.offlineDraft === 'true';
}

/** On whose behalf and from which database: sales read for another one are dropped. */
export function posRecentSalesOrderScope(): string {
  const { accountId, resourceId, deviceId, permissionKey } = services.currentDatabaseBackupScope();
  return JSON.stringify([accountId, resourceId, deviceId, permissionKey, currentUser()?.id ?? null]);
}
