import type { CategoryShortcutRequest } from '../../../contract/catalog';
import { isRecord } from '../../core/json-record';
import { readJson, removeStored, writeJson } from '../../core/storage';

/** A save whose answer got lost: the same again finds out, also after a reload of this tab. */
export interface PendingShortcutSave {
  scope: string;
  payload: CategoryShortcutRequest;
}

const keyOf = (scope: string): string => `varno-category-shortcuts-v1:${scope}`;

const isPendingSave = (value: unknown, scope: string): value is PendingShortcutSave =>
  isRecord(value) && value.scope === scope && isRecord(value.payload) && Boolean(value.payload.operation_id);

export function readPendingSave(scope: string): PendingShortcutSave | null {
  const kept = readJson(keyOf(scope), 'session');
  return isPendingSave(kept, scope) ? kept : null;
}

/** Where nothing can be kept, the save lasts as long as the page. */
export const keepPendingSave = (save: PendingShortcutSave): boolean => writeJson(keyOf(save.scope), save, 'session');
export const dropPendingSave = (scope: string): void => removeStored(keyOf(scope), 'session');
