import { connectionErrorText } from '../../core/connection-errors';
import { isRecord } from '../../core/json-record';
import { errorStatus } from '../../core/requests/error';
import { isBarcode } from '../../core/values/barcode';
import type { SoldRow } from '../services';

/** What was sold of each product of a list, read in batches. */

const batchSize = 100;

interface FigureReads {
  /** Null when the inquiry ended before the request was sent. */
  read(codes: string[]): Promise<unknown>;
  /** The inquiry on screen is still this one. */
  isCurrent(): boolean;
  isStopped(): boolean;
  onBatch(completed: number, offset: number): void;
  onFigures(completed: number): void;
}

export interface FigureTotals {
  completed: number;
  failed: number;
  /** Why the reading ended early; empty when it didn't. */
  error: string;
}

const codeOf = (row: SoldRow): string => String(row.barcode ?? '').trim();

function figuresOf(reply: unknown): Record<string, unknown> {
  const items = isRecord(reply) ? reply.items : null;
  if (!isRecord(items) || Array.isArray(items)) throw new Error('销量数据不完整');
  return items;
}

/** Answers how many products have no figure. */
function applyFigures(rows: readonly SoldRow[], figures: Record<string, unknown>): number {
  let failed = 0;
  for (const row of rows) {
    const code = codeOf(row);
    const entry = Object.hasOwn(figures, code) ? figures[code] : null;
    const sold = isRecord(entry) ? entry.sales_30_days : null;
    if (typeof sold === 'number' && Number.isFinite(sold)) {
      Object.assign(row, { sales_30_days: sold, sales_30_days_state: 'complete' });
    } else {
      row.sales_30_days_state = 'failed';
      failed += 1;
    }
  }
  return failed;
}

function failureText(error: unknown): string {
  const status = errorStatus(error);
  if (status === 404 || status === 405) return '数据库主机需更新后才能批量查询';
  return connectionErrorText(error) || '连接中断';
}

/** Stops at the first batch that fails: those after it would fail the same way. */
export async function readFigures(rows: readonly SoldRow[], reads: FigureReads): Promise<FigureTotals> {
  const totals: FigureTotals = { completed: 0, failed: 0, error: '' };
  const goesOn = (): boolean => reads.isCurrent() && !reads.isStopped();
  for (let offset = 0; offset < rows.length && goesOn(); offset += batchSize) {
    const batch = rows.slice(offset, offset + batchSize);
    const codes = [...new Set(batch.map(codeOf).filter(isBarcode))];
    reads.onBatch(totals.completed, offset);
    try {
      const reply = codes.length > 0 ? await reads.read(codes) : { items: {} };
      if (!goesOn()) break;
      totals.failed += applyFigures(batch, figuresOf(reply));
      totals.completed += batch.length;
      reads.onFigures(totals.completed);
    } catch (error) {
      if (!goesOn()) break;
      for (const row of batch) row.sales_30_days_state = 'failed';
      totals.failed += batch.length;
      totals.completed += batch.length;
      totals.error = failureText(error);
      break;
    }
  }
  return totals;
}
