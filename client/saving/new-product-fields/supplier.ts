/*
 * Turns the supplier a user asked for on a new product into the identity fields that are sent with
 * it. The answer is null when nothing was asked for, one exact match from a whole list, or an
 * error in the user's words. The checks narrow down in order: the list, its database, the one row,
 * the state of that row, and last its code.
 */
import type { SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import type { SupplierIntent } from '../../purchase/services';
import type { OfflineCreateFields } from '../new-products/services';
import { supplierIntentOf, supplierSelectionOf } from './details';

const messages = {
  incompleteList: '供应商权威资料未完整核对，草稿仍保留',
  otherDatabase: '供应商数据库已变化，请重新选择',
  notUnique: '供应商未唯一精确匹配，请核对后同步，草稿仍保留',
  notUsable: '供应商已停用或身份未确认，草稿仍保留',
  otherSupplier: '供应商身份已变化，请重新选择',
};

/** A part of the list never decides: the one that is missing may have the same name. */
function isWhole({ protocol, resource, items, total }: Partial<SupplierListReply>): boolean {
  // An empty object already fails at the protocol, so two undefined counts never pass as equal.
  return protocol === 1 && typeof resource === 'string' && resource !== '' && items?.length === total;
}

const trimmed = (text: unknown): string => String(text ?? '').trim();

/**
 * A selection decides by source and id alone; a typed query must equal the whole name or code.
 */
const isMeant = ({ query, selection }: SupplierIntent, { source, id, name, code }: SupplierRecord): boolean =>
  selection
    ? source === selection.source && String(id) === selection.id
    : trimmed(name) === query || trimmed(code) === query;

export const resolveSupplier: OfflineCreateFields['resolveSupplier'] = (wanted, list) => {
  const intent = supplierIntentOf(wanted);
  if (!intent) return null;
  if (!isWhole(list ?? {})) throw new Error(messages.incompleteList);
  const { selection, item_code } = intent;
  if (selection && selection.resource !== list.resource) throw new Error(messages.otherDatabase);
  const [supplier, ...others] = list.items.filter((item) => isMeant(intent, item));
  if (!supplier || others.length > 0) throw new Error(messages.notUnique);
  // A row that names no database of its own counts as one of the list's.
  const { resource = list.resource, stopped, id, name } = supplier;
  const isUnresolved = 'unresolved' in supplier && Boolean(supplier.unresolved);
  if (stopped || isUnresolved || resource !== list.resource) throw new Error(messages.notUsable);
  const found = supplierSelectionOf({ resource, source: supplier.source, id, code: supplier.code, name });
  // One that got another code since may be another one.
  if (selection && selection.code !== found.code) throw new Error(messages.otherSupplier);
  const { source, code } = found;
  return { resource, source, id: found.id, code, item_code, item_code_expected: '' };
};
