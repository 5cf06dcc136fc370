import type { Database } from 'better-sqlite3';
import { searchable, searchWords } from '../../store/search/words';
import type { SupplierRow } from '../../store/suppliers/links';

/** 021 and 21 are the same number on a delivery note, and so are a-7 and A-7. */
export const sameCode = (one: string, other: string): boolean => comparable(one) === comparable(other);

const comparable = (code: string): string => (/^\d+$/.test(code) ? code.replace(/^0+(?=\d)/, '') : searchable(code));

const byCode = new Intl.Collator('es', { numeric: true });

/** All that match, in the order of their codes; whose code it is exactly comes first. */
export function findSuppliers(db: Database, query: string, withStopped: boolean): SupplierRow[] {
  const isCode = ({ code }: SupplierRow): boolean => query !== '' && sameCode(code, query);
  return db
    .prepare<[number], SupplierRow>('SELECT * FROM suppliers WHERE NOT stopped OR ?')
    .all(Number(withStopped))
    .filter((supplier) => isCode(supplier) || matches(supplier, query))
    .sort(
      (one, other) =>
        Number(isCode(other)) - Number(isCode(one)) || byCode.compare(one.code, other.code) || one.id - other.id,
    );
}

function matches({ code, name, contact, phone, mobile }: SupplierRow, query: string): boolean {
  const texts = searchable([code, name, contact, phone, mobile].join('\n'));
  if (searchWords(query).every((word) => texts.includes(word))) return true;
  // Everybody sets the blanks and hyphens of a telephone number elsewhere.
  const digits = digitsOf(query);
  return /^[\d\s()+./-]+$/.test(query) && digits !== '' && [phone, mobile].some((at) => digitsOf(at).includes(digits));
}

const digitsOf = (text: string): string => text.replace(/\D/g, '');

const largestCode = 9_999_999;

/** The next after the largest; after the last possible one the first that is free. */
export function nextSupplierCode(db: Database): string {
  const codes = db.prepare<[], string>('SELECT code FROM suppliers').pluck().all();
  const used = new Set(codes.filter((code) => /^\d{1,7}$/.test(code)).map(Number));
  let next = Math.max(0, ...used) + 1;
  if (next > largestCode) for (next = 1; used.has(next); ) next += 1;
  return String(next).padStart(3, '0');
}
