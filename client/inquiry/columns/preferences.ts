/*
 * Turns whatever was stored for an account into complete table preferences. `tablePreferencesFrom`
 * starts from the platform's defaults, settles the order of the columns, then lays the stored
 * values of each column over its default. The small checks return either a usable value or null,
 * or take a fallback, so a bad value costs only itself and not the whole record. Stored columns
 * that the defaults don't know are dropped, and those missing from the store are added.
 */
import { isRecord } from '../../core/json-record';
import type { InquiryColumn, InquiryColumnKey, InquiryTablePreferences } from '../services';
import {
  androidInquiryPrimaryColumnOrder,
  commonBodyFontSize,
  defaultTablePreferences,
  inquiryTableLegacyDefaultLabels,
  orderVersions,
} from './columns';

/** Reads what an account has stored of its product table, also as earlier versions wrote it. */

const longestLabel = 20;
const widthRange = [45, 800] as const;
const headerSizeRange = [9, 24] as const;
const cellSizeRange = [9, 28] as const;

/**
 * Rounds before it limits, so 8.6 counts as 9. NaN would pass through both limits, so callers must
 * rule it out first.
 */
function within([least, most]: readonly [number, number], value: number): number {
  return Math.min(most, Math.max(least, Math.round(value)));
}

/** A number to keep within the range; without a usable one the fallback. */
function sizeOr(fallback: number, value: unknown, range: readonly [number, number]): number {
  // Zero, NaN and empty text take the fallback, while a negative width such as -5 is usable and
  // becomes 45. The fallback is limited too.
  return within(range, Number(value) || fallback);
}

export const validHeaderFontSize = (value: unknown, fallback: number): number =>
  sizeOr(fallback, value, headerSizeRange);

export function validInquiryColumnFontSize(value: unknown): number | null {
  // `Number` makes 0 of null and of blank text, which would come out as size 9 instead of "none
  // chosen".
  if (value === null || value === undefined || String(value).trim() === '') return null;
  const size = Number(value);
  return Number.isFinite(size) ? within(cellSizeRange, size) : null;
}

export function validInquiryColumnColor(value: unknown): string | null {
  const color = String(value ?? '')
    .trim()
    .toLowerCase();
  return /^#[0-9a-f]{6}$/.test(color) ? color : null;
}

/** At most twenty signs, none of them cut in half. */
export function columnLabel(value: unknown): string {
  // Spreading goes by code points; slicing the string itself could split a surrogate pair.
  return [...String(value ?? '').trim()].slice(0, longestLabel).join('');
}

function storedLabel(column: InquiryColumn, value: unknown): string {
  const label = String(value ?? '').trim();
  // An old default label that was stored counts as no choice, so the column shows its present
  // default instead.
  const isWorded = label !== '' && !inquiryTableLegacyDefaultLabels[column.key]?.includes(label);
  return isWorded ? columnLabel(label) : column.label;
}

/** The phone's first columns moved to the front with version 3; the others stay as the user ordered them. */
function upgradeAndroidInquiryColumnOrder(
  stored: readonly InquiryColumnKey[],
  defaults: InquiryTablePreferences,
  storedVersion: number,
): InquiryColumnKey[] {
  const primary = androidInquiryPrimaryColumnOrder;
  const all = defaults.columns.map(({ key }) => key);
  // Negated so that a version that is NaN also counts as old; a plain `<` would let it pass as
  // current.
  if (!(storedVersion >= orderVersions.phone)) {
    const secondary = stored.filter((key) => !primary.includes(key));
    return [...new Set([...primary, ...secondary, ...all])];
  }
  const order = [...stored];
  for (const key of all) {
    if (order.includes(key)) continue;
    // A missing primary column goes right after its predecessor: with primary a, b and stored a, x
    // the result is a, b, x. For other keys the lookup finds nothing, and they go to the end.
    const before = order.indexOf(primary[primary.indexOf(key) - 1] ?? key);
    order.splice(before < 0 ? order.length : before + 1, 0, key);
  }
  return order;
}

function storedOrder(columns: readonly unknown[], known: ReadonlyMap<string, InquiryColumn>): InquiryColumnKey[] {
  const keys = columns.flatMap((column) => (isRecord(column) ? (known.get(String(column.key))?.key ?? []) : []));
  return [...new Set(keys)];
}

function overlaid(
  column: InquiryColumn,
  stored: Record<string, unknown>,
  fontSize: number | null,
  isPhone: boolean,
): InquiryColumn {
  return {
    ...column,
    label: isPhone ? column.label : storedLabel(column, stored.label),
    width: sizeOr(column.width, stored.width, widthRange),
    visible: 'visible' in stored ? Boolean(stored.visible) : column.visible,
    fontSize: validInquiryColumnFontSize(stored.fontSize) ?? fontSize ?? column.fontSize,
    color: validInquiryColumnColor(stored.color) ?? column.color,
    bold: typeof stored.bold === 'boolean' ? stored.bold : column.bold,
  };
}

/** The defaults where nothing usable is stored. */
export function tablePreferencesFrom(stored: unknown, isPhone: boolean): InquiryTablePreferences {
  const defaults = defaultTablePreferences(isPhone);
  if (!isRecord(stored) || !Array.isArray(stored.columns)) return defaults;
  const known = new Map<string, InquiryColumn>(defaults.columns.map((column) => [column.key, column]));
  // If a key is stored twice, the last record gives the values, though the first one gives the
  // place in the order.
  const storedColumns = new Map(stored.columns.filter(isRecord).map((column) => [String(column.key), column]));
  // Without a known version the stored order is ignored, but labels, widths and colours are still
  // taken over.
  const hasOrder = stored.orderVersion === orderVersions.desktop || stored.orderVersion === orderVersions.phone;
  const kept = hasOrder ? storedOrder(stored.columns, known) : [];
  const order = isPhone
    ? upgradeAndroidInquiryColumnOrder(kept, defaults, Number(stored.orderVersion ?? 0))
    : new Set([...kept, ...defaults.columns.map(({ key }) => key)]);
  // Once there was one size for all columns.
  const commonSize =
    stored.bodyFontSize === commonBodyFontSize ? null : validInquiryColumnFontSize(stored.bodyFontSize);
  const headerSize = !hasOrder && stored.headerFontSize === 11 ? 16 : stored.headerFontSize;
  return {
    orderVersion: defaults.orderVersion,
    headerFontSize: validHeaderFontSize(headerSize, defaults.headerFontSize),
    bodyFontSize: commonBodyFontSize,
    showPreviewDecimals: isPhone ? stored.showPreviewDecimals === true : stored.showPreviewDecimals !== false,
    columns: [...order].flatMap((key) => {
      const column = known.get(key);
      return column ? overlaid(column, storedColumns.get(key) ?? {}, commonSize, isPhone) : [];
    }),
  };
}
