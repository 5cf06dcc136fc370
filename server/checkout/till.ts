import type { Database } from 'better-sqlite3';
import type { FastifyRequest } from 'fastify';
import { shopReplaced } from '../../contract/checkout';
import type { Id } from '../../contract/values';
import type { Resource } from '../database/grants';
import { replacedText } from '../host/replaced-shop';
import { conflict, notAllowed } from '../requests/errors';
import { requireHost, rightsOfRequest } from '../rights/store-access';

export const wayToPresentShop = '请在“系统设置 · 数据库”改用现在的商店；列表里没有它时，请店主重新授权。';

/** A device that sells, under the account that is signed in at it. */
export interface Till {
  readonly resourceId: Id;
  readonly storeId: Id;
  /**
   * All of the store, with its costs: what a sale earned is written down whoever sold, and never sent to a till. Tills go
   * on selling while the store's computer is away: the server takes what they send, and enters it there later.
   */
  readonly db: Database;
  readonly accountId: Id;
  readonly deviceId: Id;
  readonly deviceName: string;
  readonly permissionVersion: string;
  /** Owner and managers: they sell without a shift, and look after the cashiers. */
  readonly isManager: boolean;
  /** Whether the server reaches the store's computer now. */
  readonly isConnected: boolean;
  /** Says so when that computer serves another shop by now; else empty. */
  readonly replaced: string;
  /** By its own clock; only of one that may not sell any more. */
  readonly endedAt?: number;
}

/** The till that a request comes from, or a refusal. Products and sales reports are for `requireStoreAccess`. */
export function tillOf(request: FastifyRequest): Till {
  const { rights, accountId, deviceId, deviceName } = rightsOfRequest(request);
  if (!rights.permissions.includes('checkout_sale')) throw notAllowed('当前账号没有收银权限，请联系店主开通。');
  return {
    ...tillAt(request, rights.resource),
    accountId,
    deviceId,
    deviceName,
    permissionVersion: rights.permissionVersion,
    isManager: rights.isOwner || rights.grant?.staff_role === 'manager',
  };
}

/** The store of a till, whoever asks. */
export function tillAt(
  request: FastifyRequest,
  resource: Resource,
): Pick<Till, 'resourceId' | 'storeId' | 'db' | 'isConnected' | 'replaced'> {
  const { shop, servedBy } = request.server;
  if (servedBy === 'host') requireHost(request, resource);
  return {
    resourceId: resource.id,
    storeId: resource.store_id,
    db: shop.stores.of(resource.id),
    isConnected: shop.host.isConnected(servedBy, resource),
    replaced: replacedText(shop, resource),
  };
}

/** The till that is about to take money: what it sells must reach the books of somebody. */
export function tillForPayment(request: FastifyRequest): Till {
  const replaced = replacedText(request.server.shop, rightsOfRequest(request).rights.resource);
  if (replaced) throw conflict(replaced + wayToPresentShop, shopReplaced);
  return tillOf(request);
}

export function tillOfManager(request: FastifyRequest): Till {
  const till = tillOf(request);
  if (!till.isManager) throw notAllowed('只有店主和店长可以管理收银员。');
  return till;
}

/** A setting of the store's tills; undefined until somebody has chosen. */
export function readTillSetting<Value>(db: Database, name: string): Value | undefined {
  const value = db.prepare<[string], string>('SELECT value FROM till_settings WHERE name = ?').pluck().get(name);
  return value === undefined ? undefined : (JSON.parse(value) as Value);
}

export function writeTillSetting(db: Database, name: string, value: unknown): void {
  db.prepare('INSERT OR REPLACE INTO till_settings (name, value) VALUES (?, ?)').run(name, JSON.stringify(value));
}
