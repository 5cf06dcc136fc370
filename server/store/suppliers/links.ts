/*
 * Keeps the links between products and suppliers: reads them for display and takes over what a
 * save says of them. `saveSupplierLinks` hands a save to `selectSupplier`, `changeSuppliers` or
 * both. Each looks up the stored link with `findLink`, compares it with what the user saw, and
 * stores the result through `writeLink`. Nothing here opens a transaction, so a caller that wants
 * a refusal to undo the steps before it must wrap the save in one.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { SupplierRelations } from '../../../contract/inquiry';
import type { SupplierLink, SupplierRecord } from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';
import { conflict, invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';
import { requireChosenPackage } from './item-codes';
import { supplierSource } from './source';

/** Of one product. */
const mostLinks = 100;

/**
 * One row of `suppliers` as SQLite gives it; `supplierRecord` makes text of the two numbers and a
 * boolean of `stopped`.
 */
export interface SupplierRow {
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
 * Columns are taken by name, so the `item_code` and `item_name` that `suppliersOf` reads along
 * with a row don't slip in. An id 7 goes out as "7"; `resource` and `source` are the pair that
 * `isOfStore` compares when a save names the supplier again.
 */
export function supplierRecord(resource: Id, row: SupplierRow): SupplierRecord {
  const { id, revision, stopped, code, name, address, contact, phone, mobile, email, website, note } = row;
  return {
    resource,
    source: supplierSource(resource),
    id: String(id),
    revision: String(revision),
    ...{ code, name, address, contact, phone, mobile, email, website, note },
    stopped: stopped === 1,
  };
}

/**
 * An unknown barcode and a product without suppliers both give an empty list. The order by
 * supplier id matters to `bindingGeneration`, whose hash would differ for the same links in
 * another order.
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

/** Every product of the store with what its suppliers call it. */
export function supplierRelations(db: Database): SupplierRelations['relations'] {
  // The joins are inner ones: a product with two suppliers gives two rows, and one without any
  // gives none. The order of the rows isn't fixed.
  return db
    .prepare<[], SupplierRelations['relations'][number]>(
      `SELECT p.barcode, su.name AS supplier_name, ps.item_code
       FROM product_suppliers ps JOIN products p ON p.gid = ps.gid JOIN suppliers su ON su.id = ps.supplier_id`,
    )
    .all();
}

/** Takes over what a save says of the product's suppliers; refused when a link isn't as the user saw it. */
export function saveSupplierLinks(db: Database, resource: Id, gid: number, fields: Fields): void {
  // A save that mentions neither leaves the links and `custom_supplier` as they are.
  if (!fields.has('supplier_selection') && !fields.has('supplier_changes')) return;
  // The selection goes first, so in a save that has both, the changes are compared with the links
  // as the selection left them.
  if (fields.has('supplier_selection')) selectSupplier(db, resource, gid, fields.record('supplier_selection'));
  if (fields.has('supplier_changes')) changeSuppliers(db, resource, gid, fields.record('supplier_changes'));
  // Else a name typed long ago would come back with the last of them gone.
  db.prepare('UPDATE products SET custom_supplier = NULL WHERE gid = ? AND custom_supplier IS NOT NULL').run(gid);
}

/**
 * A supplier that is already linked keeps his link, with a new code if one is given. Any other is
 * added, and takes the place of a sole predecessor: with only supplier 3 linked, choosing 5 leaves
 * 5; with 3 and 4 linked, it leaves 3, 4 and 5.
 */
function selectSupplier(db: Database, resource: Id, gid: number, selection: Fields): void {
  const link = findLink(db, resource, gid, selection);
  // Without a link the present code counts as empty, so the expected one must be empty too.
  if (selection.has('item_code_expected')) requireExpected(selection, 'item_code_expected', link?.item_code);
  // Asked only where no link exists, so a stopped supplier can still be chosen for a product he
  // already has. It comes before the removal, so that a refusal here has deleted nothing.
  const supplierId = link?.supplier_id ?? requireSupplier(db, resource, selection).id;
  if (!link) removeOnlySupplier(db, gid);
  const { item_code = '', item_name = '' } = link ?? {};
  // A selection that doesn't mention the code keeps the stored one, and a new link starts with an
  // empty one. The name is never changed on this path.
  const itemCode = selection.has('item_code') ? itemText(selection, 'item_code', link) : item_code;
  writeLink(db, { gid, supplier_id: supplierId, item_code: itemCode, item_name });
}

/**
 * Removals come before the upserts, so a supplier who is in both lists counts as not linked by the
 * time his upsert is compared.
 */
function changeSuppliers(db: Database, resource: Id, gid: number, changes: Fields): void {
  for (const change of changes.records('remove', mostLinks)) {
    const link = findLink(db, resource, gid, change);
    // Throws when there is no link, so the deletion below always has a supplier id.
    requireSeenLink(change, link, true);
    db.prepare('DELETE FROM product_suppliers WHERE gid = ? AND supplier_id = ?').run(gid, link?.supplier_id);
  }
  for (const change of changes.records('upsert', mostLinks)) {
    // Looked up afresh for each change: a second entry for the same supplier meets what the first
    // one wrote, and is refused unless it expects just that.
    const link = findLink(db, resource, gid, change);
    requireSeenLink(change, link, change.flag('linked_expected'));
    // Only a new link goes through `requireSupplier`; the texts of a stopped supplier's existing
    // link can still be changed.
    const changed = {
      gid,
      supplier_id: link?.supplier_id ?? requireSupplier(db, resource, change).id,
      item_code: itemText(change, 'item_code', link),
      item_name: itemText(change, 'item_name', link),
    };
    // Compared with the code and name about to be written, not with the stored ones, and before
    // the writing: they must be exactly those of the chosen row in the code table.
    if (change.has('catalog_choice_expected'))
      requireChosenPackage(db, changed, change.record('catalog_choice_expected'));
    writeLink(db, changed);
  }
}

/** Who chooses another supplier for a product that has one means to exchange it; among several nobody gives way. */
function removeOnlySupplier(db: Database, gid: number): void {
  // The count decides: with one link that one goes, with none or with several nothing is deleted.
  db.prepare(
    `DELETE FROM product_suppliers WHERE gid = @gid
     AND (SELECT count(*) FROM product_suppliers WHERE gid = @gid) = 1`,
  ).run({ gid });
}

/** The supplier that a save chooses, or a refusal. Who was stopped keeps his products and gets no others. */
export function requireSupplier(db: Database, resource: Id, named: Fields): Pick<SupplierRow, 'id' | 'code' | 'name'> {
  // Id and code must both fit, so a supplier whose code has changed since is not found. Only four
  // columns are read, which is why the return type is narrower than the row.
  const supplier = db
    .prepare<[number, string], SupplierRow>('SELECT id, code, name, stopped FROM suppliers WHERE id = ? AND code = ?')
    .get(named.whole('id'), named.text('code'));
  if (!isOfStore(resource, named) || !supplier)
    throw invalidInput('所选供应商不存在，请重新选择供应商。', 'supplier_changes');
  if (supplier.stopped) throw invalidInput(`供应商“${supplier.name}”已停用，请选择其他供应商。`, 'supplier_changes');
  return supplier;
}

/**
 * Ids are counted in each database for itself; without this, supplier 5 of another store would
 * pass for supplier 5 of this one.
 */
const isOfStore = (resource: Id, named: Fields): boolean =>
  named.text('resource') === resource && named.text('source') === supplierSource(resource);

/**
 * The four columns of `product_suppliers`. The names also serve as the parameters of the statement
 * in `writeLink`.
 */
export interface LinkRow {
  gid: number;
  supplier_id: number;
  item_code: string;
  item_name: string;
}

/**
 * Gives undefined for a missing link as well as for a supplier named from another store; the
 * callers then refuse it or go on to `requireSupplier`. Stopped suppliers are found like the
 * others.
 */
function findLink(db: Database, resource: Id, gid: number, named: Fields): LinkRow | undefined {
  const link = db
    .prepare<[number, number, string], LinkRow>(
      `SELECT ps.* FROM product_suppliers ps JOIN suppliers su ON su.id = ps.supplier_id
       WHERE ps.gid = ? AND su.id = ? AND su.code = ?`,
    )
    .get(gid, named.whole('id'), named.text('code'));
  return isOfStore(resource, named) ? link : undefined;
}

/**
 * Refuses in both directions: a link that the user saw and that is gone, and one that has appeared
 * since. For a supplier who wasn't linked, both expected texts must be empty.
 */
function requireSeenLink(change: Fields, link: LinkRow | undefined, wasLinked: boolean): void {
  if (wasLinked !== (link !== undefined)) throw linkChanged();
  requireExpected(change, 'item_code_expected', link?.item_code);
  requireExpected(change, 'item_name_expected', link?.item_name);
}

/** As it stands: another program may have stored blanks around it. */
function requireExpected(change: Fields, name: string, present = ''): void {
  // The raw value is compared, so "A1" doesn't match a stored "A1 ", and a field that is absent
  // matches nothing, not even an empty text.
  if (change.values[name] !== present) throw linkChanged();
}

const texts = { item_code: { label: '货号', longest: 128 }, item_name: { label: '品名', longest: 256 } };

/** A text of another program may stay as long as it is. */
function itemText(change: Fields, name: keyof typeof texts, link: LinkRow | undefined): string {
  const { label, longest } = texts[name];
  // With a stored code of 150 characters the limit is 150, though the message still says 128;
  // without a link it is 128.
  const max = Math.max(longest, link?.[name].length ?? 0);
  return change.text(name, { min: 0, max, message: `供应商的${label}太长，最多 ${longest} 个字。` });
}

/**
 * Replaces the whole row of this product and supplier, so a caller must also pass the text it
 * doesn't change. With foreign keys on, the replaced row counts as deleted and takes its entry in
 * `filled_codes` along.
 */
export function writeLink(db: Database, link: LinkRow): void {
  db.prepare(
    `INSERT OR REPLACE INTO product_suppliers (gid, supplier_id, item_code, item_name)
     VALUES (@gid, @supplier_id, @item_code, @item_name)`,
  ).run(link);
}

const linkChanged = () => conflict('该商品的供应商资料已变化，请重新打开商品核对。');
