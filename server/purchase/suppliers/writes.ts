/*
 * Creates, changes and deletes suppliers in a store's database from the fields of a form. Each
 * request must first name the list it was read from, and for an existing supplier the revision it
 * was read at, so a form that is outdated ends in a conflict before anything is written. A
 * deletion takes two steps: the preview gives a hash of what is there, and the deletion goes ahead
 * only if the same hash comes out again.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { SupplierDeletePreview, SupplierRecord } from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';
import { conflict, invalidInput, notFound } from '../../requests/errors';
import type { Fields } from '../../requests/input';
import { type SupplierRow, supplierRecord } from '../../store/suppliers/links';
import { supplierSource } from '../../store/suppliers/source';
import { sameCode } from './search';

/** How long each text may be. */
const texts = {
  code: 32,
  name: 200,
  address: 300,
  contact: 200,
  phone: 100,
  mobile: 100,
  email: 200,
  website: 300,
  note: 1000,
} as const;

/**
 * These names are form fields and columns of the table at once, so a new entry in texts needs a
 * column of that name.
 */
type SupplierText = keyof typeof texts;

const required: Partial<Record<SupplierText, string>> = { code: '请填写供应商编号。', name: '请填写供应商名称。' };

/** Writes what a form says of a supplier; one without an id is new. Callers hold the transaction. */
export function saveSupplier(db: Database, resource: Id, fields: Fields): SupplierRecord {
  requireSameList(resource, fields);
  const present = fields.optionalText('id') ? seenSupplier(db, fields) : undefined;
  const names = Object.keys(texts) as SupplierText[];
  const values = Object.fromEntries(names.map((name) => [name, textOf(fields, name, present)]));
  // A code that stays is not checked, so one that breaks today's rules doesn't block other
  // changes. For a new supplier present is undefined, and the check always runs.
  if (values.code !== present?.code) requireFreeCode(db, resource, String(values.code), present);
  // SQLite has no booleans, so the flag is stored as 0 or 1. A form without it keeps the saved
  // value.
  const stopped = fields.has('stopped') ? Number(fields.flag('stopped')) : (present?.stopped ?? 0);
  const written = { ...values, stopped };
  const id = present ? updateSupplier(db, present.id, written) : insertSupplier(db, written);
  return supplierRecord(resource, requireSupplierRow(db, id));
}

/** A text of another program may stay as long as it is. */
function textOf(fields: Fields, name: SupplierText, present: SupplierRow | undefined): string {
  const message = required[name];
  // A missing optional text keeps what is saved; one sent empty clears it.
  if (!message && !fields.has(name)) return present?.[name] ?? '';
  const text = fields.text(name, { min: 0, max: Number.POSITIVE_INFINITY });
  if (message && text === '') throw invalidInput(message, name);
  // With a saved name of 250 characters the limit is 250 instead of 200: it may stay or shrink,
  // but not grow.
  if (text.length > Math.max(texts[name], present?.[name].length ?? 0))
    throw invalidInput(`这里最多填写 ${texts[name]} 个字。`, name);
  return text;
}

function requireFreeCode(db: Database, resource: Id, code: string, present: SupplierRow | undefined): void {
  if (supplierSource(resource) === 'LUMATRA') {
    if (!/^\d{1,7}$/.test(code)) throw invalidInput('供应商编号请填写1～7位数字', 'code');
  } else if (present) throw invalidInput('这个数据库的供应商编号不能修改。', 'code');
  // For a new supplier -1 excludes nobody. The codes are compared here and not in SQL, where 1 and
  // 001 would be different texts.
  const others = db.prepare<[number], SupplierRow>('SELECT * FROM suppliers WHERE id <> ?').all(present?.id ?? -1);
  const owner = others.find((other) => sameCode(other.code, code));
  if (owner) throw invalidInput(`编号 ${code} 已经是“${owner.name}”的，请换一个编号。`, 'code');
}

/**
 * Column names and their values. The names go into the SQL as they are, so they must come from the
 * code, never from a form; the values are bound.
 */
type Written = Record<string, string | number>;

const insertSupplier = (db: Database, values: Written): number => {
  const names = Object.keys(values);
  const places = names.map((name) => `@${name}`);
  const insert = db.prepare(`INSERT INTO suppliers (${names.join(', ')}) VALUES (${places.join(', ')})`);
  return Number(insert.run(values).lastInsertRowid);
};

function updateSupplier(db: Database, id: number, values: Written): number {
  const changes = Object.keys(values).map((name) => `${name} = @${name}`);
  // The revision rises with every save, even one that changes nothing, and so outdates all forms
  // read before.
  db.prepare(`UPDATE suppliers SET ${changes.join(', ')}, revision = revision + 1 WHERE id = @id`).run({
    ...values,
    id,
  });
  return id;
}

function requireSupplierRow(db: Database, id: number): SupplierRow {
  const supplier = db.prepare<[number], SupplierRow>('SELECT * FROM suppliers WHERE id = ?').get(id);
  if (!supplier) throw notFound('这家供应商已经删除了，请重新读取供应商列表。');
  return supplier;
}

/**
 * Ids are counted separately in each database. Without this check, a form from before a switch
 * could hit another supplier with the same id.
 */
function requireSameList(resource: Id, fields: Fields): void {
  if (fields.text('resource') !== resource || fields.text('source') !== supplierSource(resource))
    throw conflict('商品数据库已切换，请重新打开供应商列表。');
}

function seenSupplier(db: Database, fields: Fields): SupplierRow {
  const supplier = requireSupplierRow(db, fields.whole('id'));
  if (fields.text('revision', { min: 0 }) !== String(supplier.revision))
    throw conflict(`“${supplier.name}”刚刚在其他设备改过，请重新读取后再改。`);
  return supplier;
}

/** What a deletion would take away, as it is now. */
export function previewDeletion(db: Database, resource: Id, fields: Fields): SupplierDeletePreview {
  requireSameList(resource, fields);
  const supplier = seenSupplier(db, fields);
  if (fields.text('code') !== supplier.code) throw conflict('供应商编号不一致，请重新读取后再删除。');
  // The fixed order matters: the same links in another order would give another hash.
  const links = db
    .prepare<[number], unknown[]>(
      'SELECT gid, item_code, item_name FROM product_suppliers WHERE supplier_id = ? ORDER BY gid',
    )
    .raw()
    .all(supplier.id);
  const delete_version = createHash('sha256')
    .update(JSON.stringify([resource, supplier, links]))
    .digest('hex');
  return { delete_version, affected_products: links.length };
}

/** The products lose the supplier and his codes, and stay as they were saved. Callers hold the transaction. */
export function deleteSupplier(db: Database, resource: Id, fields: Fields): void {
  if (!fields.flag('confirmed_first') || !fields.flag('confirmed_final'))
    throw invalidInput('删除供应商前，请确认两次。', 'confirmed_final');
  // Computed anew inside the caller's transaction, so no link can change between this comparison
  // and the deletion.
  const { delete_version } = previewDeletion(db, resource, fields);
  if (fields.text('delete_version') !== delete_version)
    throw conflict('这家供应商的商品刚刚有变化，没有删除。请重新核对后再删除。');
  db.prepare('DELETE FROM suppliers WHERE id = ?').run(fields.whole('id'));
}
