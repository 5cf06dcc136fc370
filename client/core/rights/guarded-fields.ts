import type { PermissionCode } from '../../../contract/database';

/** What of a product needs more than the right to look at products: the shop's stock, and how it comes to its prices. */
const guarded: readonly (readonly [PermissionCode, readonly string[]])[] = [
  ['view_stock', ['stock', 'safe_stock']],
  [
    'view_cost',
    [
      'cost_price',
      'carton_price',
      'total_fee_percent',
      'after_tax_price',
      'profit_percent',
      'suggested_retail_price',
      'last_price',
      'original_price',
    ],
  ],
];

/** The fields that these permissions leave out. */
export function withheldProductFields(permissions: readonly string[]): ReadonlySet<string> {
  return new Set(guarded.flatMap(([permission, fields]) => (permissions.includes(permission) ? [] : fields)));
}
