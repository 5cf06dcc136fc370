/*
 * Deletes the supplier in the open form: it asks how many products are affected, lets the user
 * confirm twice, and sends the deletion with the version that the first answer gave. Form and
 * database may change during the waiting, so both are tested again before the deletion goes out
 * and before success is shown. A failure is told in the form, with a way to read the list anew
 * when the outcome is unknown or the data is outdated.
 */
import { purchasePaths } from '../../../contract/purchase';
import type {
  SupplierDeletePreview,
  SupplierDeletion,
  SupplierIdentity,
  SupplierRecord,
} from '../../../contract/suppliers';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { errorMessage } from '../../core/requests/error';
import { reasonOf } from '../../core/requests/refusals';
import { canChangeSuppliers, directory, isDirectoryValid } from './directory';
import { closeSupplierForm, refreshForm, tellForm } from './edit-form';
import { leaveSuppliers, loadSuppliers, readAnew } from './loading';
import { isOutcomeUnknown, isOutdated, sendSupplierChange } from './sending';
import { refreshControls, tellSuppliers } from './view';

const deleted = '供应商已删除，相关商品的供应商及供方货号已清空。';

export async function deleteSupplier(): Promise<void> {
  const { edited, list } = directory;
  if (!edited?.id) return;
  if (!isDirectoryValid() || edited.resource !== list?.resource) {
    leaveSuppliers();
    return;
  }
  if (!canChangeSuppliers()) return;
  // Two tests on purpose: going on needs the same form and the same database, while telling a
  // failure and unlocking the form need only the form.
  const isSameForm = holdCurrent(() => directory.edited);
  const isCurrent = (): boolean => isSameForm() && isDirectoryValid();
  directory.isWriting = true;
  refreshForm(true);
  tellForm('正在核对有多少商品用这家供应商…');
  try {
    const deletion = await confirmedDeletion(edited, isCurrent);
    if (!isCurrent()) return;
    tellForm(deletion ? '正在删除…' : '');
    if (!deletion) return;
    await send(deletion);
    if (isCurrent()) await showDeleted();
  } catch (error) {
    if (isSameForm()) showFailure(error);
  } finally {
    if (isSameForm()) {
      directory.isWriting = false;
      refreshForm();
      refreshControls();
    }
  }
}

/** Null when the user thinks better of it. */
async function confirmedDeletion(supplier: SupplierRecord, isCurrent: CurrencyTest): Promise<SupplierDeletion | null> {
  const { resource, source, id, revision, code, name } = supplier;
  const identity: SupplierIdentity = { resource, source, id, revision, code };
  const preview = await sendSupplierChange<SupplierDeletePreview>(purchasePaths.supplierDeletePreview, identity);
  const { delete_version = '', affected_products = -1 } = preview ?? {};
  if (!/^[0-9a-f]{64}$/.test(delete_version) || !Number.isInteger(affected_products) || affected_products < 0) {
    throw new Error('没有查清有多少商品会受影响，供应商没有删除。请重新查询后再试。');
  }
  tellForm('');
  const isConfirmed = await confirmTwice(`${code} ${name}`, affected_products, isCurrent);
  return isConfirmed ? { ...identity, delete_version, confirmed_first: true, confirmed_final: true } : null;
}

async function confirmTwice(called: string, products: number, isCurrent: CurrencyTest): Promise<boolean> {
  const dialog = window.LumatraDialog;
  if (!dialog) throw new Error('删除确认窗口暂不可用，请重新打开页面后重试');
  const common = { focusCancel: true, rejectDoubleClick: true, isCurrent };
  const loss =
    products > 0
      ? `有 ${products} 件商品记着这家供应商。删除后，这些商品的供应商和供方货号都会清空。`
      : '现在没有商品记着这家供应商。';
  const first = { icon: '!', title: '删除供应商？', message: `${called}\n${loss}`, confirmText: '继续删除' };
  // Closing the first question or a change of form or database ends it here, and the second
  // question is never asked.
  if (!(await dialog.confirm({ ...common, ...first, cancelText: '取消' })) || !isCurrent()) return false;
  const last = { icon: '⚠', title: '最后确认一次', message: `真的要删除“${called}”吗？删除后不能恢复。` };
  const isSure = await dialog.confirm({ ...common, ...last, confirmText: '是，删除', cancelText: '否，取消' });
  return isSure && isCurrent();
}

/** What became of a question is always known; of a deletion it may not be. */
async function send(deletion: SupplierDeletion): Promise<void> {
  try {
    await sendSupplierChange(purchasePaths.supplierDelete, deletion);
  } catch (error) {
    // Set before the error goes on, because showFailure chooses its text by it. While it is true,
    // canChangeSuppliers lets no other change begin.
    directory.isOutcomeUnknown = isOutcomeUnknown(error);
    throw error;
  }
  const { resource, source, id, revision, code } = deletion;
  // Sent after every successful deletion, also when the form has changed meanwhile, so that
  // listeners learn of it in any case.
  window.dispatchEvent(new CustomEvent('varno:supplier-deleted', { detail: { resource, source, id, revision, code } }));
}

async function showDeleted(): Promise<void> {
  // Lowered here because the form is closed next: the clean-up in deleteSupplier acts only while
  // the same form is open.
  directory.isWriting = false;
  closeSupplierForm();
  await loadSuppliers();
  // Told after the new read, and only if there is a list and no form was opened in the meantime.
  if (directory.list && !directory.edited) tellSuppliers(deleted);
}

function showFailure(error: unknown): void {
  if (directory.isOutcomeUnknown) tellForm(`${reasonOf(error)}。还不知道有没有删除。`, true, readAnew);
  else tellForm(errorMessage(error), true, isOutdated(error) ? readAnew : undefined);
}
