/*
 * Looks up single figures in a published series and turns them into the points that wages are
 * reckoned with. References are first checked for their shape, made unique and sorted; the
 * searches for the latest figure then walk that order from its end. A figure that is missing or
 * unusable comes back as null, which callers pass on instead of a number.
 */
import type { PublishedIndexPoint, SalaryIndexKey, SalaryIndexSource } from '../../../contract/payroll';
import type { Day, Month } from '../../../contract/values';
import type { SalaryIndexPoint, SalaryPoints } from '../salary-records';

/** Official figures as they were published. None is ever guessed or taken from a month beside it. */

type Source = SalaryIndexSource | undefined;

/**
 * Just the shape is checked: 2026-13 would pass, 2026-4 doesn't.
 */
const month = /^\d{4}-\d{2}$/;
const day = /^\d{4}-\d{2}-\d{2}$/;
export const isMonth = (text: string): boolean => month.test(text);
export const isUsableIndex = (index: number): boolean => Number.isFinite(index) && index > 0;

const published = (source: Source): readonly PublishedIndexPoint[] => source?.points ?? [];
/**
 * With years first and fixed widths, sorting as text is sorting by time.
 */
const inOrder = (texts: Iterable<string>): string[] => [...new Set(texts)].sort();

/** Every month that the series names, the earliest first. */
export function monthsOf(source: Source): Month[] {
  return inOrder(published(source).flatMap(({ period = '' }) => (isMonth(period) ? [period] : [])));
}

export function daysOf(source: Source): Day[] {
  return inOrder(published(source).flatMap(({ date = '' }) => (day.test(date) ? [date] : [])));
}

export function commonMonths(one: Source, other: Source): Month[] {
  const others = new Set(monthsOf(other));
  // The order of the first series is kept, so the result is still sorted.
  return monthsOf(one).filter((period) => others.has(period));
}

function firstUsable(source: Source, isWanted: (point: PublishedIndexPoint) => boolean): SalaryIndexPoint | null {
  // Should a reference occur twice, the first row with a finite index above zero counts.
  const point = published(source).find((candidate) => isWanted(candidate) && isUsableIndex(Number(candidate.index)));
  if (!source || !point) return null;
  return {
    period: point.period ?? null,
    date: point.date ?? null,
    index: Number(point.index),
    publicationDate: point.publication_date || source.publication_date || null,
    sourceUrl: source.source_url || '',
  };
}

export function salaryMonthlyPoint(source: Source, period: Month): SalaryIndexPoint | null {
  return isMonth(period) ? firstUsable(source, (point) => point.period === period) : null;
}

export function salaryIclPoint(source: Source, date: Day): SalaryIndexPoint | null {
  return day.test(date) ? firstUsable(source, (point) => point.date === date) : null;
}

/**
 * Walks from the end and keeps the first hit: if June holds 0 and May 104, the result is May's
 * point.
 */
const lastOf = <Found>(texts: string[], find: (text: string) => Found | null): Found | null =>
  texts.reduceRight<Found | null>((found, text) => found ?? find(text), null);

export function salaryLatestMonthlyPoint(source: Source): SalaryIndexPoint | null {
  return lastOf(monthsOf(source), (period) => salaryMonthlyPoint(source, period));
}

export function salaryLastIclPointForMonth(source: Source, wanted: Month): SalaryIndexPoint | null {
  const days = daysOf(source).filter((date) => date.startsWith(`${wanted}-`));
  return lastOf(days, (date) => salaryIclPoint(source, date));
}

/** Of the latest month that both have published. A figure of it that is no number isn't replaced by an older one. */
export function salaryLatestCommonPoints(
  ipcSource: Source,
  ripteSource: Source,
): { period: Month; ipc: SalaryIndexPoint; ripte: SalaryIndexPoint } | null {
  // Without a common month the empty text fails the month check, so both lookups give null.
  const period = commonMonths(ipcSource, ripteSource).at(-1) ?? '';
  const ipc = salaryMonthlyPoint(ipcSource, period);
  const ripte = salaryMonthlyPoint(ripteSource, period);
  return ipc && ripte && { period, ipc, ripte };
}

/** One point for each key, or null when one is missing. */
export function allPoints(
  keys: readonly SalaryIndexKey[],
  find: (key: SalaryIndexKey) => SalaryIndexPoint | null,
): SalaryPoints | null {
  const found: Partial<Record<SalaryIndexKey, SalaryIndexPoint>> = {};
  for (const key of keys) {
    const point = find(key);
    // One gap voids the whole set, since a scheme can't be reckoned from part of its series.
    if (!point) return null;
    found[key] = point;
  }
  return found;
}
