/*
 * Keeps a column's width between its own least width and 800, and adds up the widths of the
 * visible columns.
 */
import type { InquiryColumn, InquiryColumnKey } from './services';

/** How wide the columns of the desktop shell's table may be. */

const leastWidths: Partial<Record<InquiryColumnKey, number>> = { name: 120, specification: 60, unit: 48 };
const leastWidth = 80;
const greatestWidth = 800;

/**
 * A missing, zero or unreadable width counts as 80 before the bounds apply, so name without a
 * width gets 120.
 */
export function windowsColumnWidth({ key, width }: Pick<InquiryColumn, 'key' | 'width'>): number {
  const least = leastWidths[key] ?? leastWidth;
  return Math.min(greatestWidth, Math.max(least, Number(width) || leastWidth));
}

/**
 * The usual desktop columns come to 500 + 70 + 55 + 130 + 150 + 120 = 1025.
 */
export const visibleWidth = (columns: readonly InquiryColumn[]): number =>
  columns.reduce((sum, { visible, width }) => sum + (visible ? width : 0), 0);
