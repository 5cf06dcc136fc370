/*
 * Changes the order of the units on the page and sends it when the user saves. The step buttons
 * and dragging both end in `takeOrder`, which reorders `unitPanel.units` and draws the table
 * again. `saveUnitOrder` then sends all codes in that order with the version of the list. The
 * check for an open edit or an unconfirmed task is kept here too, and restoring uses it.
 */
import { catalogPaths, type UnitOrderRequest } from '../../../contract/catalog';
import { saveUnitChange } from './changes';
import { canMoveUnits, renderUnitTable, unitFrame } from './table';
import { tellUnits, unitPanel } from './unit-state';

const finishFirst = '请先保存或取消单位编辑，并核对原保存任务';
export const isUnitWorkOpen = (): boolean => unitPanel.edit !== null || unitPanel.task !== null;
export const tellFinishFirst = (): void => tellUnits(finishFirst);

/** Nothing is sent before the order is saved. */
function takeOrder(codes: readonly string[]): void {
  const frame = unitFrame();
  const units = codes.flatMap((code) => unitPanel.units.filter((unit) => unit.code === code));
  // A code that isn't in the list finds no unit, and one left out is missed: three units found for
  // a list of four leave the order as it was.
  if (!frame || units.length !== unitPanel.units.length) return;
  unitPanel.units = units;
  // Set before drawing, because the drawing enables the save button by it.
  unitPanel.isOrderChanged = true;
  renderUnitTable(frame, units);
  tellUnits('顺序已调整，请点击保存排序');
}

export function stepUnit(code: string, step: number): void {
  const codes = unitPanel.units.map((unit) => unit.code);
  const from = codes.indexOf(code);
  const to = from + step;
  if (from < 0 || to < 0 || to >= codes.length) return;
  if (!canMoveUnits()) {
    tellFinishFirst();
    return;
  }
  // Taken out first, then put in at its new place: in 1, 2, 3, 4 a step of 1 for code 1 leaves 2,
  // 3, 4 and gives 2, 1, 3, 4.
  takeOrder(codes.toSpliced(from, 1).toSpliced(to, 0, code));
  // The table was drawn anew, so the pressed button is gone. The focus goes to the same button in
  // the new row, or to the other one when the unit has reached an end.
  const buttons = unitFrame()?.querySelectorAll<HTMLButtonElement>(`[data-unit="${CSS.escape(code)}"] [data-move]`);
  const usable = [...(buttons ?? [])].filter((button) => !button.disabled);
  (usable.find((button) => button.dataset.move === String(step)) ?? usable[0])?.focus({ preventScroll: true });
}

/** By mouse, finger and the arrow keys on a grip. */
export function startDraggingUnits(): void {
  const frame = unitFrame();
  window.VarnoReorder?.bind(frame, {
    row: '[data-unit]',
    handle: '[data-unit-grip]',
    key: ({ dataset }) => dataset.unit ?? '',
    canStart: canMoveUnits,
    onCommit: ({ keys }) => takeOrder(keys),
  });
  window.VarnoReorder?.observeButtons(frame, '[data-move]', '[data-unit]', ({ dataset }) => dataset.unit);
}

export async function saveUnitOrder(): Promise<void> {
  if (isUnitWorkOpen()) {
    tellFinishFirst();
    return;
  }
  const codes = unitPanel.units.map(({ code }) => code);
  const order = { codes, expected_version: unitPanel.version } satisfies Omit<UnitOrderRequest, 'operation_id'>;
  // On success the list that comes back resets `isOrderChanged`. After a failure it stays set and
  // the moved order stays in the panel.
  await saveUnitChange(catalogPaths.unitsOrder, order);
}
