/*
 * Checks the editor's form against the table of cells that the settings can switch, and the row
 * that counts cartons at the computer. The second test opens the row, types a number, and then
 * takes the cell off.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openForm } from '../../../editor/form-under-test';
import { startCartonCalculator } from '../../../editor/stock/carton-calculator';
import { cellDefinitions } from '../../../editor-layout/cells/table';
import { publishCellVisibility } from '../../../editor-layout/cells/visibility';
import { element, pretendHost } from '../../../ui/page-under-test';

test('each cell that the settings name is in the editor', () => {
  pretendHost();
  openForm();
  // Joined with commas, the selectors form one list, so a cell counts as present as soon as one of
  // them matches.
  const missing = cellDefinitions.filter(({ selectors }) => !document.querySelector(selectors.join()));
  // Photos come with an area of their own.
  expect(missing.map(({ key }) => key)).toEqual(['product_image']);
});

test('at the computer cartons are counted in a row that opens on demand, and can be taken off', async () => {
  pretendHost();
  openForm();
  publishCellVisibility();
  const change = element<HTMLInputElement>('#posInventoryDelta');
  change.disabled = false;
  startCartonCalculator();
  const isShown = () => element('#posCartonStock').checkVisibility();
  expect(isShown()).toBe(false);
  element('#togglePosCartonStock').click();
  element<HTMLInputElement>('#posInventoryUnitsPerCarton').value = '12';
  // Goes to whatever has the focus, so opening the row must have put the cursor into the carton
  // count: 3 × 12 = 36.
  await userEvent.keyboard('3');
  expect([isShown(), change.value]).toEqual([true, '36']);
  window.LumatraProductEditorVisibility?.apply(document, ['carton_inventory']);
  // The toggle has to go with its row, or it would open a cell that was taken off.
  expect([isShown(), element('#togglePosCartonStock').checkVisibility()]).toEqual([false, false]);
});
