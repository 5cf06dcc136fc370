/*
 * Saves what stands in the form and deals with the three ways a save can end: done, refused, or
 * without a clear answer. A refusal leaves the form open for correction. An unclear end blocks
 * further saving until `checkAndSave` has read the list again, and the repeated write then carries
 * the same request id. `isSameForm` guards each step after a wait, because the form may have been
 * closed or opened for another supplier by then.
 */
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierRecord, SupplierWrite } from '../../../contract/suppliers';
import { holdCurrent } from '../../core/current';
import { errorMessage } from '../../core/requests/error';
import { reasonOf } from '../../core/requests/refusals';
import { newRequestId } from '../../core/requests/sending';
import { services } from '../../core/services';
import { supplierKey } from '../supplier-groups/groups';
import { canChangeSuppliers, directory, isDirectoryValid } from './directory';
import {
  checkSupplierForm,
  closeSupplierForm,
  formField,
  formTexts,
  refreshForm,
  supplierForm,
  tellForm,
} from './edit-form';
import { leaveSuppliers, loadSuppliers, readAnew } from './loading';
import { readMatchingSuppliers } from './read-list';
import { isOutcomeUnknown, isOutdated, sendSupplierChange } from './sending';
import { refreshControls, showSupplier, tellSuppliers } from './view';

/** The last that was sent without a good end: the same again is the same request, and makes no second supplier. */
let unfinished: { written: string; id: string } | null = null;

function writeOf(supplier: SupplierRecord): SupplierWrite {
  const texts = formTexts.map((name) => [name, formField(name)?.value.trim() ?? '']);
  // Starts from the whole record, so what the form doesn't show, such as `mobile` and `revision`,
  // goes back as it was read.
  const record: SupplierRecord = { ...supplier, ...Object.fromEntries(texts) };
  if (record.source === 'ES_GYSLIST') record.website = '';
  const written = JSON.stringify(record);
  // The id hangs on the exact contents. Sending 'Nini' again after a lost answer reuses it;
  // changing one letter first makes a new one.
  if (unfinished?.written !== written) unfinished = { written, id: newRequestId() };
  return { ...record, request_id: unfinished.id };
}

export async function saveSupplier(): Promise<void> {
  const { edited, list } = directory;
  if (!edited) return;
  // The form belongs to the shop from which its supplier was read; if the account or the shop has
  // changed since, nothing is written.
  if (!isDirectoryValid() || edited.resource !== list?.resource) {
    leaveSuppliers();
    return;
  }
  if (!canChangeSuppliers()) return;
  if (!checkSupplierForm()) {
    supplierForm()?.reportValidity();
    return;
  }
  const write = writeOf(edited);
  // Taken before the first wait, while the form is certainly still the one being saved.
  const isSameForm = holdCurrent(() => directory.edited);
  begin('');
  try {
    const saved = await sendSupplierChange<SupplierRecord | null>(purchasePaths.suppliers, write);
    // From here on the same contents would be a new request, not a repetition.
    unfinished = null;
    services.notice(`供应商 ${write.code} ${write.name} 已保存`);
    if (isSameForm()) {
      // Has to be done here: closing changes `directory.edited`, so `isSameForm` fails in the
      // `finally` and `end` is skipped. `loadSuppliers` would also refuse to read with the flag
      // still set.
      directory.isWriting = false;
      closeSupplierForm();
    }
    if (!isDirectoryValid()) return;
    await loadSuppliers();
    // With another form open `loadSuppliers` has read nothing, and the page shouldn't turn away
    // from what is being edited.
    if (saved?.id && !directory.edited) showSupplier(supplierKey(saved));
  } catch (error) {
    if (isSameForm()) showFailure(error);
  } finally {
    if (isSameForm()) end();
  }
}

function begin(text: string): void {
  directory.isWriting = true;
  tellForm(text);
  refreshForm();
}

function end(): void {
  directory.isWriting = false;
  refreshForm();
  refreshControls();
}

function showFailure(error: unknown): void {
  directory.isOutcomeUnknown = isOutcomeUnknown(error);
  if (!directory.isOutcomeUnknown) {
    // Reading anew is offered only when the supplier has changed or gone; after other refusals the
    // typed text can be corrected and sent again.
    tellForm(errorMessage(error), true, isOutdated(error) ? readAnew : undefined);
    return;
  }
  tellSuppliers('上次保存没有得到答复，核对供应商名单后才能继续修改。', true);
  tellForm(`${reasonOf(error)}。还不知道有没有保存成功，填写的内容都在。`, true, {
    text: '核对后再保存',
    press: checkAndSave,
  });
}

/** The list first: it tells whether the shop answers again, and still is the same. */
async function checkAndSave(): Promise<void> {
  const { edited } = directory;
  if (!edited || directory.isWriting) return;
  const isSameForm = holdCurrent(() => directory.edited);
  const isCurrent = (): boolean => isSameForm() && isDirectoryValid();
  begin('正在核对供应商名单…');
  try {
    const list = await readMatchingSuppliers('', isCurrent);
    // The `finally` still runs after this return, and frees the form if it is the same one.
    if (!isCurrent()) return;
    if (list.resource !== edited.resource) {
      leaveSuppliers();
      return;
    }
    // One complete reading from the same shop is enough. Whether the supplier is in it isn't
    // looked at; the unchanged request id covers the case that the first attempt did arrive.
    directory.isOutcomeUnknown = false;
    tellSuppliers('');
  } catch (error) {
    if (isSameForm()) showFailure(error);
    return;
  } finally {
    if (isSameForm()) end();
  }
  // Stands after the `finally`, so `isWriting` is down again before the save makes its own checks.
  await saveSupplier();
}
