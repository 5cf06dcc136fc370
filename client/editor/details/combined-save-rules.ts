import type { NetUnit } from '../../../contract/editor';
import type { EditorDetailFields } from '../../../contract/saving';
import type { UnverifiedDetails } from '../services';
import type { TypedDetails } from './fields';
import type { ShownDetails } from './shown';

/** What of the typed details goes into the combined save. */

const text = (value: unknown): string => String(value ?? '');

/** Both or neither, and more than nothing. */
export function checkNetContent(quantity: string, unit: string): void {
  if (Boolean(quantity) !== Boolean(unit)) throw new Error('净含量和单位要一起填写，或者都留空');
  if (quantity && !(Number.isFinite(Number(quantity)) && Number(quantity) > 0)) {
    throw new Error('净含量必须是大于 0 的数字');
  }
}

/** The Chinese name may only be saved where the database has shown it. */
export function checkChineseName(
  typed: string,
  detail: ShownDetails | null,
  unverified: UnverifiedDetails | null,
): void {
  if (typed !== text(unverified?.chinese_name ?? detail?.chinese_name).trim()) {
    throw new Error('中文商品名尚未核对，输入已保留，请重新核对后保存');
  }
}

/** A database that keeps only the stock can't take these. */
export function checkInventoryOnly(
  typed: TypedDetails,
  detail: ShownDetails,
  unverified: UnverifiedDetails | null,
): void {
  const base = {
    editor_supplier_name: text(detail.supplier?.name),
    net_quantity: text(detail.net_quantity),
    net_unit: text(detail.net_unit),
    ...unverified,
  };
  const isSame =
    (typed.supplier ?? text(base.editor_supplier_name).trim()) === text(base.editor_supplier_name).trim() &&
    typed.netQuantity === text(base.net_quantity).trim() &&
    typed.netUnit === text(base.net_unit).trim();
  if (!isSame) throw new Error('这个数据库只能保存库存，供应商和净含量请在门店电脑上修改');
}

/** Only what differs from the database; null clears it there. */
export function changedDetails(typed: TypedDetails, detail: ShownDetails, ownsName: boolean): EditorDetailFields {
  const changes: EditorDetailFields = {};
  if (!ownsName && !detail.inventory_only && typed.chineseName !== text(detail.chinese_name)) {
    changes.chinese_name = typed.chineseName;
  }
  if (text(detail.note) !== detail.displayed_note) changes.note = text(detail.note);
  if (detail.inventory_only) return changes;
  const supplier = text(detail.supplier?.name).trim();
  const named = typed.supplier ?? supplier;
  if (named !== supplier) changes.supplier = named ? { source: 'CUSTOM', name: named } : null;
  if (typed.netQuantity !== text(detail.net_quantity) || typed.netUnit !== text(detail.net_unit)) {
    changes.net_quantity = typed.netQuantity || null;
    changes.net_unit = isNetUnit(typed.netUnit) ? typed.netUnit : null;
  }
  return changes;
}

/** The list of units on the page holds no other texts. */
const isNetUnit = (unit: string): unit is NetUnit => unit !== '';
