import type { FastifyRequest } from 'fastify';
import { notAllowed } from '../requests/errors';
import { type StoreAccess, storeOf } from '../rights/store-access';

/** What wholesalers ask is the owner's business. Of his staff only those see it to whom he has opened it on their own page. */
export function requirePurchasing(request: FastifyRequest): StoreAccess {
  const store = storeOf(request);
  if (!store.isOwner && request.staff?.module !== 'purchase_analysis') throw notAllowed('采购功能只向店主开放。');
  return store;
}
