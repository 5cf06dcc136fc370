import { isRecord } from '../../core/json-record';
import { readJson, writeJson } from '../../core/storage';
import { hasPhonePage } from '../workbench-state/layout';
import { page } from '../workbench-state/page';
import { type LabelColumn, labelPrintColumns, usualColor } from './columns';

/** How an account wants to see the products of one database on this device. */
export interface LabelTableSettings {
  readonly headerFontSize: number;
  /** Whether prices show cents. */
  readonly showPreviewDecimals: boolean;
  /** Every column once, in the order in which they are shown. */
  readonly columns: readonly LabelColumn[];
}

/** As the device keeps a column. */
export type StoredColumn = Pick<LabelColumn, 'key' | 'label' | 'visible' | 'bold' | 'color'> & {
  size: number | null;
  width: number | null;
};

export const limits = { longestLabel: 30, fontSize: [9, 32], width: [45, 1000], headerFontSize: [9, 24] } as const;
export const usualHeaderSize = 16;
/** Raised when the order of stored columns got another meaning. */
const orderVersion = 2;

const within = ([least, greatest]: readonly [number, number], value: number): number =>
  Math.min(greatest, Math.max(least, value));

const numberOr = (usual: number, value: unknown, range: readonly [number, number]): number =>
  within(range, typeof value === 'number' && Number.isFinite(value) ? value : usual);

function overlaid(column: LabelColumn, stored: Record<string, unknown>): LabelColumn {
  const label = typeof stored.label === 'string' ? stored.label.trim().slice(0, limits.longestLabel) : '';
  return {
    ...column,
    label: label || column.label,
    visible: typeof stored.visible === 'boolean' ? stored.visible : column.visible,
    width: numberOr(column.width, stored.width, limits.width),
    size: numberOr(column.size, stored.size, limits.fontSize),
    color: typeof stored.color === 'string' && /^#[0-9a-f]{6}$/i.test(stored.color) ? stored.color : usualColor,
    bold: typeof stored.bold === 'boolean' ? stored.bold : column.bold,
  };
}

/** The update time had another name once. */
const keyOf = ({ key }: Record<string, unknown>): string => (key === 'updated_at' ? 'source_updated_at' : String(key));

/** Whatever was stored, also by earlier versions: what is missing or unusable gives way to what is usual. */
export function tableSettingsFrom(stored: unknown): LabelTableSettings {
  // Once it was a list of columns alone, without the one that says what waits.
  const isList = Array.isArray(stored);
  const record = isRecord(stored) && !isList ? stored : {};
  const list: unknown[] = isList ? stored : Array.isArray(record.columns) ? record.columns : [];
  const storedColumns = new Map(list.filter(isRecord).map((column) => [keyOf(column), column]));
  const known = new Map<string, LabelColumn>(labelPrintColumns.map((column) => [column.key, column]));
  const order = record.orderVersion === orderVersion ? [...storedColumns.keys()] : [];
  const columns = [...new Set([...order, ...known.keys()])].flatMap((key) => {
    const column = known.get(key);
    return column ? overlaid(column, storedColumns.get(key) ?? {}) : [];
  });
  return {
    headerFontSize: numberOr(usualHeaderSize, record.headerFontSize || null, limits.headerFontSize),
    showPreviewDecimals: record.showPreviewDecimals !== false,
    columns: isList ? columns.map((each) => (each.type === 'status' ? { ...each, visible: true } : each)) : columns,
  };
}

const storageKey = (): string => `varno-label-table-v1:${page.contextKey}`;

/** What a shelf label on the phone shows until the user arranges it. */
const onShelfLabel = new Set<LabelColumn['key']>([
  'name',
  'specification',
  'unit',
  'retail_price',
  'barcode',
  'source_updated_at',
]);

function plainForPhone({ columns, ...settings }: LabelTableSettings): LabelTableSettings {
  const shown = columns.map((column) => ({ ...column, visible: onShelfLabel.has(column.key) }));
  return { ...settings, columns: shown, showPreviewDecimals: false };
}

export function readLabelTableSettings(): LabelTableSettings {
  const stored = readJson(storageKey());
  const settings = tableSettingsFrom(stored);
  const isArranged = Array.isArray(stored) || (isRecord(stored) && stored.columns !== undefined);
  return hasPhonePage() && !isArranged ? plainForPhone(settings) : settings;
}

/** As the device keeps it, with what belongs to the phone alone. Once it was a list of columns. */
export function readTableRecord(): Record<string, unknown> {
  const stored = readJson(storageKey());
  if (Array.isArray(stored)) return { columns: stored };
  return isRecord(stored) ? stored : {};
}

/** Answers whether the device has kept it. */
export const changeTableRecord = (changes: Readonly<Record<string, unknown>>): boolean =>
  writeJson(storageKey(), { ...readTableRecord(), ...changes });

/** Answers whether the device has kept them. */
export const storeLabelTableSettings = (
  settings: Omit<LabelTableSettings, 'columns'> & { columns: readonly StoredColumn[] },
): boolean => changeTableRecord({ orderVersion, ...settings });
