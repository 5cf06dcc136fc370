import { isRecord } from '../../core/json-record';
import type { DetailSearchMethod } from '../services';

/** The ways to search the details, as they are offered at first. */
export const detailSearchMethods: readonly DetailSearchMethod[] = [
  { key: 'keyword', label: '关键词', visible: true },
  { key: 'barcode', label: '条码', visible: true },
  { key: 'scan', label: '扫码', visible: true },
  { key: 'internal', label: '内部码', visible: false },
  { key: 'similar', label: '价格联动', visible: false },
  { key: 'category', label: '分类', visible: false },
  { key: 'supplier', label: '供应商', visible: false },
];

/** All of them, in the user's order. One that types must be left: a camera isn't always at hand. */
export function normalizeSearchMethods(stored?: unknown): DetailSearchMethod[] {
  const entries = (Array.isArray(stored) ? stored : []).filter(isRecord);
  const chosen = new Map<string, DetailSearchMethod>();
  for (const { key, visible } of entries) {
    const known = detailSearchMethods.find((method) => method.key === key);
    if (known && !chosen.has(known.key)) chosen.set(known.key, { ...known, visible: visible !== false });
  }
  for (const method of detailSearchMethods) if (!chosen.has(method.key)) chosen.set(method.key, method);
  const methods = [...chosen.values()];
  const hasTyped = methods.some(({ key, visible }) => visible && key !== 'scan');
  return hasTyped
    ? methods
    : methods.map((method) => (method.key === 'barcode' ? { ...method, visible: true } : method));
}

/** How many of twelve columns each of so many keys takes: three in the first row, the rest below them. */
export function searchKeySpans(count: number): number[] {
  const first = Math.min(count, 3);
  return Array.from({ length: count }, (_, index) => 12 / (index < first ? first : count - first));
}
