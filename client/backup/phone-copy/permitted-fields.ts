import type { PermissionCode } from '../../../contract/database';
import type { BackupProduct } from '../services';

/** What a lease must permit before the phone shows it: the shop's stock, and how it comes to its prices. */
const guardedFields: readonly (readonly [PermissionCode, readonly (keyof BackupProduct)[]])[] = [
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

/** The copy is the whole shop's: what this device may not see is taken out of each record. */
export function fieldFilter(permissions: readonly string[]): <T extends object>(record: T) => T {
  const forbidden = new Set<string>(
    guardedFields.flatMap(([permission, fields]) => (permissions.includes(permission) ? [] : fields)),
  );
  if (forbidden.size === 0) return (record) => record;
  return (record) => {
    // Records with deleted fields are slow to search, and there are fifty thousand of them.
    const permitted = {} as typeof record;
    for (const [name, value] of Object.entries(record)) {
      if (!forbidden.has(name)) Reflect.set(permitted, name, value);
    }
    return permitted;
  };
}
