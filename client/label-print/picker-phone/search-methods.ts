import { isRecord } from '../../core/json-record';

/** The ways to search that have a key below the phone's search box. */

const methods = ['keyword', 'barcode', 'scan', 'internal', 'similar', 'category', 'supplier'] as const;
export type LabelSearchMethod = (typeof methods)[number];

export const methodLabels: Readonly<Record<LabelSearchMethod, string>> = {
  keyword: '关键词',
  barcode: '条码',
  scan: '扫码',
  internal: '内部码',
  similar: '价格联动',
  category: '分类',
  supplier: '供方货号',
};

const usualSelection: readonly LabelSearchMethod[] = ['keyword', 'barcode', 'scan'];

export interface LabelSearchMethods {
  /** Every method once. */
  readonly order: readonly LabelSearchMethod[];
  /** At least one. */
  readonly selected: readonly LabelSearchMethod[];
}

function known(names: unknown): LabelSearchMethod[] {
  const found = Array.isArray(names) ? names.flatMap((name) => methods.find((each) => each === name) ?? []) : [];
  return [...new Set(found)];
}

/** Whatever was stored: what is missing or unknown gives way to what is usual. */
export function normalizeLabelSearchMethods(stored: unknown): LabelSearchMethods {
  const { order, selected } = isRecord(stored) ? stored : {};
  const chosen = known(selected);
  return {
    order: [...new Set([...known(order), ...methods])],
    selected: chosen.length > 0 ? chosen : usualSelection,
  };
}
