/*
 * Runs the form that edits one unit, from opening to saving, cancelling or deleting. Opening keeps
 * the code, scope and version in `unitPanel.edit`, and saving and deleting send that version.
 * `isSavingEdit` is true while either is under way and holds back a second save, a cancel and a
 * new reading of the list. The deletion itself is run by `window.VarnoCatalogDelete`, which gets
 * its target, its busy state and its ending from callbacks here.
 */
import {
  type CodeDeleteRequest,
  catalogPaths,
  type UnitRecord,
  type UnitUpdateRequest,
} from '../../../contract/catalog';
import { $ } from '../../core/dom';
import type { CatalogDeleteTarget } from '../services';
import { settingsScope } from '../settings-changes/scope';
import { refreshWindowsUnits, saveUnitChange } from './changes';
import { closeUnitEditor, refreshUnitForm, unitCreateForm, unitEditForm } from './edit-form';
import { refreshUnitControls, shownName } from './table';
import { orderFirst, switched, tellUnits, unitPanel } from './unit-state';

type UnitNames = Omit<UnitRecord, 'code'>;

/**
 * Texts are trimmed, so ` kg ` becomes `kg`, and a field that the form lacks counts as empty.
 */
export function namesIn(form: HTMLFormElement): UnitNames {
  const fields = new FormData(form);
  const text = (name: string): string => String(fields.get(name) ?? '').trim();
  return { name: text('name'), chinese_name: text('chinese_name'), spanish_name: text('spanish_name') };
}

const editedUnit = (): UnitRecord | undefined => unitPanel.units.find(({ code }) => code === unitPanel.edit?.code);

export function openUnitEditor(unit: UnitRecord): void {
  const form = unitEditForm();
  if (!form) return;
  if (unitPanel.isSavingEdit || unitPanel.task) {
    tellUnits('请先核对并完成原单位保存');
    return;
  }
  if (settingsScope() !== unitPanel.scope) {
    tellUnits(switched);
    return;
  }
  if (unitPanel.isOrderChanged) {
    tellUnits(orderFirst);
    return;
  }
  const creation = unitCreateForm();
  if (creation) creation.hidden = true;
  // From here the edit counts as open: units can't be moved and the creation form can't be opened.
  unitPanel.edit = { code: unit.code, scope: unitPanel.scope, version: unitPanel.version };
  // The record's keys are matched with the names of the form's inputs, and a key without an input
  // is passed over.
  for (const [name, value] of Object.entries(unit)) {
    const field = form.elements.namedItem(name);
    if (field instanceof HTMLInputElement) field.value = value;
  }
  const title = form.querySelector('[data-unit-title]');
  if (title) title.textContent = `编辑单位 ${shownName(unit)}`;
  form.hidden = false;
  tellUnits('');
  // The controls may still be disabled from an earlier save, since closing the editor doesn't
  // unlock them. It has to happen before the focus, which a disabled input can't take.
  refreshUnitForm();
  refreshUnitControls();
  form.scrollIntoView({ block: 'nearest' });
  form.querySelector('input')?.focus();
}

/**
 * Compares the trimmed texts with the listed unit: `kg` with a space typed after it is no change.
 * False as well when no unit is being edited.
 */
export function isUnitTyped(): boolean {
  const form = unitEditForm();
  const unit = editedUnit();
  if (!form || !unit) return false;
  const typed = Object.entries(namesIn(form));
  return typed.some(([name, value]) => value !== Reflect.get(unit, name));
}

export async function saveUnitEdit(): Promise<void> {
  const form = unitEditForm();
  const { edit } = unitPanel;
  if (!form || !edit || unitPanel.isSavingEdit || unitPanel.task) return;
  if (edit.scope !== settingsScope()) {
    tellUnits(switched);
    return;
  }
  const names = namesIn(form);
  if (!names.name) return;
  // Raised before the wait, so that a second submit is dropped and the cancel button is locked
  // too.
  unitPanel.isSavingEdit = true;
  const change = { code: edit.code, ...names, expected_version: edit.version };
  await saveUnitChange(catalogPaths.unitsManage, change satisfies Omit<UnitUpdateRequest, 'operation_id'>);
  unitPanel.isSavingEdit = false;
  // The form was last refreshed with the flag still up, so without this the cancel button would
  // stay locked after a failure.
  refreshUnitForm();
}

/**
 * After a save without an answer this closes the form, but the task stays in the panel until it is
 * settled.
 */
export function cancelUnitEdit(): void {
  if (!unitPanel.isSavingEdit) closeUnitEditor();
}

export function bindUnitDeletion(): void {
  const status = $('#catalogUnitCreateStatus');
  if (!status) return;
  window.VarnoCatalogDelete?.bind({
    form: unitEditForm(),
    kind: 'unit',
    status,
    read: deleteTarget,
    // Uses the same flag as a save, so a deletion locks the form in the same way.
    setBusy: (isBusy) => {
      unitPanel.isSavingEdit = isBusy;
      refreshUnitForm();
    },
    complete: finishDeletion,
  });
}

function deleteTarget(): CatalogDeleteTarget | null {
  const { edit } = unitPanel;
  const unit = editedUnit();
  if (!edit || !unit || unitPanel.isSavingEdit || unitPanel.task) return null;
  return {
    key: `${edit.scope}:unit:${edit.code}`,
    name: shownName(unit),
    payload: { code: edit.code, expected_version: edit.version } satisfies Omit<CodeDeleteRequest, 'operation_id'>,
    // Compared by identity: opening the same unit again makes a new `edit`, and a target read
    // earlier is then no longer current.
    current: () => unitPanel.edit === edit && settingsScope() === edit.scope,
  };
}

async function finishDeletion(): Promise<void> {
  // Taken before the reading, which clears `unitPanel.edit` and so the way to the deleted unit's
  // name.
  const unit = editedUnit();
  window.dispatchEvent(new CustomEvent('varno:units-changed', { detail: { scope: unitPanel.scope } }));
  // Has to be lowered first, because `refreshWindowsUnits` returns at once while it is up.
  unitPanel.isSavingEdit = false;
  const isShown = await refreshWindowsUnits();
  const name = unit ? shownName(unit) : '';
  tellUnits(`单位“${name}”已删除${isShown ? '' : '，但列表刷新失败，请重新打开单位'}。`);
}
