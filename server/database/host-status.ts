/*
 * Turns the record of a store database into the status that a device shows, for the current
 * program and for the older one. Both ways in take the caller from the request, obtain a
 * DatabaseResource built for that caller, and pass it through hostStatus; the older form is then
 * derived from that result, so the two agree on whether the host is online. Nothing is written
 * here.
 */
import type { FastifyRequest } from 'fastify';
import { headers } from '../../contract/core';
import type { DatabaseHost, DatabaseResource, PosSyncStatus } from '../../contract/database';
import type { Id } from '../../contract/values';
import { callerOf } from '../core/sign-ins';
import { hostedResource } from '../host/binding';
import { damagedDatabase } from '../requests/errors';
import { header } from '../rights/store-access';
import type { Shop } from '../shop';
import { findResource } from './grants';
import { instant, ownResource, resourceRecord, resourcesOf } from './resources';

/** How the computer with the account's own database is doing. */
export function ownHostStatus(request: FastifyRequest): DatabaseHost | null {
  const { shop } = request.server;
  // The header chooses among owned databases only. If it names one that the caller merely has a
  // grant for, ownResource passes over it.
  const own = ownResource(shop, resourcesOf(shop, callerOf(request)), header(request, headers.databaseResource));
  return own ? hostStatus(shop, own) : null;
}

export function hostStatus(shop: Shop, resource: DatabaseResource): DatabaseHost {
  const now = instant(shop.now());
  // The refusal is built for its text alone and is not thrown. The text is used only while the
  // resource is online; otherwise the replacement text or the no-answer message takes its place.
  const damage = shop.stores.isDamaged(resource.id) ? damagedDatabase().message : null;
  return {
    registered: true,
    online: resource.online,
    connection_online: resource.connection_online,
    ready: resource.connection_online,
    database_verified: resource.connection_online || null,
    computer_name: resource.computer_name,
    database_name: resource.database_name,
    product_count: resource.product_count,
    checked_at: now,
    completed_at: resource.connection_online ? now : (resource.updated_at ?? null),
    error: resource.online ? damage : resource.replaced || '商品数据库电脑没有响应，请确认电脑已开机并已启动柏砚。',
    ...(resource.replaced ? { replaced: resource.replaced } : {}),
  };
}

/** The older program's database, which only a page on the store's computer itself may use without a session. */
export function legacyConnection(request: FastifyRequest): PosSyncStatus | null {
  const { shop, servedBy } = request.server;
  const hosted = servedBy === 'host' ? hostedResource(shop) : undefined;
  // A hosted database that isn't legacy leaves the record undefined, which ends as null below, as
  // does a record the caller holds through a grant.
  const record = hosted?.legacy === 1 ? resourceRecord(shop, hosted.id, callerOf(request)) : undefined;
  return record?.is_owner ? syncStatus(hostStatus(shop, record), storeIdOf(shop, record)) : null;
}

export const storeIdOf = (shop: Shop, resource: DatabaseResource): Id =>
  findResource(shop.db, resource.id)?.store_id ?? resource.id;

/**
 * No progress is tracked: with 120 products, processed and total both read 120.
 */
export function syncStatus(host: DatabaseHost, storeId: string): PosSyncStatus {
  return {
    store_id: storeId,
    configured: true,
    enabled: true,
    connection_online: host.connection_online,
    connection_checked_at: host.checked_at,
    last_completed_at: host.completed_at,
    last_row_count: host.product_count,
    last_error: host.error,
    status: host.online ? 'completed' : 'failed',
    processed: host.product_count,
    total: host.product_count,
    message: '',
    error: host.error ?? '',
  };
}
