import { isRecord } from '../../core/json-record';
import {
  isSalesColumn,
  leastWidth,
  PURCHASE_METRIC_FIELDS,
  type PurchaseTableColumn,
  type TableHost,
  usualColor,
  usualColumns,
} from './columns';

/** How a device shows the analysis: what the user may choose, and what becomes of records from earlier versions. */

export interface PurchaseTableSettings {
  readonly version: number;
  /** Of the heads' texts, in pixels. */
  readonly headerFont: number;
  /** Whether money and percentages show their cents. */
  readonly showDecimals: boolean;
  /** Every column once, in the order in which they are shown. */
  readonly columns: readonly PurchaseTableColumn[];
}

type Range = readonly [least: number, greatest: number];

export const greatestWidth = 1400;
export const longestLabel = 30;
export const fontSizes: Range = [9, 32];
const headerFonts: Range = [9, 24];
const usual = { phone: { version: 16, headerFont: 10 }, desktop: { version: 15, headerFont: 16 } } as const;

export const defaults = (host: TableHost = 'desktop'): PurchaseTableSettings => ({
  ...usual[host],
  showDecimals: false,
  columns: usualColumns[host],
});

/** A whole number within the range; the usual one for what is no number. */
function whole(value: unknown, usualNumber: number, [least, greatest]: Range): number {
  const number = value === null || value === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? Math.min(greatest, Math.max(least, Math.round(number))) : usualNumber;
}

export const limitedWidth = (width: unknown, { key, width: before }: PurchaseTableColumn, host: TableHost): number =>
  whole(width, before, [leastWidth(key, host), greatestWidth]);

const flag = (value: unknown, usualFlag: boolean): boolean => (typeof value === 'boolean' ? value : usualFlag);

/** What some columns were called before a version: whoever has it stored never worded it. */
const formerLabels: Partial<Record<string, readonly [label: string, before: number]>> = {
  database_name: ['本店商品', 8],
  reference_cost: ['反推参考成本', 8],
  profit: ['预计利润', 8],
  source: ['来源', 8],
  markup: ['加价率', 10],
  cost_change_percent: ['进货价变动率', 11],
};

function labelFrom(stored: unknown, { key, label }: PurchaseTableColumn, version: number): string {
  const worded = typeof stored === 'string' ? stored.trim().slice(0, longestLabel) : '';
  const [former, before] = formerLabels[key] ?? ['', 0];
  return version < before && worded === former ? label : worded || label;
}

function colorFrom(stored: unknown, { key, color }: PurchaseTableColumn, version: number): string {
  if (typeof stored !== 'string' || !/^#[0-9a-f]{6}$/i.test(stored)) return color;
  // Sales had no colour of their own.
  return version < 14 && isSalesColumn(key) && stored === usualColor ? color : stored;
}

/** Where a column goes that a record doesn't know: after the one that it belongs to, if that is there. */
const anchors: Partial<Record<string, string>> = {
  specification: 'database_name',
  unit: 'specification',
  store_stock: 'unit',
  sales_30_days: 'store_stock',
  sales_60_days: 'sales_30_days',
  sales_180_days: 'sales_60_days',
  store_profit_percent: 'unit',
  cost_price: 'store_profit_percent',
  total_fee_percent: 'cost_price',
  after_tax_price: 'total_fee_percent',
};

const placeOf = (columns: readonly PurchaseTableColumn[], sought: string | undefined): number =>
  columns.findIndex(({ key }) => key === sought);

function addMissing(columns: PurchaseTableColumn[], host: TableHost): void {
  for (const column of usualColumns[host]) {
    if (placeOf(columns, column.key) >= 0) continue;
    const anchor = placeOf(columns, anchors[column.key]);
    columns.splice(anchor < 0 ? columns.length : anchor + 1, 0, column);
  }
}

const formerOrder = ['cost_price', 'total_fee_percent', 'store_profit_percent', 'after_tax_price'];

/** The shop's profit used to stand among its costs. */
function putProfitFirst(columns: PurchaseTableColumn[]): void {
  const first = placeOf(columns, formerOrder[0]);
  if (formerOrder.every((key, index) => columns[first + index]?.key === key)) {
    columns.splice(first, 0, ...columns.splice(first + 2, 1));
  }
}

const versionOf = (stored: unknown): number => (isRecord(stored) && Number(stored.version)) || 0;

/** Whatever was stored or typed: what is missing or unusable gives way to what is usual. */
export function normalize(value: unknown, host: TableHost = 'desktop'): PurchaseTableSettings {
  const record = isRecord(value) ? value : {};
  const version = versionOf(record);
  const known = new Map<unknown, PurchaseTableColumn>(usualColumns[host].map((column) => [column.key, column]));
  const columns: PurchaseTableColumn[] = [];
  for (const stored of Array.isArray(record.columns) ? record.columns : []) {
    const column = isRecord(stored) && known.get(stored.key);
    if (!column) continue;
    known.delete(column.key);
    columns.push({
      key: column.key,
      label: labelFrom(stored.label, column, version),
      width: limitedWidth(stored.width, column, host),
      fontSize: whole(stored.fontSize, column.fontSize, fontSizes),
      bold: flag(stored.bold, column.bold),
      color: colorFrom(stored.color, column, version),
      visible: column.key === 'database_name' || flag(stored.visible, column.visible),
    });
  }
  addMissing(columns, host);
  if (version < 13) putProfitFirst(columns);
  return {
    version: usual[host].version,
    headerFont: whole(record.headerFont, usual[host].headerFont, headerFonts),
    showDecimals: flag(record.showDecimals, false),
    columns,
  };
}

/** The products' names always show: what is in order can be used. */
export const validate = normalize;

/** What a device that has kept `stored` shows; null for nothing. */
export function loadPreferences(stored: unknown, host: TableHost = 'desktop'): PurchaseTableSettings {
  const version = versionOf(stored);
  if (!isRecord(stored) || version < 15) return defaults(host);
  // The phone's heads were larger than their columns.
  const isTooLarge = host === 'phone' && version === 15 && stored.headerFont === 13;
  return validate(isTooLarge ? { ...stored, headerFont: usual.phone.headerFont } : stored, host);
}

/** Whether a record should be kept in its new form. */
export const isOutdated = (stored: unknown, { version }: PurchaseTableSettings): boolean =>
  stored !== null && versionOf(stored) < version;

/** The font size at which a text that needs so many pixels has room in those that are available. */
export function fitHeaderFont(font: number, available: number, needed: number): number {
  if (needed <= 0 || available >= needed) return font;
  return Math.max(headerFonts[0], Math.floor((font * Math.max(1, available) * 10) / needed) / 10);
}

export function metricFields({ columns }: PurchaseTableSettings = defaults()): string[] {
  const shown = new Set(columns.filter(({ visible }) => visible).map(({ key }) => key));
  return PURCHASE_METRIC_FIELDS.filter((key) => shown.has(key));
}
