/*
 * Fills the tables that products refer to: units, the two levels of categories, and suppliers.
 * fillCategories and fillSuppliers return the new ids, as maps that the filling of products uses
 * to link each product to its section and its shelf's suppliers. So they have to run before the
 * products are written.
 */
import type { Database } from 'better-sqlite3';
import type { Section, Shelf } from './assortment';
import { wholesalers } from './suppliers';

const unitNames = [
  ['u', '件', 'unidad'],
  ['g', '克', 'gramo'],
  ['kg', '公斤', 'kilo'],
  ['ml', '毫升', 'mililitro'],
  ['L', '升', 'litro'],
  ['bolsa', '袋', 'bolsa'],
  ['m', '米', 'metro'],
  ['cm3', '立方厘米', 'centímetro cúbico'],
  ['m3', '立方米', 'metro cúbico'],
  ['rollo', '卷', 'rollo'],
  ['paquete', '包', 'paquete'],
  ['caja', '箱', 'caja'],
  ['docena', '打', 'docena'],
] as const;

export function fillUnits(db: Database): void {
  const add = db.prepare(
    'INSERT INTO units (code, id, name, chinese_name, spanish_name, position) VALUES (?, ?, ?, ?, ?, ?)',
  );
  for (const [index, [name, chinese, spanish]] of unitNames.entries())
    add.run(name, index + 1, name, chinese, spanish, index + 1);
}

/** Where the products of a section belong. */
export type SectionPlaces = ReadonlyMap<Section, { id: number; categoryId: number }>;

/**
 * The map is keyed by the section objects themselves, so products must be made from these same
 * shelves; equal copies would not be found.
 */
export function fillCategories(db: Database, shelves: readonly Shelf[]): SectionPlaces {
  const add = db.prepare(`
    INSERT INTO categories (parent_id, code, name, position, tax_rate_bp, default_profit_percent, default_unit)
    VALUES (?, ?, ?, ?, ?, ?, 'u')`);
  const places = new Map<Section, { id: number; categoryId: number }>();
  for (const [index, shelf] of shelves.entries()) {
    const code = String(index + 1).padStart(2, '0');
    // The shelf goes in first because its sections need its id as their parent. Tax is stored in
    // hundredths of a percent: 21 becomes 2100.
    const categoryId = Number(
      add.run(null, code, shelf.name, index + 1, shelf.taxPercent * 100, shelf.profitPercent).lastInsertRowid,
    );
    for (const [place, section] of shelf.sections.entries()) {
      // The second section of the first shelf gets 0102.
      const sectionCode = `${code}${String(place + 1).padStart(2, '0')}`;
      const added = add.run(categoryId, sectionCode, section.name, place + 1, section.taxPercent * 100, null);
      places.set(section, { id: Number(added.lastInsertRowid), categoryId });
    }
  }
  return places;
}

export function fillSuppliers(db: Database): Map<string, number[]> {
  const add = db.prepare('INSERT INTO suppliers (code, name, contact, phone) VALUES (?, ?, ?, ?)');
  const byShelf = new Map<string, number[]>();
  for (const [index, { name, contact, shelves }] of wholesalers.entries()) {
    const phone = `11 5555-${String(1200 + index * 37).padStart(4, '0')}`;
    const id = Number(add.run(String(index + 1).padStart(3, '0'), name, contact, phone).lastInsertRowid);
    // Keyed by the shelf's name; a shelf that no wholesaler lists has no entry, and readers must
    // allow for that.
    for (const shelf of shelves) byShelf.set(shelf, [...(byShelf.get(shelf) ?? []), id]);
  }
  return byShelf;
}
