import type { PosProductFields } from '../../contract/saving';
import type { Hash } from '../../contract/values';

/** What every change that the phone keeps for later has in common, before it is compared and sent. */

/** A text as it is compared: nothing at all is an empty text. */
export const comparedText = (value: unknown): string => String(value ?? '').trim();

/** The list that a category was chosen from: the database refuses a choice made from an older one. */
export interface CategoryList {
  category_snapshot?: unknown;
  category_snapshot_required?: unknown;
  /** In place of `category_snapshot` where the choice was bound before. */
  expected_category_snapshot?: unknown;
}

export type CategoryBinding = { expected_category_snapshot?: Hash; category_snapshot_required?: false };

export const isCategorySnapshot = (value: unknown): value is Hash =>
  typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

/** Binds a changed category to its list; a binding given in place of the list stays as it is. */
export function categoryBinding(changes: Partial<PosProductFields>, list: CategoryList): CategoryBinding {
  if (!Object.hasOwn(changes, 'category_code') && !Object.hasOwn(changes, 'subcategory_code')) return {};
  const snapshot = list.expected_category_snapshot ?? list.category_snapshot;
  if (isCategorySnapshot(snapshot)) return { expected_category_snapshot: snapshot };
  if (list.category_snapshot_required === false && !snapshot) return { category_snapshot_required: false };
  throw new Error('分类列表已经变了，请重新选择分类再保存');
}
