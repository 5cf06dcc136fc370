import type { PermissionCode } from '../../../contract/database';
import { costFields } from '../../../contract/editor';

/** What of a product needs more than the right to look at products: the shop's stock, and how it comes to its prices. */
const guarded: readonly (readonly [PermissionCode, readonly string[]])[] = [
  ['view_stock', ['stock', 'safe_stock']],
  ['view_cost', [...costFields, 'last_price', 'original_price']],
];

/** The fields that these permissions leave out. */
export function withheldProductFields(permissions: readonly string[]): ReadonlySet<string> {
  return new Set(guarded.flatMap(([permission, fields]) => (permissions.includes(permission) ? [] : fields)));
}

/** Whoever copied it mightn't know the costs: they aren't empty, but unknown. */
export const isWithoutCosts = (copied: object): boolean => !('cost_price' in copied);

/** The same for a product of a device's copy, which may have been made under other rights. */
export const fieldsWithheldIn = (copied: object, permissions: readonly string[]): ReadonlySet<string> =>
  withheldProductFields(isWithoutCosts(copied) ? permissions.filter((name) => name !== 'view_cost') : permissions);
