import type { InquiryColumn, InquiryColumnKey } from '../services';
import { inquiryTableColumnDefaults } from './columns';

/** How wide the columns of the desktop shell's table may be. */

const leastWidths: Partial<Record<InquiryColumnKey, number>> = { name: 120, specification: 60, unit: 48 };
const leastWidth = 80;
const greatestWidth = 800;
/** Enough to tell products apart, while the prices beside them stay in view. */
export const shortenedNames = 400;

export function windowsColumnWidth({ key, width }: Pick<InquiryColumn, 'key' | 'width'>): number {
  const least = leastWidths[key] ?? leastWidth;
  return Math.min(greatestWidth, Math.max(least, Number(width) || leastWidth));
}

type ColumnWidths = ReadonlyMap<InquiryColumnKey, number>;

const usualWidth = (key: InquiryColumnKey): number => inquiryTableColumnDefaults[key].width;

/**
 * Until the user arranges them, the columns fill the window: the names first, then all others alike. In a small window
 * the names give way.
 */
export function shownColumnWidths(columns: readonly InquiryColumn[], available: number): ColumnWidths {
  const widths = new Map(columns.map(({ key, width }) => [key, width]));
  if (columns.some(({ key, width }) => width !== usualWidth(key))) return widths;
  const shown = columns.filter(({ visible }) => visible).map(({ key }) => key);
  const missing = Math.max(0, visibleWidth(columns, widths) - available);
  widths.set('name', Math.max(shortenedNames, usualWidth('name') - missing));
  const widen = (keys: readonly InquiryColumnKey[]): void => {
    const spare = Math.max(0, available - visibleWidth(columns, widths));
    for (const [index, key] of keys.entries()) {
      const share = Math.floor((spare * (index + 1)) / keys.length) - Math.floor((spare * index) / keys.length);
      widths.set(key, Math.min(greatestWidth, (widths.get(key) ?? 0) + share));
    }
  };
  widen(shown.filter((key) => key === 'name'));
  widen(shown.filter((key) => key !== 'name'));
  return widths;
}

export const visibleWidth = (columns: readonly InquiryColumn[], widths: ColumnWidths): number =>
  columns.reduce((sum, { key, visible }) => sum + (visible ? (widths.get(key) ?? 0) : 0), 0);
