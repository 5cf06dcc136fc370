/*
 * Turns the entered fields of one month into whole cents, keeps them as a row of tax_inputs and
 * reads that row back as pesos. A save ends with the same read that serves later requests, so its
 * answer shows what the table holds. A month without a row gives null, which is different from a
 * month entered with zeros.
 */
import type { Database } from 'better-sqlite3';
import type { TaxInbound } from '../../../contract/sales';
import type { Cents, Instant, Month } from '../../../contract/values';
import { invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';

/** What somebody has entered of a month: the invoices of its suppliers, and what reached the bank. */

interface TaxInputRow {
  inbound_total_cents: Cents;
  inbound_tax_cents: Cents;
  bank_deposit_cents: Cents;
  mercado_pago_cents: Cents | null;
  cuenta_dni_cents: Cents | null;
  other_platform_cents: Cents | null;
  updated_at: Instant;
}

const platforms = ['mercado_pago', 'cuenta_dni', 'other_platform'] as const;
const mostPesos = 999_999_999_999.99;

export function readMonth(fields: Fields): Month {
  const month = fields.text('month', { pattern: /^2\d{3}-(0[1-9]|1[0-2])$/, message: '请选择正确的月份。' });
  // Both sides have the form YYYY-MM, so comparing them as text orders them by time. 2100-12
  // itself still passes.
  if (month > '2100-12') throw invalidInput('请选择2100年以前的月份。', 'month');
  return month;
}

export function taxInputOf(db: Database, month: Month): TaxInbound | null {
  const row = db.prepare<[Month], TaxInputRow>('SELECT * FROM tax_inputs WHERE month = ?').get(month);
  if (!row) return null;
  // A platform nobody filled in stays null; turned into 0, it would read as a platform that
  // brought in nothing.
  const pesos = (cents: Cents | null): number | null => (cents === null ? null : cents / 100);
  return {
    inbound_total: row.inbound_total_cents / 100,
    inbound_tax: row.inbound_tax_cents / 100,
    bank_deposit_total: row.bank_deposit_cents / 100,
    mercado_pago: pesos(row.mercado_pago_cents),
    cuenta_dni: pesos(row.cuenta_dni_cents),
    other_platform: pesos(row.other_platform_cents),
    updated_at: row.updated_at,
  };
}

/** Takes the place of what was entered before. Without platforms the deposits are known as one total only. */
export function saveTaxInput(db: Database, fields: Fields, now: number): TaxInbound | null {
  // Pesos times 100 can miss the whole cent by a binary fraction (1.1 * 100 gives
  // 110.00000000000001), hence the rounding.
  const cents = (name: string): Cents =>
    Math.round(fields.number(name, { min: 0, max: mostPesos, message: '请填写正确的金额。' }) * 100);
  const month = readMonth(fields);
  const [total, tax, deposits] = [cents('inbound_total'), cents('inbound_tax'), cents('bank_deposit_total')];
  if (tax > total) throw invalidInput('缴税金额不能大于合计金额。', 'inbound_tax');
  // The order of the platforms must be that of their columns in the INSERT, because the values are
  // bound by position.
  const parts = platforms.map((name) => (fields.has(name) ? cents(name) : null));
  db.prepare(
    `INSERT OR REPLACE INTO tax_inputs (month, inbound_total_cents, inbound_tax_cents, bank_deposit_cents,
       mercado_pago_cents, cuenta_dni_cents, other_platform_cents, updated_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(month, total, tax, deposits, ...parts, new Date(now).toISOString());
  return taxInputOf(db, month);
}
