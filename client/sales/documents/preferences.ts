/*
 * Defines the columns of the receipts list and reads, repairs and keeps an account's arrangement
 * of them. A stored record goes through two separate passes: one works out the order of the keys,
 * the other looks up whether a column is visible. Both fold the former payment columns into one,
 * and their results are merged with the default labels and widths. What comes out has every known
 * column exactly once and at least one of them visible, so callers need no checks of their own.
 */
import { amountNames } from '../../../contract/sales';
import { isRecord } from '../../core/json-record';
import { readJson } from '../../core/storage';
import { keepSetting } from '../keep-setting';
import { salesDocumentsTablePreferenceKey } from '../session/scope';

/** How an account has arranged its list of receipts. */

export interface SalesTableColumn {
  /**
   * The cells choose their value by this key, and stored arrangements refer to it, so renaming one
   * loses what was kept for it.
   */
  readonly key: string;
  /** What the settings call it. */
  readonly original: string;
  readonly label: string;
  readonly width: number;
  readonly visible: boolean;
}

export interface SalesDocumentsTablePreferences {
  readonly orderVersion: number;
  readonly headerFontSize: number;
  readonly bodyFontSize: number;
  readonly showDecimals: boolean;
  readonly columns: readonly SalesTableColumn[];
}

/**
 * Stored with each arrangement. Under a lower number, an order equal to an earlier default is
 * replaced; under this one it counts as chosen and stays.
 */
const orderVersion = 8;
const usualFontSize = 11;
export const fontSizes = { header: [9, 24], body: [9, 28] } as const;

const column = (key: string, label: string, original = label): SalesTableColumn => ({
  key,
  original,
  label,
  width: 150,
  visible: true,
});

export const salesDocumentsColumnDefaults: readonly SalesTableColumn[] = [
  column('sold_at', '时间'),
  column('register', '收银台'),
  column('receipt_no', '单号'),
  column('operator', '收银员'),
  column('sale_amount', '总金额', '销售金额'),
  column('discount_amount', '整单折扣金额'),
  column('item_count', '数量'),
  column('payments', '付款方式', '付款方式和金额'),
];
const defaultOrder = salesDocumentsColumnDefaults.map(({ key }) => key);

export const defaultSalesDocumentsTablePreferences = (): SalesDocumentsTablePreferences => ({
  orderVersion,
  headerFontSize: usualFontSize,
  bodyFontSize: usualFontSize,
  showDecimals: true,
  columns: salesDocumentsColumnDefaults,
});

/** Whoever never moved a column gets the present order in place of these. */
const earlierOrders = [
  'receipt_no sold_at register operator item_count sale_amount discount_amount payments',
  'receipt_no register sold_at operator sale_amount discount_amount item_count payments',
];

/** Each way of paying once had a column of its own. */
const paymentColumns = new Set<string>(Object.values(amountNames));

/**
 * A body size of 40 becomes 28 and 5 becomes 9. Zero, empty or unreadable values take the usual
 * size before the limits apply.
 */
export function limitedFontSize(value: unknown, [least, greatest]: readonly [number, number]): number {
  return Math.min(greatest, Math.max(least, Number(value) || usualFontSize));
}

type StoredColumns = ReadonlyMap<string, { readonly visible?: unknown }>;

/** What the device has kept, also from earlier versions; whatever can't be read is as at first. */
export function salesDocumentsPreferences(stored: unknown): SalesDocumentsTablePreferences {
  // Without a list of columns the rest of the record is ignored too, font sizes included.
  if (!isRecord(stored) || !Array.isArray(stored.columns)) return defaultSalesDocumentsTablePreferences();
  const columns = columnsByKey(stored.columns);
  // Unstored columns count as visible, so one that is added to the defaults later shows up by
  // itself.
  const arranged = arrangedKeys(stored).map((key) => ({
    ...(salesDocumentsColumnDefaults.find((known) => known.key === key) ?? column(key, key)),
    visible: Boolean(columns.get(key)?.visible ?? true),
  }));
  // A list without any column would be of no use, so a record that hides all of them shows all of
  // them, in the stored order.
  const isAnyVisible = arranged.some(({ visible }) => visible);
  return {
    orderVersion,
    headerFontSize: limitedFontSize(stored.headerFontSize, fontSizes.header),
    bodyFontSize: limitedFontSize(stored.bodyFontSize, fontSizes.body),
    showDecimals: stored.showDecimals !== false,
    columns: isAnyVisible ? arranged : arranged.map((hidden) => ({ ...hidden, visible: true })),
  };
}

/**
 * Entries that aren't records or have no text as key are skipped, and the others stay in use.
 */
const namedColumns = (stored: readonly unknown[]) =>
  stored.flatMap((entry) => (isRecord(entry) && typeof entry.key === 'string' ? { ...entry, key: entry.key } : []));

function columnsByKey(stored: readonly unknown[]): StoredColumns {
  const entries: { key: string; visible?: unknown }[] = namedColumns(stored);
  // For a key that stands twice the last entry wins, while its place in the order comes from the
  // first.
  const byKey = new Map(entries.map((entry) => [entry.key, entry]));
  const payments = entries.filter(({ key }) => paymentColumns.has(key));
  // A payments entry of its own takes precedence. Otherwise the merged column is hidden only if
  // each former payment column was: one hidden and one visible give a visible one.
  if (!byKey.has('payments') && payments.length > 0) {
    byKey.set('payments', { key: 'payments', visible: payments.some(({ visible }) => visible !== false) });
  }
  return byKey;
}

function arrangedKeys({ columns, orderVersion: version }: Record<string, unknown>): readonly string[] {
  const keys = namedColumns(Array.isArray(columns) ? columns : [])
    .map(({ key }) => (paymentColumns.has(key) ? 'payments' : key))
    .filter((key) => defaultOrder.includes(key));
  // A set keeps the first place of a repeated key, so several payment columns end up where the
  // first of them stood.
  const order = [...new Set(keys)];
  const isOld = (Number(version) || 0) < orderVersion;
  // The whole order has to match; one moved column is enough to keep it. Visibility is read
  // elsewhere, so hidden columns stay hidden under the new order.
  if (isOld && earlierOrders.includes(order.join(' '))) return defaultOrder;
  // Known columns that weren't stored are added at the end, in their default order.
  return [...new Set([...order, ...defaultOrder])];
}

export const readSalesDocumentsTablePreferences = (): SalesDocumentsTablePreferences =>
  salesDocumentsPreferences(readJson(salesDocumentsTablePreferenceKey()));

/** Throws with a message for the user. */
export function keepSalesDocumentsTablePreferences(preferences: SalesDocumentsTablePreferences): void {
  keepSetting(salesDocumentsTablePreferenceKey(), preferences);
}
