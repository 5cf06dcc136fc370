import type { Database } from 'better-sqlite3';
import type { PurchaseColumnKey, PurchaseResultRow, PurchaseResultStatus } from '../../../contract/purchase';
import type { Day, Id } from '../../../contract/values';
import { notFound } from '../../requests/errors';
import { jsonBytes } from '../../requests/json-reply';
import { searchable, searchWords } from '../../store/search/words';
import { matchedOffers, matchedOffersAt } from './matched-offers';
import { isWithin } from './result-row';
import { rowsWithMetrics, type StoreMetric, storeMetrics } from './store-metrics';

interface Page {
  runId: Id;
  positions: readonly number[];
  metrics: readonly StoreMetric[];
  today: Day;
}

export interface ResultsSearch {
  runId: Id;
  today: Day;
  text?: string;
  status?: string;
  /** Percent above the reference cost. */
  limit?: number;
  /** Else the best bargain comes first. */
  sort?: PurchaseColumnKey;
  direction?: 'asc' | 'desc';
}

/** The positions of all offers that are to be shown, in their order. */
export function resultsFound(db: Database, search: ResultsSearch): number[] {
  const { limit, status, sort, direction } = search;
  const words = searchWords(search.text ?? '');
  const offers = matchedOffers(db, search.runId).filter((offer) => limit === undefined || isWithin(limit, offer));
  const metrics = storeMetrics.filter((metric) => metric === sort);
  const rows = rowsWithMetrics(db, offers, metrics, search.today)
    .filter((row) => status === undefined || row.result_status === status)
    .filter((row) => words.length === 0 || names(row, words));
  return inOrder(rows, sort, direction === 'desc' ? -1 : 1).map(({ id }) => id);
}

/** The JSON of these rows: all of them, else the page would take what it gets for the whole list. */
export function resultRows(db: Database, { runId, positions, metrics, today }: Page): Uint8Array {
  const offers = matchedOffersAt(db, runId, positions);
  if (offers.length < positions.length) throw notFound('这份结果已过期，或已被新结果覆盖，请重新选择。');
  return jsonBytes(rowsWithMetrics(db, offers, metrics, today));
}

/** All words, wherever they stand. */
function names(row: PurchaseResultRow, words: readonly string[]): boolean {
  const text = searchable([row.database_name, row.supplier_name, row.specification, ...row.identifiers].join(' '));
  return words.every((word) => text.includes(word));
}

/** Nobody can buy these, or should before he has looked at them. */
const noBargains: readonly PurchaseResultStatus[] = ['缺货', '待复核', '价格异常'];

function weight(row: PurchaseResultRow, column: PurchaseColumnKey | undefined): string | number | null | undefined {
  if (column === undefined) return noBargains.includes(row.result_status) ? null : row.cost_change_percent;
  if (column === 'ean') return row.display_code;
  if (column === 'source') return row.product_url;
  if (column === 'stock') return row.stock_unknown ? null : Number(row.in_stock);
  return row[column];
}

/** Empty cells last in both directions, equal ones as the wholesaler lists them. */
function inOrder(
  rows: readonly PurchaseResultRow[],
  sort: PurchaseColumnKey | undefined,
  sign: 1 | -1,
): PurchaseResultRow[] {
  const texts = new Intl.Collator('es', { numeric: true, sensitivity: 'base' });
  const isEmpty = (value: unknown): boolean => value === null || value === undefined || value === '';
  const compare = (one: unknown, other: unknown): number => {
    if (isEmpty(one) || isEmpty(other)) return Number(isEmpty(one)) - Number(isEmpty(other));
    if (typeof one === 'number' && typeof other === 'number') return sign * (one - other);
    return sign * texts.compare(String(one), String(other));
  };
  return rows
    .map((row) => ({ row, value: weight(row, sort) }))
    .sort((one, other) => compare(one.value, other.value) || one.row.id - other.row.id)
    .map(({ row }) => row);
}
