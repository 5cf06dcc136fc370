/*
 * Adds the supplier changes to the body of a product save, or throws the message that the user has
 * to act on. The changes come from the groups in `shown.state`, unless those of an earlier save
 * still wait there; then these go out as they are. The snapshot that loading left also tells
 * whether closing the editor would lose edits.
 */
import type { PosProductFields } from '../../../contract/saving';
import type { SupplierChanges } from '../../../contract/suppliers';
import { changesOf, editsOf, hasDistinctKeys, isLinkGroup } from './groups';
import { isReady, productBarcode, type SupplierGroupState, shown } from './shown';

/** What a save of the product says of its suppliers. */

const messages = {
  noSupplier: (number: number) => `第 ${number} 组供应商只填了货号或品名，请选择供应商，或移除这一组。`,
  notRead: '供应商还没有核对好，请稍等再保存；一直不行就重新打开商品。',
  otherDatabase: '供应商属于另一个商品数据库，请重新打开商品。',
  otherBarcode: '条码已变化，请重新获取供方码。',
  oldCatalog: '请更新数据库主机后，再保存从供方码表选的货号。',
  oldHost: '请更新数据库主机后，再保存多个供应商及各自商品名称。',
  twice: '同一家供应商出现了两次，请移除其中一组。',
};

/** Throws with what the user must put right first. Without changes the body stays as it is. */
export function addSupplierChanges(body: Partial<PosProductFields>): void {
  const { state, resumed } = shown;
  if (resumed) body.supplier_changes = resumed;
  if (!state || resumed) return;
  const unnamed = state.groups.findIndex(
    (group) => !isLinkGroup(group) && Boolean(group.item_code.trim() || group.item_name.trim()),
  );
  // The index counts from 0 and the message from 1: a nameless first group is reported as 1.
  if (unnamed >= 0) throw new Error(messages.noSupplier(unnamed + 1));
  const changes = changesOf(state);
  // Without changes the save goes on even while the suppliers are loading or after they failed,
  // since `complaintOf` isn't asked.
  if (changes.upsert.length + changes.remove.length === 0) return;
  const complaint = complaintOf(state, changes);
  if (complaint) throw new Error(complaint);
  body.supplier_changes = changes;
}

function complaintOf(state: SupplierGroupState, { upsert, remove }: SupplierChanges): string {
  const { error } = state;
  // Comes first because the resource and the versions compared below are still empty or 0 until a
  // read has ended.
  if (!isReady(state)) return error || messages.notRead;
  if ([...upsert, ...remove].some(({ resource }) => resource !== state.resource)) return messages.otherDatabase;
  const picked = upsert.flatMap(({ catalog_choice_expected: choice }) => choice ?? []);
  if (picked.some(({ ean }) => ean !== productBarcode())) return messages.otherBarcode;
  if (picked.length > 0 && state.catalogVersion < 2) return messages.oldCatalog;
  if (state.version < 1 || state.namesVersion < 1) return messages.oldHost;
  return hasDistinctKeys(upsert) ? '' : messages.twice;
}

/** The user would lose something if the editor closed now. */
export function hasSupplierEdits(): boolean {
  const { state } = shown;
  // An empty snapshot means that nothing has been read yet, so there is nothing to compare with.
  return state !== null && state.untouched !== '' && state.untouched !== editsOf(state);
}
