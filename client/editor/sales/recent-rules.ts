import type { RecentSale, RecentSales } from '../../../contract/editor';
import { addDays } from '../../ui/dates/values';

const isDay = (text: unknown): text is string => typeof text === 'string' && /^\d{4}-\d\d-\d\d$/.test(text);

/** "2024-03-05T10:11:12" as 03/05 and 10:11:12. */
export function posRecentSaleParts(soldAt: unknown): { date: string; time: string } {
  const [day = '', time = ''] = String(soldAt ?? '')
    .trim()
    .replace(' ', 'T')
    .split('T');
  const [, month, date, ...more] = day.split('-');
  const isWhole = month !== undefined && date !== undefined && more.length === 0;
  return { date: isWhole ? `${month}/${date}` : day || '—', time: time.slice(0, 8) || '—' };
}

/** A document is found by its number and its day. */
export function namesDocument(receiptNo: unknown, soldAt: unknown): boolean {
  return Boolean(receiptNo) && /^\d{4}-\d\d-\d\dT/.test(String(soldAt ?? ''));
}

/** What was sold today and in thirty days; null when the list may lack a sale or can't be counted. */
export function quantitiesOfCompleteList(reply: RecentSales): { today: number; last30Days: number } | null {
  const { items, limit, end_date: end } = reply;
  if (!Number.isInteger(limit) || limit < 1 || items.length >= limit || !isDay(end)) return null;
  const start = addDays(end, -29);
  const sales = items.map((sale: RecentSale) => ({ day: String(sale.sold_at ?? '').slice(0, 10), ...sale }));
  if (!sales.every(({ day, quantity }) => isDay(day) && Number.isFinite(quantity))) return null;
  const sum = (isCounted: (day: string) => boolean): number =>
    sales.reduce((total, { day, quantity }) => total + (isCounted(day) ? quantity : 0), 0);
  return { today: sum((day) => day === end), last30Days: sum((day) => start <= day && day <= end) };
}
