/*
 * Connects the unit page's buttons and forms to the functions that create, edit, move, restore and
 * delete units, and answers whether unit work is unsaved or still on its way. Both answers come
 * from unitPanel, which the row clicks also read to find the unit that was pressed. startUnits
 * attaches its listeners to elements that exist when it runs, so the markup must be in the page
 * first; a missing element is passed over without an error.
 */
import { $ } from '../../core/dom';
import { createUnit, toggleUnitCreation } from './creating';
import { unitCreateForm, unitEditForm } from './edit-form';
import { bindUnitDeletion, cancelUnitEdit, isUnitTyped, openUnitEditor, saveUnitEdit } from './editing';
import { saveUnitOrder, startDraggingUnits, stepUnit } from './moving';
import { startLabelRegion } from './region-card';
import { restoreStandardUnits } from './restoring';
import { unitFrame } from './table';
import { unitPanel } from './unit-state';

/** Sent, and nobody knows yet what became of it. */
export const isUnitSaveOpen = (): boolean => unitPanel.isSavingEdit || unitPanel.task !== null;

/** Something that somebody has done here, hasn't sent, and would miss. */
export const hasUnsavedUnits = (): boolean => !isUnitSaveOpen() && (unitPanel.isOrderChanged || isUnitTyped());

export function startUnits(): void {
  unitFrame()?.addEventListener('click', pressRow);
  startDraggingUnits();
  $('#openCatalogUnitCreate')?.addEventListener('click', toggleUnitCreation);
  $('#saveUnitOrder')?.addEventListener('click', () => void saveUnitOrder());
  $('#restoreStandardUnits')?.addEventListener('click', () => void restoreStandardUnits());
  onSubmit(unitEditForm(), saveUnitEdit);
  onSubmit(unitCreateForm(), createUnit);
  unitEditForm()?.querySelector('[data-cancel]')?.addEventListener('click', cancelUnitEdit);
  // The listener sits on the form, so Escape cancels from any field inside it.
  unitEditForm()?.addEventListener('keydown', ({ key }) => key === 'Escape' && cancelUnitEdit());
  unitCreateForm()?.querySelector('[data-cancel]')?.addEventListener('click', toggleUnitCreation);
  bindUnitDeletion();
  startLabelRegion();
}

function onSubmit(form: HTMLFormElement | null, submit: () => unknown): void {
  form?.addEventListener('submit', (event) => {
    event.preventDefault();
    submit();
  });
}

/**
 * One listener on the frame serves all rows, because a click bubbles up to it. The code comes from
 * the nearest element with data-unit around the button, and a click beside a button ends at the
 * check below.
 */
function pressRow({ target }: MouseEvent): void {
  const button = target instanceof Element ? target.closest('button') : null;
  const code = button?.closest<HTMLElement>('[data-unit]')?.dataset.unit;
  const unit = unitPanel.units.find((each) => each.code === code);
  if (!button || !unit) return;
  // An edit button wins over a move. The dataset holds text, so a data-move of "-1" reaches
  // stepUnit as the number -1.
  if (button.hasAttribute('data-edit-unit')) openUnitEditor(unit);
  else if (button.dataset.move) stepUnit(unit.code, Number(button.dataset.move));
}
