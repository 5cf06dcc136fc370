/*
 * Keeps the shop's list of units: reads it, adds, renames, orders and deletes. The code identifies
 * a unit and survives renaming, while the name is what people see. Changing, ordering and deleting
 * first call requireSeenUnits, which compares the client's version with a hash of the stored list,
 * and then check their input before they write.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type {
  CodeDeleteRequest,
  UnitChange,
  UnitCreateReply,
  UnitCreateRequest,
  UnitList,
  UnitOrderRequest,
  UnitRecord,
  UnitUpdateRequest,
} from '../../contract/catalog';
import { conflict, invalidInput, notFound } from '../requests/errors';
import type { Fields } from '../requests/input';
import { heldUnitChanges } from './held-changes';
import { refuseWhileUsed, unitUses } from './uses';

export const readUnits = (db: Database): UnitRecord[] =>
  db.prepare<[], UnitRecord>('SELECT code, name, chinese_name, spanish_name FROM units ORDER BY position').all();

/**
 * Covers codes, names and order, so renaming or moving any unit gives a new version without a
 * counter to keep.
 */
const versionOf = (units: readonly UnitRecord[]): string =>
  createHash('sha256').update(JSON.stringify(units)).digest('hex');

export function listUnits(db: Database): UnitList {
  const units = readUnits(db);
  return { units, version: versionOf(units), pending_operations: heldUnitChanges(db) };
}

/**
 * A preview shows units that are not stored, but its version is that of the stored ones, so the
 * client can send it back to confirm.
 */
export function unitChange(
  db: Database,
  status: UnitChange['status'] = 'completed',
  units = readUnits(db),
): UnitChange {
  return { status, units, version: versionOf(status === 'preview' ? readUnits(db) : units) };
}

export function requireSeenUnits(db: Database, fields: Fields<'expected_version'>): void {
  if (fields.text('expected_version') !== versionOf(readUnits(db))) {
    throw conflict('单位刚刚在其他设备改过，请重新读取后再改。');
  }
}

export const unitNames = (fields: Fields<keyof UnitCreateRequest>): UnitCreateRequest => ({
  name: fields.text('name', { max: 64, message: '请填写单位名称。' }),
  chinese_name: fields.optionalText('chinese_name', { max: 64 }) ?? '',
  spanish_name: fields.optionalText('spanish_name', { max: 64 }) ?? '',
});

/** A name that is there already, in whatever capitals, is that unit. */
export function addUnit(db: Database, { name, chinese_name, spanish_name }: UnitCreateRequest): UnitCreateReply {
  // The collation of the left side applies to the comparison, and NOCASE folds only the letters A
  // to Z. Codes count too: once kg is renamed to kilo, adding "KG" answers kilo and creates
  // nothing.
  const known = db
    .prepare<[string], { name: string }>('SELECT name FROM units WHERE ? COLLATE NOCASE IN (name, code)')
    .get(name);
  if (known) return { name: known.name, created: false };
  // Serves as id and as position; in an empty table it is 1. The first name also becomes the code
  // for good.
  const next = db.prepare<[], number>('SELECT coalesce(max(id), 0) + 1 FROM units').pluck().get() ?? 1;
  db.prepare('INSERT INTO units (code, id, name, chinese_name, spanish_name, position) VALUES (?, ?, ?, ?, ?, ?)').run(
    name,
    next,
    name,
    chinese_name,
    spanish_name,
    next,
  );
  return { name, created: true };
}

/** Products keep the unit's code, and are shown with its new name. */
export function writeUnit(db: Database, { code, name, chinese_name, spanish_name }: UnitRecord): void {
  db.prepare('UPDATE units SET name = ?, chinese_name = ?, spanish_name = ? WHERE code = ?').run(
    name,
    chinese_name,
    spanish_name,
    code,
  );
  // The devices' copies of these products name it too.
  db.prepare('UPDATE products SET barcode = barcode WHERE unit_code = ?').run(code);
}

export function changeUnit(db: Database, fields: Fields<keyof UnitUpdateRequest>): UnitChange {
  requireSeenUnits(db, fields);
  const code = fields.text('code', { max: 64 });
  const names = unitNames(fields);
  const units = readUnits(db);
  if (!units.some((unit) => unit.code === code)) throw notFound('这个单位已经不在了，请重新读取。');
  // The unit itself is left out of this comparison below, so that kg may become KG.
  const isSame = ({ name }: UnitRecord): boolean => name.toLowerCase() === names.name.toLowerCase();
  if (units.some((unit) => unit.code !== code && isSame(unit))) {
    throw invalidInput(`已经有叫“${names.name}”的单位，请换一个名称。`, 'name');
  }
  writeUnit(db, { code, ...names });
  return unitChange(db);
}

/**
 * Numbers the units from 1 in the order given. A unit that is not among the codes keeps its old
 * position, so callers pass the complete list.
 */
export function placeUnits(db: Database, codes: readonly string[]): void {
  const put = db.prepare('UPDATE units SET position = ? WHERE code = ?');
  for (const [index, code] of codes.entries()) put.run(index + 1, code);
}

export function orderUnits(db: Database, fields: Fields<keyof UnitOrderRequest>): UnitChange {
  requireSeenUnits(db, fields);
  const codes = fields.texts('codes');
  const known = new Set(readUnits(db).map(({ code }) => code));
  // Together these say that every unit is named exactly once. For a, b, c the length refuses a, b;
  // the set refuses a, a, b; the last test refuses a, b, x.
  if (codes.length !== known.size || new Set(codes).size !== known.size || !codes.every((code) => known.has(code))) {
    throw invalidInput('单位的顺序不完整，请重新读取后再排。', 'codes');
  }
  placeUnits(db, codes);
  return unitChange(db);
}

export function deleteUnit(db: Database, fields: Fields<keyof CodeDeleteRequest>): void {
  requireSeenUnits(db, fields);
  const code = fields.text('code', { max: 64 });
  // Has to come before the deletion, since products refer to the unit by its code.
  refuseWhileUsed(unitUses(db, code), '这个单位');
  const { changes } = db.prepare('DELETE FROM units WHERE code = ?').run(code);
  // No row deleted means that the code is not in the list, which a matching version does not rule
  // out.
  if (changes === 0) throw notFound('这个单位已经不在了，请重新读取。');
}
