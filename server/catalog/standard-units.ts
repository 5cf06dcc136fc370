import type { Database } from 'better-sqlite3';
import type { UnitChange, UnitCreateRequest, UnitRecord, UnitRestoreRequest } from '../../contract/catalog';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { placeUnits, readUnits, requireSeenUnits, unitChange, writeUnit } from './units';

/** In the order in which they stand at the top of the list. */
const standardUnits: readonly UnitCreateRequest[] = [
  { name: 'u', chinese_name: '件', spanish_name: 'unidad' },
  { name: 'g', chinese_name: '克', spanish_name: 'gramo' },
  { name: 'kg', chinese_name: '公斤', spanish_name: 'kilo' },
  { name: 'ml', chinese_name: '毫升', spanish_name: 'mililitro' },
  { name: 'l', chinese_name: '升', spanish_name: 'litro' },
  { name: 'bolsa', chinese_name: '袋', spanish_name: 'bolsa' },
  { name: 'metro', chinese_name: '米', spanish_name: 'metro' },
  { name: 'cm3', chinese_name: '立方厘米', spanish_name: 'centímetro cúbico' },
  { name: 'm3', chinese_name: '立方米', spanish_name: 'metro cúbico' },
];

/** By its name, else by the code that it has kept through all renaming. */
function unitFor(standard: string, units: readonly UnitRecord[], selections: Fields): UnitRecord | undefined {
  const names = standard === 'cm3' ? ['cm3', 'cc'] : [standard];
  const called = (field: 'name' | 'code'): UnitRecord[] =>
    units.filter((unit) => names.includes(unit[field].toLowerCase()));
  const candidates = called('name');
  if (candidates.length < 2) return candidates[0] ?? called('code')[0];
  const chosen = selections.optionalText(standard, { max: 64 });
  const unit = candidates.find(({ code }) => code === chosen);
  if (!unit) throw invalidInput(`“${standard}”对应多个单位，请选择要恢复的编号。`, 'selections');
  return unit;
}

/** The standard units get their names back and stand first; the shop's own follow as they were. Says only what would be, until it is confirmed. */
export function restoreUnits(db: Database, fields: Fields<keyof UnitRestoreRequest>): UnitChange {
  requireSeenUnits(db, fields);
  const units = readUnits(db);
  const selections = fields.record('selections');
  const restored = standardUnits.flatMap((names) => {
    const unit = unitFor(names.name, units, selections);
    return unit ? [{ code: unit.code, ...names }] : [];
  });
  const codes = new Set(restored.map(({ code }) => code));
  const all = [...restored, ...units.filter(({ code }) => !codes.has(code))];
  if (!fields.flag('confirm')) return unitChange(db, 'preview', all);
  for (const unit of restored) writeUnit(db, unit);
  placeUnits(
    db,
    all.map(({ code }) => code),
  );
  return unitChange(db);
}
