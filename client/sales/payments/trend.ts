import type { SalesPoint, SalesTrend } from '../../../contract/sales';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';

interface Place {
  x: number;
  y: number;
}

const isKnown = (value: unknown): boolean => typeof value === 'number' && Number.isFinite(value);

function breaksCurve(point: SalesPoint): boolean {
  const { is_future, is_boundary, is_loaded, sale_amount, receipt_count } = point;
  return is_future || is_boundary || is_loaded === false || !isKnown(sale_amount) || !isKnown(receipt_count);
}

/** A path for each run of points that are known, so that nothing is drawn over a gap. */
export function trendCurve(
  points: readonly SalesPoint[],
  x: (point: SalesPoint, index: number) => number,
  y: (point: SalesPoint) => number,
  path: (run: Place[]) => string,
): string {
  const runs: Place[][] = [[]];
  for (const [index, point] of points.entries()) {
    if (breaksCurve(point)) runs.push([]);
    else runs.at(-1)?.push({ x: x(point, index), y: y(point) });
  }
  return runs
    .filter((run) => run.length > 0)
    .map(path)
    .join(' ');
}

const summaries = { hour: '按小时汇总', day: '按天汇总', month: '按月汇总' } as const;

/** "2026-03-09T12:30" on the shop's clock; a time without a zone is the shop's already. */
function shopMinute(time: string): string {
  if (!/(Z|[+-]\d\d:?\d\d)$/.test(time)) return time.replace(' ', 'T').slice(0, 16);
  const instant = new Date(time);
  return Number.isNaN(instant.getTime()) ? '' : buenosAiresTime(instant).slice(0, 16);
}

/** Which days the curves are about, and up to when they are complete. */
export function trendRange({ start_date: start = '', end_date: end = '', granularity, as_of }: SalesTrend): string {
  const parts: string[] = [start === end ? start : `${start} 至 ${end}`, summaries[granularity] ?? summaries.day];
  const [day, minute] = shopMinute(as_of ?? '').split('T');
  if (minute) parts.push(`${day === end ? '截至' : '数据读取于'} ${minute}`);
  return parts.join(' · ');
}
