import type { FastifyRequest } from 'fastify';
import { saleClock } from '../../contract/checkout';
import type { Id, Instant } from '../../contract/values';
import { callerOf, signInOf } from '../core/sign-ins';
import { findResource, hasPermission } from '../database/grants';
import { conflict, Refusal } from '../requests/errors';
import { header, namedResource } from '../rights/store-access';
import { type Till, tillAt, tillOf } from './till';

/**
 * A device sends its sales when it can, which may be days after its account has lost the right to sell. What was sold until
 * then is taken: the customers have paid. Nothing else is open to such a till.
 */

/** The till that a sale comes from, whether or not it may still sell. */
export function tillOfSale(request: FastifyRequest): Till {
  try {
    return tillOf(request);
  } catch (error) {
    const ended = error instanceof Refusal && error.status === 403 ? endedTill(request) : undefined;
    if (!ended) throw error;
    return ended;
  }
}

function endedTill(request: FastifyRequest): Till | undefined {
  if (!request.signIn) return undefined;
  const { db } = request.server.shop;
  const resourceId = namedResource(request);
  const resource = resourceId === undefined ? undefined : findResource(db, resourceId);
  const caller = callerOf(request);
  // Who may sell again, and came with an authorization from before, is to fetch a new one.
  if (!resource || hasPermission(db, resource.id, caller, 'checkout_sale')) return undefined;
  const endedAt = db
    .prepare<[Id, Id, string], number | null>(
      `SELECT max(ended_at) FROM ended_tills WHERE resource_id = ? AND account_id = ? AND device_id IN ('', ?)`,
    )
    .pluck()
    .get(resource.id, caller.accountId, caller.deviceId);
  if (!endedAt) return undefined;
  return {
    ...tillAt(request, resource),
    ...caller,
    deviceName: signInOf(request).device_name,
    permissionVersion: '',
    isManager: false,
    endedAt: endedAt + clockError(request),
  };
}

/** Longer than a request is on its way. */
const noticedMs = 60_000;

/** How far the clock that dated the sale is ahead of this one. */
function clockError(request: FastifyRequest): number {
  const error = Date.parse(header(request, saleClock) ?? '') - request.server.shop.now();
  return Math.abs(error) > noticedMs ? error : 0;
}

export function refuseIfSoldLater({ endedAt }: Till, createdAt: Instant): void {
  if (endedAt === undefined || Date.parse(createdAt) <= endedAt) return;
  throw conflict('这笔收银是在收银权限收回之后做的，没有入账。请把单据交给店主核对。', 'SOLD_WITHOUT_RIGHT');
}
