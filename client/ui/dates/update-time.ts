/*
 * Rewrites release dates into a form that `displayInquiryUpdateDate` can read, and puts both
 * formatters on `window`.
 */
import type { UpdateTime } from '../../core/services';
import { displayInquiryUpdateDate } from './shown-date';

/** Release dates may be written with slashes, and then the month stands first. */
export function formatReleaseTime(value: unknown): string {
  // "5/7/2024 10:15 -03:00" becomes "2024-05-07 10:15-03:00". A falsy value such as 0 becomes
  // empty text and so reads as unknown.
  const text = String(value || '')
    .trim()
    .replace(/\s+([+-]\d{2}:?\d{2})$/, '$1')
    .replace(
      /^(\d{1,2})\/(\d{1,2})\/(\d{4})/,
      (_, month: string, day: string, year: string) => `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`,
    );
  return displayInquiryUpdateDate(text);
}

export function startUpdateTime(): void {
  const updateTime: UpdateTime = { format: displayInquiryUpdateDate, release: formatReleaseTime };
  // Formatters that are already there are kept.
  window.VarnoUpdateTime ??= Object.freeze(updateTime);
}
