/*
 * Turns typed text into a sale line by taking the last character as the key and the rest as a
 * price, or as pieces + price. It answers null when the text isn't of this kind, so that the
 * caller can treat it as something else, and throws a message for the cashier when it is but can't
 * be used.
 */
import { plainSigns } from '../../ui/numbers/plain-signs';
import type { CheckoutCategoryShortcut } from '../services';

/** What a cashier types for goods without a barcode: a price, or pieces and their price, and the category's key. */

export const keyForm = /^[A-Z/*[\]]$/;

const mostPieces = 9999;
const highestCents = 999_999_999;

interface KeyEntry {
  key?: unknown;
  category_id?: unknown;
  name?: unknown;
}

export function parse(text: unknown, entries: readonly KeyEntry[] = []): CheckoutCategoryShortcut | null {
  const typed = plainSigns(String(text ?? '')).trim();
  const key = typed.slice(-1).toUpperCase();
  // The start is tested loosely on purpose: "-5A" passes here and is refused later with a reason,
  // instead of counting as a name.
  if (!keyForm.test(key) || !/^[\d+.,-]/.test(typed)) return null;
  const found = entries.filter((entry) => entry.key === key);
  const [entry] = found;
  if (!entry) return null;
  const { category_id, name } = entry;
  if (found.length > 1 || typeof category_id !== 'number' || !Number.isInteger(category_id) || !name) {
    throw new Error(`快捷键 ${key} 的分类设置有误，请店主检查`);
  }
  const pieces = typed.slice(0, -1).split('+');
  if (pieces.length > 2) throw new Error('请输入金额+快捷键，或数量+单价+快捷键');
  // The price is the last part, so "3+150,5" leaves "3" for the quantity, and "150" leaves
  // nothing.
  const price = pieces.pop() ?? '';
  const quantity = quantityOf(pieces[0]);
  return { name: String(name), category_id, quantity, unit_price_cents: centsOf(price, quantity), source: 'category' };
}

/**
 * The default stands in only for a missing part. In "+5A" the part is there but empty, which
 * becomes 0 and is refused.
 */
function quantityOf(text = '1'): number {
  const quantity = /^\d+$/.test(text) ? Number(text) : 0;
  if (quantity < 1 || quantity > mostPieces) throw new Error('数量应是 1 到 9999 的整数');
  return quantity;
}

function centsOf(text: string, quantity: number): number {
  const [, whole, decimals = ''] = /^(\d+)(?:[.,](\d{1,2}))?$/.exec(text) ?? [];
  if (whole === undefined) throw new Error('金额只能有数字和最多两位小数，例如 150 或 150,50');
  // "150,5" gives 15000 + 50 = 15050 cents: padding makes the 5 into 50.
  const cents = Number(whole) * 100 + Number(decimals.padEnd(2, '0'));
  if (cents < 1 || cents > highestCents || !Number.isSafeInteger(cents * quantity)) throw new Error('请输入有效单价');
  return cents;
}
