/*
 * Works out who is asking for a shop's scale labels and what they may do with them. scaleAccess
 * gathers the store's database, its settings and the rights held; requireScaleRight builds on it
 * and throws a conflict when the one right needed isn't there. requireSettings is a separate step,
 * for callers that can't go on before the shop is set up.
 */
import type { Database } from 'better-sqlite3';
import type { FastifyRequest } from 'fastify';
import { type ScaleLabelRight, scaleLabelRights } from '../../contract/scale-labels';
import type { Id } from '../../contract/values';
import { findAccount } from '../core/accounts';
import { conflict } from '../requests/errors';
import { rightsOfRequest, type StoreAccess, storeOf } from '../rights/store-access';
import { type ScaleSettings, scaleSettings } from '../store/scale-labels/settings';

/** Whoever asks for the labels of a shop, and what the shop has settled about them. */
export interface ScaleAccess extends Pick<StoreAccess, 'resourceId' | 'accountId' | 'ask'> {
  /** To be written too. */
  readonly db: Database;
  readonly storeId: Id;
  readonly deviceId: string;
  readonly rights: readonly ScaleLabelRight[];
  readonly settings: ScaleSettings | undefined;
}

/**
 * Without 'manage': a manager has that one only if the shop's settings grant it.
 */
const ofManagers: readonly ScaleLabelRight[] = ['read', 'scan', 'void'];

export function scaleAccess(request: FastifyRequest): ScaleAccess {
  const { resourceId, accountId, ask } = storeOf(request);
  const { shop } = request.server;
  const db = shop.stores.of(resourceId);
  const settings = scaleSettings(db);
  const { rights, deviceId } = rightsOfRequest(request);
  // Grants are kept by user number, so the account is looked up first. Without settings, or
  // without an entry for that number, nothing is granted.
  const granted = settings?.grants[findAccount(shop.db, accountId)?.user_number ?? ''] ?? [];
  // A right may stand here twice, as when a manager is also granted 'scan'. That does no harm,
  // since the filter below only asks whether it is included.
  const held = [...(rights.grant?.staff_role === 'manager' ? ofManagers : []), ...granted];
  return {
    resourceId,
    accountId,
    ask,
    db,
    storeId: rights.resource.store_id,
    deviceId,
    rights: scaleLabelRights.filter((right) => rights.isOwner || held.includes(right)),
    settings,
  };
}

const withoutRight: Readonly<Record<ScaleLabelRight, string>> = {
  read: '您没有查看标签的权限，请联系店主开通。',
  scan: '您没有登记标签的权限，请联系店主开通。',
  void: '您没有作废标签和处理异常的权限，请联系店主开通。',
  manage: '您没有设置标签的权限，请联系店主开通。',
};

/** For what changes something. No 403: for that, pages drop all that they know of the shop. */
export function requireScaleRight(request: FastifyRequest, right: ScaleLabelRight): ScaleAccess {
  const access = scaleAccess(request);
  if (!access.rights.includes(right)) throw conflict(withoutRight[right], 'SCALE_RIGHT_REQUIRED');
  return access;
}

export function requireSettings({ settings }: ScaleAccess): ScaleSettings {
  if (!settings) throw conflict('本店还没有设置电子秤标签，请先完成设置。', 'NOT_CONFIGURED');
  return settings;
}
