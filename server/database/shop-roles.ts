import type { Database } from 'better-sqlite3';
import { type ShopRole, shopRoles } from '../../contract/database';
import type { Id } from '../../contract/values';
import type { Fields } from '../requests/input';
import type { Grant } from './grants';

/** What the owner has made of an account in his shop. Each of its grants says it, so that all its devices agree. */

type StoredRole = Grant['staff_role'];

export const shopRole = ({ staff_role }: Pick<Grant, 'staff_role'>): ShopRole => staff_role ?? 'external';
export const storedRole = (role: ShopRole): StoredRole => (role === 'external' ? null : role);

/** Undefined where the request leaves it as it is. */
export const readShopRole = (fields: Fields): ShopRole | undefined =>
  fields.has('staff_role') ? fields.oneOf('staff_role', shopRoles, '请选择对方在店里的身份。') : undefined;

/** An account that was shut out has lost its role, too. */
export function presentRole(db: Database, resourceId: Id, accountId: Id): ShopRole {
  const staff_role = db
    .prepare<[Id, Id], StoredRole>(
      `SELECT max(staff_role) FROM grants
       WHERE resource_id = ? AND account_id = ? AND status IN ('active', 'suspended')`,
    )
    .pluck()
    .get(resourceId, accountId);
  return shopRole({ staff_role: staff_role ?? null });
}

/** Within a transaction. A code that was made before brings no earlier choice back. */
export function giveRole(db: Database, resourceId: Id, accountId: Id, role: ShopRole): void {
  const stored = storedRole(role);
  db.prepare(
    `UPDATE grants SET staff_role = ?, version = version + 1
     WHERE resource_id = ? AND account_id = ? AND staff_role IS NOT ?`,
  ).run(stored, resourceId, accountId, stored);
  db.prepare('UPDATE pairing_codes SET staff_role = ? WHERE resource_id = ? AND account_id = ?').run(
    stored,
    resourceId,
    accountId,
  );
}
