/*
 * Checks loosely typed details and returns them in one shape, or throws the message for the first
 * rule they break. `normalizeDetails` leads the work: it refuses unknown members, hands each part
 * to its own check and gives null when nothing was filled in. The supplier checks are exported too
 * and can be used alone. Nothing here asks the database whether a supplier exists.
 */
import { type NetUnit, netUnits } from '../../../contract/editor';
import type { SupplierSource } from '../../../contract/suppliers';
import { isRecord } from '../../core/json-record';
import type { SupplierIntent } from '../../purchase/services';
import type { OfflineCreateDetails } from '../new-products/services';

/** What a new product has beside its record, checked while the user can still put it right. */

const messages = {
  chineseName: '中文商品名最多 2000 字',
  invalidSupplier: '供应商资料无效，请重新选择供应商',
  codeWithoutSupplier: '填写了供方货号，请先选择供应商',
  halfNetContent: '净含量和单位要一起填写',
  netQuantity: '净含量请填写大于 0 的数字',
  netUnit: '净含量单位无效，请重新选择',
};

const supplierTables: readonly unknown[] = ['LUMATRA', 'MS_GYSLIST', 'ES_GYSLIST'] satisfies SupplierSource[];
const largestNetQuantity = 999_999_999;

/** A record of exactly these members. */
function recordOf(value: unknown, members: readonly string[], label: string): Record<string, unknown> {
  // An unknown member is refused instead of dropped, so that no input gets lost unnoticed.
  const isKnown =
    isRecord(value) && !Array.isArray(value) && Object.keys(value).every((name) => members.includes(name));
  if (!isKnown) throw new Error(`${label}资料无效`);
  return value;
}

const isInvisible = (character: string): boolean => character < ' ' && !'\t\n\r'.includes(character);

/**
 * The length counts before trimming, in UTF-16 code units. Missing input becomes an empty text,
 * but a number is refused, so callers that accept numbers use `asText` first.
 */
function textOf(value: unknown, label: string, mostCharacters: number): string {
  const text = value ?? '';
  if (typeof text !== 'string' || text.length > mostCharacters || [...text].some(isInvisible)) {
    throw new Error(`${label}太长或有不能用的字符`);
  }
  return text.trim();
}

const asText = (value: unknown): string => String(value ?? '');

export function normalizeDetails(details: object | null | undefined): OfflineCreateDetails | null {
  if (!details) return null;
  const members = ['supplierIntent', 'supplier_name', 'net_quantity', 'net_unit', 'chinese_name'];
  const given = recordOf(details, members, '商品附加');
  const chinese_name = chineseNameOf(given.chinese_name);
  const supplierIntent = supplierIntentOf(given.supplierIntent);
  const supplier_name = textOf(given.supplier_name, '供应商补充名称', 200);
  const net = netContentOf(given);
  // The unit needs no look of its own: `netContentOf` gives both or neither.
  if (!supplierIntent && !supplier_name && !net.net_quantity && !chinese_name) return null;
  return { supplierIntent, supplier_name, ...net, ...(chinese_name ? { chinese_name } : {}) };
}

function chineseNameOf(value: unknown): string {
  const name = value ?? '';
  // Spreading counts by code point, so '𠮷' counts once, not twice as with `length`. The name isn't
  // trimmed.
  if (typeof name !== 'string' || [...name].length > 2000) throw new Error(messages.chineseName);
  return name;
}

export function supplierIntentOf(value: unknown): SupplierIntent | null {
  if ((value ?? null) === null) return null;
  const intent = recordOf(value, ['query', 'selection', 'item_code'], '供应商选择');
  const query = textOf(intent.query, '供应商查询', 200);
  const item_code = textOf(intent.item_code, '供方货号', 128);
  const selection = (intent.selection ?? null) === null ? null : supplierSelectionOf(intent.selection);
  if (query || selection) return { query, selection, item_code };
  // An item code belongs to a supplier, so it can't stand alone; an intent with nothing in it is
  // the same as none.
  if (item_code) throw new Error(messages.codeWithoutSupplier);
  return null;
}

export function supplierSelectionOf(value: unknown): NonNullable<SupplierIntent['selection']> {
  const given = recordOf(value, ['resource', 'source', 'id', 'code', 'name'], '供应商');
  const selection = {
    resource: textOf(given.resource, '供应商数据库', 512),
    source: textOf(given.source, '供应商来源', 20),
    id: textOf(asText(given.id), '供应商编号', 64),
    code: textOf(given.code, '供应商代码', 100),
    name: textOf(given.name, '供应商名称', 200),
  };
  // Digits with at least one that isn't zero: '012' passes, '000' doesn't.
  const isNumbered = /^\d*[1-9]\d*$/.test(selection.id);
  if (!selection.resource || !isOfSupplierTable(selection) || !isNumbered || !selection.code) {
    throw new Error(messages.invalidSupplier);
  }
  return selection;
}

export const isOfSupplierTable = <Row extends { source?: unknown }>(
  row: Row,
): row is Row & { source: SupplierSource } => supplierTables.includes(row.source);

function netContentOf(given: Record<string, unknown>): Pick<OfflineCreateDetails, 'net_quantity' | 'net_unit'> {
  const net_quantity = textOf(asText(given.net_quantity), '净含量', 40);
  const net_unit = textOf(given.net_unit, '净含量单位', 20);
  if (!net_quantity && !net_unit) return { net_quantity: null, net_unit: null };
  if (!net_quantity || !net_unit) throw new Error(messages.halfNetContent);
  const quantity = Number(net_quantity);
  // The pattern keeps out forms that `Number` would take, such as '1e3' and '5.'; '.5' passes.
  // Zero in any spelling fails the comparison, and the largest quantity itself is allowed.
  if (!/^(?:\d+(?:\.\d+)?|\.\d+)$/.test(net_quantity) || quantity <= 0 || quantity > largestNetQuantity) {
    throw new Error(messages.netQuantity);
  }
  if (!isNetUnit(net_unit)) throw new Error(messages.netUnit);
  // The text stays as typed, so '500.0' isn't shortened to '500'; whoever compares the two has to
  // convert them.
  return { net_quantity, net_unit };
}

const isNetUnit = (text: string): text is NetUnit => netUnits.some((unit) => unit === text);
