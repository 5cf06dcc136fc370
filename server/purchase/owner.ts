import type { FastifyRequest } from 'fastify';
import { notAllowed } from '../requests/errors';
import { type StoreAccess, storeOf } from '../rights/store-access';

/** What wholesalers ask is the owner's business: staff don't see the pages for it, and get nothing of it here. */
export function requirePurchasing(request: FastifyRequest): StoreAccess {
  const store = storeOf(request);
  if (!store.isOwner) throw notAllowed('采购功能只向店主开放。');
  return store;
}
