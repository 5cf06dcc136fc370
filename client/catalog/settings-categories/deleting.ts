/*
 * Connects the shared delete button to the category form. `deleteTarget` describes the category
 * being edited and supplies the check that it is still the same one; after a deletion
 * `finishDeletion` takes it out of the local records, redraws and reads the list anew.
 */
import type { CategoryDeleteRequest } from '../../../contract/catalog';
import { $ } from '../../core/dom';
import type { CatalogDeleteTarget } from '../services';
import { editForm, finishWith, refreshControls } from './controls';
import { drawCategories, endEdit } from './drawing';
import { holdDrawing, isListCurrent, panel } from './panel-state';

/** The deletion of the category that is being edited. */
export function bindDeletion(): void {
  const form = editForm();
  const status = $('#catalogCategoryEditStatus');
  if (!form || !status) return;
  window.VarnoCatalogDelete?.bind({
    form,
    kind: 'category',
    status,
    read: deleteTarget,
    setBusy: (isBusy) => {
      panel.isBusy = isBusy;
      refreshControls();
    },
    complete: finishDeletion,
  });
}

function deleteTarget(): CatalogDeleteTarget | null {
  const { edit } = panel;
  // A kept save may already have changed the record, so nothing can be deleted until it is
  // settled.
  if (!edit || panel.isBusy || panel.isRereading || panel.keptSave || !isListCurrent()) return null;
  const { record } = edit;
  const isSameDrawing = holdDrawing();
  const reference = window.VarnoCatalogReference?.context();
  const isSameReference = (): boolean => {
    const now = window.VarnoCatalogReference?.context();
    // Without a reference at the start there is nothing to compare, and this passes.
    return !reference || (now?.denied === false && now.key === reference.key && now.epoch === reference.epoch);
  };
  return {
    key: `${panel.scope}:category:${record.id}`,
    name: record.name,
    payload: {
      resource_id: panel.context?.resource_id ?? '',
      category_id: String(record.id),
      expected_version: Number(record.record_version),
    } satisfies Omit<CategoryDeleteRequest, 'request_id'>,
    current: () => panel.edit === edit && isSameDrawing() && isSameReference(),
  };
}

async function finishDeletion(): Promise<void> {
  const { edit } = panel;
  if (!edit) return;
  // Taken out before `endEdit` clears `panel.edit`; the name is needed for the message.
  const { id, name } = edit.record;
  // The row goes at once, even if the reload in `finishWith` brings no new list.
  panel.records = panel.records.filter((record) => record.id !== id);
  window.VarnoCatalogReference?.applyMutation('categories', panel.records);
  endEdit();
  drawCategories();
  window.dispatchEvent(new Event('varno:category-list-changed'));
  await finishWith(`分类“${name}”已删除`);
}
