/*
 * Switches the list's buttons and search fields on or off to match `page`. Finding products
 * follows the lock, choosing all or none also needs a loaded list, and turning pages stops at both
 * ends.
 */
import { shownPage } from '../picker-table/list';
import { isLocked, page } from '../workbench-state/page';

function setOff(id: string, isOff: boolean): void {
  const control = document.getElementById(id);
  if (control instanceof HTMLButtonElement || control instanceof HTMLFieldSetElement) control.disabled = isOff;
}

/** After every change of the page. */
export function updatePickerControls(): void {
  const { index, isLast } = shownPage();
  const isLoaded = page.products.result !== null;
  for (const id of ['lpAllPending', 'lpLoadUpdated', 'lpCategoryOpen', 'lpSearchModes']) setOff(id, isLocked());
  for (const id of ['lpSelectAll', 'lpSelectNone']) setOff(id, page.busy || !isLoaded);
  setOff('lpPreviousPage', page.busy || index === 0);
  setOff('lpNextPage', page.busy || isLast);
}
