import type { SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import type { CurrencyTest } from '../../core/current';
import { isRecord } from '../../core/json-record';
import { editorForm } from '../../core/navigation/product-editor';
import type { SupplierIntent } from '../services';

/** Who sells a product that is created without the database: chosen from this device's copy of the list, or only typed. */

export interface OfflinePicker {
  readonly isActive: CurrencyTest;
  readonly resource: string;
  readonly choices: readonly SupplierRecord[];
  chosen: SupplierRecord | null;
  /** Chosen earlier, and kept with the product, until the user changes it. */
  selectionIntent: SupplierIntent['selection'];
  query: string;
  itemCode: string;
}

const longestQuery = 200;

/** The whole list as this device last read it; null when there is none to be shown. */
function copiedList(): SupplierListReply | null {
  const kept = window.VarnoCatalogReference?.cached('suppliers');
  if (!isRecord(kept) || kept.protocol !== 1 || !kept.resource || !Array.isArray(kept.items)) return null;
  return kept as unknown as SupplierListReply;
}

export function offlinePickerOf(intent: SupplierIntent | null, isActive: CurrencyTest): OfflinePicker {
  const { resource = '', items = [] } = copiedList() ?? {};
  const selection = intent?.selection ?? null;
  const isChosen = ({ source, id, code, stopped }: SupplierRecord): boolean =>
    selection?.resource === resource &&
    selection.source === source &&
    selection.id === String(id) &&
    selection.code === code &&
    !stopped;
  return {
    ...{ isActive, resource, choices: items },
    chosen: items.find(isChosen) ?? null,
    selectionIntent: selection && { ...selection },
    query: intent?.query ?? '',
    itemCode: intent?.item_code ?? '',
  };
}

/** The form is still that of the new product. */
export const isPickerValid = (picker: OfflinePicker | null): picker is OfflinePicker =>
  picker !== null && editorForm()?.dataset.offlineCreate === 'true' && picker.isActive();

export function intentOf({ chosen, selectionIntent, query, itemCode, resource }: OfflinePicker): SupplierIntent {
  const selection = chosen
    ? { resource, source: chosen.source, id: String(chosen.id), code: chosen.code, name: chosen.name }
    : selectionIntent;
  // Whom a choice means, its code says as well.
  const short =
    selection && query.length > longestQuery ? (selection.code || selection.name).slice(0, longestQuery) : query;
  return { query: short, selection, item_code: itemCode.trim() };
}
