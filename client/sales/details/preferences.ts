/*
 * Defines the columns and sizes of the sold-lines table and reads, limits and stores an account's
 * own arrangement. Stored data passes through salesDetailsPreferences, which merges it with the
 * defaults, so the result holds each known column once. The settings form uses the same limiting
 * functions, so typed and stored values obey the same rules.
 */
import { isRecord } from '../../core/json-record';
import { readJson } from '../../core/storage';
import type { SalesTableColumn } from '../documents/preferences';
import { keepSetting } from '../keep-setting';
import { salesDetailsTablePreferenceKey } from '../session/scope';

/** How an account has arranged the table of the sold lines. */
export interface SalesDetailsTablePreferences {
  readonly orderVersion: 3;
  readonly headerFontSize: number;
  readonly bodyFontSize: number;
  readonly columns: readonly SalesTableColumn[];
}

/**
 * original keeps the built-in name for the settings form, while label may be replaced by the
 * user's own.
 */
const column = (key: string, label: string, width: number, visible = true): SalesTableColumn => ({
  key,
  original: label,
  label,
  width,
  visible,
});

const salesDetailsColumnDefaults: readonly SalesTableColumn[] = [
  column('barcode', '商品条码', 190),
  column('sold_at', '销售时间', 170),
  column('name', '商品名称', 390),
  column('specification', '规格', 150),
  column('unit_price', '单价', 120),
  column('original_price', '原售价', 120),
  column('quantity', '数量', 90),
  column('line_amount', '金额', 130),
  column('receipt_no', '单号', 180, false),
  column('register', '收银台', 85, false),
  column('category', '分类', 180, false),
  column('discount_amount', '优惠金额', 120, false),
  column('surcharge_amount', '增值金额', 120, false),
  column('product_name', '小票品名', 100, false),
];

type Range = readonly [least: number, greatest: number];
const limits = { header: [9, 24], body: [9, 28], width: [45, 500] } as const satisfies Record<string, Range>;
const usualSizes = { header: 14, body: 15 };
const longestLabel = 30;

/**
 * Whatever Number turns into NaN or 0 gives the usual value; the rest is held within the range.
 * For widths, 900 becomes 500 and 20 becomes 45, while an empty text leaves the usual width.
 */
const limited = (value: unknown, usual: number, [least, greatest]: Range): number =>
  Math.min(greatest, Math.max(least, Number(value) || usual));

export const limitedHeaderSize = (size: unknown): number => limited(size, usualSizes.header, limits.header);
export const limitedBodySize = (size: unknown): number => limited(size, usualSizes.body, limits.body);

/** With what the user has typed, as far as it can be used. */
export const changedColumn = (
  known: SalesTableColumn,
  { label, width, visible }: { label?: unknown; width?: unknown; visible: boolean },
): SalesTableColumn => ({
  ...known,
  label:
    String(label || known.label)
      .trim()
      .slice(0, longestLabel) || known.label,
  width: limited(width, known.width, limits.width),
  visible,
});

export const defaultSalesDetailsTablePreferences = (): SalesDetailsTablePreferences => ({
  orderVersion: 3,
  headerFontSize: usualSizes.header,
  bodyFontSize: usualSizes.body,
  columns: salesDetailsColumnDefaults,
});

/** What the device has kept, also from earlier versions; whatever can't be read is as at first. */
export function salesDetailsPreferences(stored: unknown): SalesDetailsTablePreferences {
  const entries = isRecord(stored) && Array.isArray(stored.columns) ? stored.columns : null;
  // One entry that isn't a record discards the whole arrangement. An empty list passes, and then
  // the default columns come with the stored font sizes.
  if (!isRecord(stored) || !entries?.every(isRecord)) return defaultSalesDetailsTablePreferences();
  const isPresent = stored.orderVersion === 3;
  // One column once held the name and the specification.
  const earlier = (key: unknown): unknown[] =>
    key === 'product_name' && !isPresent ? ['name', 'specification', key] : [key];
  // A Set keeps the first place of a key, so stored columns lead in their order and the defaults
  // append what is missing: quantity, barcode is followed by sold_at, name and so on.
  const order = new Set([
    ...entries.flatMap(({ key }) => earlier(key)),
    ...salesDetailsColumnDefaults.map(({ key }) => key),
  ]);
  // If a key is stored twice, the later entry supplies the values, though the column stands where
  // the first one was.
  const byKey = new Map(entries.map((entry) => [entry.key, entry]));
  const columns = [...order].flatMap((key) => {
    const known = salesDetailsColumnDefaults.find((each) => each.key === key);
    // Drops stored keys that are no longer among the known columns.
    if (!known) return [];
    const entry = byKey.get(key) ?? {};
    // An entry without a visible field, or a column that wasn't stored, follows the default; a
    // stored 0 counts as hidden.
    const wasShown = 'visible' in entry ? Boolean(entry.visible) : known.visible;
    // In an earlier arrangement this column stood for name and specification, which now appear
    // themselves, so it is hidden whatever was stored.
    const visible = key === 'product_name' && !isPresent ? false : wasShown;
    return [changedColumn(known, { label: entry.label, width: entry.width, visible })];
  });
  return {
    orderVersion: 3,
    headerFontSize: limitedHeaderSize(stored.headerFontSize),
    bodyFontSize: limitedBodySize(stored.bodyFontSize),
    columns,
  };
}

export const readSalesDetailsTablePreferences = (): SalesDetailsTablePreferences =>
  salesDetailsPreferences(readJson(salesDetailsTablePreferenceKey()));

/** Throws with a message for the user. */
export function keepSalesDetailsTablePreferences(preferences: SalesDetailsTablePreferences): void {
  keepSetting(salesDetailsTablePreferenceKey(), preferences);
}
