/*
 * Restores the standard units in two requests. It first asks the user which unit is meant wherever
 * a standard name fits several, then tries the restoring with `unitRequest`, and last sends it
 * with `confirm` through `saveUnitChange`. The trial makes no task, so a failure there leaves
 * nothing to be settled.
 */
import { catalogPaths, type UnitRecord, type UnitRestoreRequest } from '../../../contract/catalog';
import { errorMessage } from '../../core/requests/error';
import { saveUnitChange, unitRequest } from './changes';
import { isUnitWorkOpen, tellFinishFirst } from './moving';
import { tellUnits, unitPanel } from './unit-state';

const standardNames = ['u', 'g', 'kg', 'ml', 'l', 'bolsa', 'metro', 'cm3', 'm3'];

/**
 * Case doesn't count, so `kg` finds both `kg` and `KG`, and `cm3` also finds `cc`.
 */
function candidates(standard: string): UnitRecord[] {
  const names = standard === 'cm3' ? ['cm3', 'cc'] : [standard];
  return unitPanel.units.filter(({ name }) => names.includes(name.toLowerCase()));
}

/** Which of several units is the standard one; null when the user gives up. */
function askSelections(): { [standardName: string]: string } | null {
  const selections: { [standardName: string]: string } = {};
  for (const standard of standardNames) {
    const units = candidates(standard);
    // With no unit or just one there is nothing to choose, and the standard is left out of the
    // selections.
    if (units.length < 2) continue;
    const lines = units.map(({ code, name }) => `${code}：${name}`).join('\n');
    const answer = window.prompt(`标准单位 ${standard} 对应多个编号，请输入要恢复的编号：\n${lines}`);
    // Null means cancelled and ends the restoring quietly. An empty answer is text that fits no
    // code, and throws below.
    if (answer === null) return null;
    const chosen = units.find(({ code }) => code === answer.trim());
    if (!chosen) throw new Error('请选择列出的有效编号');
    selections[standard] = chosen.code;
  }
  return selections;
}

export async function restoreStandardUnits(): Promise<void> {
  if (isUnitWorkOpen()) {
    tellFinishFirst();
    return;
  }
  try {
    const selections = askSelections();
    if (!selections) return;
    const restore = { expected_version: unitPanel.version, selections } satisfies UnitRestoreRequest;
    // Throws when the trial fails, so the confirmed request isn't sent. The catch is for this and
    // for a wrong code: `saveUnitChange` tells its own failures.
    await unitRequest(catalogPaths.unitsRestore, restore, true);
    await saveUnitChange(catalogPaths.unitsRestore, { ...restore, confirm: true });
  } catch (error) {
    tellUnits(`恢复未执行：${errorMessage(error)}`);
  }
}
