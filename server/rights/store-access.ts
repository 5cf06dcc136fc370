import type { Database } from 'better-sqlite3';
import type { FastifyRequest } from 'fastify';
import { type DatabaseChange, headers } from '../../contract/core';
import { foreignGrant, type PermissionCode, staleGrant } from '../../contract/database';
import type { Id } from '../../contract/values';
import { callerOf, signInOf } from '../core/sign-ins';
import { findAccessSession } from '../database/access-sessions';
import { writeChange } from '../database/changes';
import {
  type AccountRights,
  accountRights,
  type Caller,
  findResource,
  findStore,
  firstResource,
  hasPermission,
  type Resource,
} from '../database/grants';
import { replacedText } from '../host/replaced-shop';
import type { Answer, Input, QuestionName } from '../reading/questions';
import { damagedDatabase, invalidInput, notAllowed, notFound, notReady } from '../requests/errors';
import type { StaffCaller } from '../requests/inner-request';

export const missingRight = () => notAllowed('店主没有向您开放此项权限。');

/** A store's database as one account may use it in this request. */
export interface StoreAccess {
  readonly resourceId: Id;
  /**
   * The store's own database, for writes and for what takes a few milliseconds at most. Without `view_cost` its products have
   * no costs, here and in what is asked.
   */
  readonly db: Database;
  readonly accountId: Id;
  readonly deviceName: string;
  readonly isOwner: boolean;
  readonly permissions: readonly PermissionCode[];
  may(permission: PermissionCode): boolean;
  /** Here or on the other network: a device takes its copy of the shop along, and shows of it what is open where it is. */
  mayAnywhere(permission: PermissionCode): boolean;
  /** For everything that may take longer: a reader thread answers, and the others needn't wait. */
  ask<Name extends QuestionName>(question: Name, ...input: Input<Name>): Promise<Answer<Name>>;
  /** Tells the store's other devices; within a transaction it counts only when that is kept. */
  publishChange(kind: DatabaseChange['kind'], barcode?: string): void;
}

/**
 * The store database that a request names, or a refusal. Every route for store data begins with it:
 * `const { db } = requireStoreAccess(request, 'view_products')`.
 */
export function requireStoreAccess(request: FastifyRequest, permission: PermissionCode): StoreAccess {
  const store = storeOf(request);
  if (!store.may(permission)) throw missingRight();
  return store;
}

/** Had they to wait for room, an answer that takes it up could never end. */
const piecesOfAnswers: ReadonlySet<QuestionName> = new Set(['productRows']);

/** For what any device may ask that is connected at all; `may` tells the rest. */
export function storeOf(request: FastifyRequest): StoreAccess {
  const { rights, accountId, deviceId, deviceName } = rightsOfRequest(request);
  requireHost(request, rights.resource);
  const { db: accounts, stores, readers, changes } = request.server.shop;
  const resourceId = rights.resource.id;
  const db = stores.of(resourceId);
  const may = (code: PermissionCode): boolean => rights.permissions.includes(code);
  const mayAnywhere = (code: PermissionCode): boolean =>
    may(code) || hasPermission(accounts, resourceId, { accountId, deviceId }, code);
  const withoutCosts = !may('view_cost');
  return {
    resourceId,
    db: withoutCosts ? stores.withoutCosts(resourceId) : db,
    accountId,
    deviceName,
    isOwner: rights.isOwner,
    permissions: rights.permissions,
    may,
    mayAnywhere,
    ask(question, ...input) {
      const hidesCosts = question === 'productFeed' ? !mayAnywhere('view_cost') : withoutCosts;
      const asked = { path: db.name, withoutCosts: hidesCosts, asker: accountId };
      const answer = () => {
        if (request.raw.socket.destroyed) throw notReady('连接已断开，查询没有进行。');
        return readers.ask(asked, question, ...input);
      };
      return piecesOfAnswers.has(question) ? answer() : request.share.ask(answer);
    },
    publishChange(kind, barcode) {
      const request_id = (header(request, headers.requestId) ?? '').slice(0, longestRequestId);
      writeChange(db, { kind, barcode, mutation: { request_id } });
      changes.announce(resourceId, db);
    },
  };
}

/** The data stand on the store's computer, wherever the request came in. */
export function requireHost({ server: { shop, servedBy } }: FastifyRequest, resource: Resource): void {
  if (servedBy === 'host' && shop.host.lanResourceId !== resource.id)
    throw notAllowed('这台电脑保存的是其他商店的商品数据库。', 'LAN_SESSION_REJECTED');
  if (shop.stores.isDamaged(resource.id)) throw damagedDatabase();
  if (servedBy === 'server' && !shop.host.reaches(resource))
    throw notReady(replacedText(shop, resource) || '门店电脑暂时没有响应，请稍后重试。');
  if (!shop.host.reachesHere(resource)) throw notReady('这台电脑的商品数据库没有响应，请重新启动柏砚数据库主机程序。');
}

/** Kept for every change and sent to every device. */
const longestRequestId = 100;

interface CallerRights extends Caller {
  rights: AccountRights;
  deviceName: string;
}

/**
 * With an access session the request belongs to that session's store; without one (the owner at the store's computer,
 * the plain catalogue of the account) the account's present rights decide.
 */
export function rightsOfRequest(request: FastifyRequest): CallerRights {
  if (request.staff) return rightsOfStaff(request, request.staff);
  const token = header(request, headers.databaseAccess);
  return token ? rightsOfSession(request, token) : rightsOfAccount(request, callerOf(request));
}

/** What the person may do was read for this very request. */
function rightsOfStaff(request: FastifyRequest, staff: StaffCaller): CallerRights {
  const { personId, resourceId, deviceId, deviceName, permissions } = staff;
  const named = namedResource(request) ?? resourceId;
  const resource = findResource(request.server.shop.db, resourceId);
  if (!resource || named !== resourceId) throw notAllowed('您只能使用本店的商品数据库。');
  const rights = { resource, isOwner: false, permissions, permissionVersion: '' };
  return { rights, accountId: personId, deviceId, deviceName };
}

function rightsOfSession(request: FastifyRequest, token: string): CallerRights {
  const { shop, servedBy } = request.server;
  const rejected = servedBy === 'host' ? 'LAN_SESSION_REJECTED' : staleGrant.code;
  const session = findAccessSession(shop, token);
  if (!session) throw notAllowed('商品数据库的授权已过期，请重新连接。', rejected);
  const named = namedResource(request);
  if (named !== undefined && named !== session.resource_id)
    throw notAllowed('当前授权不属于所选的商品数据库。', foreignGrant.code);
  // The store's network carries no sign-in; there the token alone speaks for the account.
  if (request.account && request.account.id !== session.account_id)
    throw notAllowed('当前授权不属于这个账号。', foreignGrant.code);

  const caller = { accountId: session.account_id, deviceId: session.device_id };
  // What comes through the server may come from anywhere, whatever network the session was opened for.
  const rights = accountRights(shop.db, session.resource_id, caller, session.remote || servedBy === 'server');
  if (!rights) throw notAllowed('店主已停止向您开放此商品数据库。');
  if (rights.permissionVersion !== session.permission_version)
    throw notAllowed('商品数据库的权限已更新，请重新连接。', rejected);
  return { rights, ...caller, deviceName: session.device_name };
}

function rightsOfAccount(request: FastifyRequest, caller: Caller): CallerRights {
  const { shop, servedBy } = request.server;
  const resourceId = namedResource(request) ?? firstResource(shop.db, caller);
  if (!resourceId) throw notFound('当前账号还没有可用的商品数据库。');
  const rights = accountRights(shop.db, resourceId, caller, servedBy === 'server');
  if (!rights) throw notAllowed('请先获得店主授权。');
  return { rights, ...caller, deviceName: signInOf(request).device_name };
}

/**
 * The store that a request names in its header; else in the address or the body: `resource_id`, or `store_id` with the store's
 * id or "database:" and this one.
 */
export function namedResource(request: FastifyRequest): Id | undefined {
  const chosen = header(request, headers.databaseResource);
  if (chosen) return chosen;
  const found = [request.params, request.query, request.body].flatMap((source) => {
    if (typeof source !== 'object' || source === null) return [];
    const { resource_id, store_id } = source as { resource_id?: unknown; store_id?: unknown };
    if (typeof resource_id === 'string' && resource_id) return [resource_id];
    if (typeof store_id !== 'string' || !store_id) return [];
    if (store_id.startsWith('database:')) return [store_id.slice('database:'.length)];
    const resource = findStore(request.server.shop.db, store_id);
    if (!resource) throw notFound('没有找到该商店。');
    return [resource.id];
  });
  if (new Set(found).size > 1) throw invalidInput('请求同时指定了不同的商品数据库。', 'resource_id');
  return found[0];
}

export function header(request: FastifyRequest, name: string): string | undefined {
  const value = request.headers[name.toLowerCase()];
  return typeof value === 'string' && value ? value : undefined;
}
