import type { FastifyRequest } from 'fastify';
import type { PermissionCode } from '../../contract/database';
import type { Id } from '../../contract/values';
import { findAccount } from '../core/accounts';
import { writeOnce } from '../requests/idempotency';
import { type Fields, fieldsOf } from '../requests/input';
import type { ProductWriter } from '../store/save-product';
import { requireStoreAccess, type StoreAccess } from './store-access';

export interface ProductWrite extends ProductWriter {
  access: StoreAccess;
  fields: Fields;
}

/** The caller, who may do this, and what the request says. */
export function productWrite(request: FastifyRequest, permission: PermissionCode): ProductWrite {
  const access = requireStoreAccess(request, permission);
  const { shop } = request.server;
  return {
    access,
    db: access.db,
    resourceId: access.resourceId,
    operator: {
      name: findAccount(shop.db, access.accountId)?.display_name ?? '',
      device: access.deviceName,
    },
    now: shop.now(),
    fields: fieldsOf(request.body),
  };
}

/**
 * Writes once for each id: the writing, its reply and the news for other devices are kept together before the answer
 * goes out, so that a lost answer is given again. `what` tells two kinds of writes with one body apart.
 */
export function saveOnce<Reply>(write: ProductWrite, id: Id, what: readonly string[], save: () => Reply): Reply {
  return writeOnce(write.db, { id, accountId: write.access.accountId, request: [...what, write.fields.values] }, save);
}
