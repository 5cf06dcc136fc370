/*
 * Reads suppliers and their links to products, and applies the link changes that a save carries. A
 * save states what the user saw; each named supplier is looked up, its present link is read and
 * compared with that, and only then is the link written or removed. A difference ends in a
 * conflict instead of overwriting what somebody else has saved. Every step reads the database
 * anew, so later changes of a save already see the earlier ones.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { SupplierRelations } from '../../contract/inquiry';
import type { SupplierLink, SupplierRecord } from '../../contract/purchase';
import type { Id } from '../../contract/values';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';

interface SupplierRow {
  id: number;
  revision: number;
  code: string;
  name: string;
  address: string;
  contact: string;
  phone: string;
  mobile: string;
  email: string;
  website: string;
  note: string;
  stopped: 0 | 1;
}

/**
 * Numbers of the row leave as texts, and the 0 or 1 of stopped as a boolean.
 */
export function supplierRecord(resource: Id, row: SupplierRow): SupplierRecord {
  const { id, revision, stopped, code, name, address, contact, phone, mobile, email, website, note } = row;
  return {
    resource,
    source: 'LUMATRA',
    id: String(id),
    revision: String(revision),
    ...{ code, name, address, contact, phone, mobile, email, website, note },
    stopped: stopped === 1,
  };
}

/**
 * The fixed order matters to bindingGeneration, which hashes the links in the order given: the
 * same links in another order would give another value.
 */
export function suppliersOf(db: Database, resource: Id, barcode: string): SupplierLink[] {
  return db
    .prepare<[string], SupplierRow & { item_code: string; item_name: string }>(
      `SELECT su.*, ps.item_code, ps.item_name
       FROM products p JOIN product_suppliers ps ON ps.gid = p.gid JOIN suppliers su ON su.id = ps.supplier_id
       WHERE p.barcode = ? ORDER BY su.id`,
    )
    .all(barcode)
    .map((row) => ({
      ...supplierRecord(resource, row),
      item_code: row.item_code,
      item_name: row.item_name,
      unresolved: false,
    }));
}

/** Changes whenever a supplier is bound to the product or unbound. */
export const bindingGeneration = (links: readonly SupplierLink[]): string =>
  createHash('sha256')
    .update(JSON.stringify(links.map(({ id, item_code, item_name }) => [id, item_code, item_name])))
    .digest('hex')
    .slice(0, 16);

export function findSuppliers(
  db: Database,
  resource: Id,
  { query, withStopped, limit, offset }: { query: string; withStopped: boolean; limit: number; offset: number },
): { items: SupplierRecord[]; total: number } {
  // Shared by the page and the total, so both count the same suppliers. A part of the name is
  // enough, but a code has to be complete; an empty query finds all. With instr, % and _ are
  // ordinary characters.
  const found = `FROM suppliers WHERE (@withStopped OR NOT stopped) AND (instr(lower(name), lower(@query)) OR code = @query OR @query = '')`;
  // SQLite has no booleans and better-sqlite3 refuses to bind one, hence the number.
  const filter = { query, withStopped: Number(withStopped) };
  const rows = db.prepare<unknown[], SupplierRow>(`SELECT * ${found} ORDER BY code LIMIT @limit OFFSET @offset`);
  return {
    items: rows.all({ ...filter, limit, offset }).map((row) => supplierRecord(resource, row)),
    total: db.prepare<unknown[], number>(`SELECT count(*) ${found}`).pluck().get(filter) ?? 0,
  };
}

/**
 * Codes are compared as numbers: after 002 and 017 comes 018, after 999 comes 1000, and without
 * suppliers it starts at 001. A code that begins with no digit counts as 0.
 */
export function nextSupplierCode(db: Database): string {
  const largest = db.prepare<[], number>('SELECT coalesce(max(CAST(code AS INTEGER)), 0) FROM suppliers').pluck().get();
  return String((largest ?? 0) + 1).padStart(3, '0');
}

/** Every product of the store with what its suppliers call it. */
export function supplierRelations(db: Database): SupplierRelations['relations'] {
  return db
    .prepare<[], SupplierRelations['relations'][number]>(
      `SELECT p.barcode, su.name AS supplier_name, ps.item_code
       FROM product_suppliers ps JOIN products p ON p.gid = ps.gid JOIN suppliers su ON su.id = ps.supplier_id`,
    )
    .all();
}

/** Takes over what a save says of the product's suppliers; refused when a link isn't as the user saw it. */
export function saveSupplierLinks(db: Database, resource: Id, gid: number, fields: Fields): void {
  if (fields.has('supplier_selection')) {
    const selection = fields.record('supplier_selection');
    const link = readLink(db, resource, gid, selection);
    // Checked only when the save states an expected code; for a supplier not yet linked the
    // present code is the empty text.
    if (selection.has('item_code_expected') && selection.text('item_code_expected', { min: 0 }) !== link.itemCode)
      throw linkChanged();
    // Has to run before the new link is written: afterwards the product would have two suppliers,
    // and the former one would stay.
    if (!link.linked) removeOnlySupplier(db, gid);
    // A selection without a code keeps the present one, and the name is kept in any case.
    writeLink(db, gid, link.supplierId, selection.optionalText('item_code') ?? link.itemCode, link.itemName);
  }
  if (!fields.has('supplier_changes')) return;
  const changes = fields.record('supplier_changes');
  for (const change of changes.records('upsert', 100)) {
    const link = readLink(db, resource, gid, change);
    // Refuses both ways: a link that somebody has added meanwhile, and one that has gone.
    if (change.flag('linked_expected') !== link.linked) throw linkChanged();
    requireExpectedItem(change, link);
    writeLink(db, gid, link.supplierId, change.text('item_code', { min: 0 }), change.text('item_name', { min: 0 }));
  }
  // Runs after the upserts, so a supplier named in both lists has to be expected here with the
  // values just written.
  for (const change of changes.records('remove', 100)) {
    const link = readLink(db, resource, gid, change);
    if (!link.linked) throw linkChanged();
    requireExpectedItem(change, link);
    db.prepare('DELETE FROM product_suppliers WHERE gid = ? AND supplier_id = ?').run(gid, link.supplierId);
  }
}

/** Who chooses another supplier for a product that has one means to exchange it; among several nobody gives way. */
function removeOnlySupplier(db: Database, gid: number): void {
  // With one link the count is 1 and it goes; with two or more the condition fails for every row
  // and all stay.
  db.prepare(
    `DELETE FROM product_suppliers WHERE gid = @gid
     AND (SELECT count(*) FROM product_suppliers WHERE gid = @gid) = 1`,
  ).run({ gid });
}

/**
 * An absent link and one with empty texts look alike in itemCode and itemName; only linked tells
 * them apart.
 */
interface LinkState {
  supplierId: number;
  linked: boolean;
  itemCode: string;
  itemName: string;
}

/** The supplier that a save names, or a refusal. */
export function requireSupplier(db: Database, resource: Id, named: Fields): Pick<SupplierRow, 'id' | 'code' | 'name'> {
  // Id and code have to belong to the same supplier. Only three columns are read, and the narrower
  // return type keeps callers from using the others.
  const supplier = db
    .prepare<[number, string], SupplierRow>('SELECT id, code, name FROM suppliers WHERE id = ? AND code = ?')
    .get(named.whole('id'), named.text('code'));
  if (named.text('resource') !== resource || named.text('source') !== 'LUMATRA' || !supplier)
    throw invalidInput('所选供应商不存在，请重新选择供应商。', 'supplier_changes');
  return supplier;
}

function readLink(db: Database, resource: Id, gid: number, named: Fields): LinkState {
  const supplier = requireSupplier(db, resource, named);
  const link = db
    .prepare<[number, number], { item_code: string; item_name: string }>(
      'SELECT item_code, item_name FROM product_suppliers WHERE gid = ? AND supplier_id = ?',
    )
    .get(gid, supplier.id);
  return {
    supplierId: supplier.id,
    linked: link !== undefined,
    itemCode: link?.item_code ?? '',
    itemName: link?.item_name ?? '',
  };
}

/**
 * Both texts have to match exactly. For a supplier not yet linked that means two empty ones.
 */
function requireExpectedItem(change: Fields, { itemCode, itemName }: LinkState): void {
  const expected = (name: string): string => change.text(name, { min: 0 });
  if (expected('item_code_expected') !== itemCode || expected('item_name_expected') !== itemName) throw linkChanged();
}

/**
 * Serves new and existing links alike, which rests on a unique key over gid and supplier_id;
 * without one, each save would add a row.
 */
function writeLink(db: Database, gid: number, supplierId: number, itemCode: string, itemName: string): void {
  db.prepare(
    'INSERT OR REPLACE INTO product_suppliers (gid, supplier_id, item_code, item_name) VALUES (?, ?, ?, ?)',
  ).run(gid, supplierId, itemCode, itemName);
}

/**
 * Makes the error without throwing it, so each caller has to throw what it gets.
 */
const linkChanged = () => conflict('该商品的供应商资料已变化，请重新打开商品核对。');
