/*
 * Answers how a page stands to the store's computer: what state this server is in, whether one
 * database is connected, and which addresses and names belong to it. The answers depend on
 * app.servedBy, on the resource that shop.host holds, and on the caller's rights. A refused caller
 * gets an error from the connection route, but blank fields from the network one.
 */
import type { FastifyInstance } from 'fastify';
import { corePaths, type PlatformStatus } from '../../contract/core';
import { databasePaths, type HostConnectionReply, type NetworkInfo } from '../../contract/database';
import type { Id } from '../../contract/values';
import { accountOf, callerOf } from '../core/sign-ins';
import { notAllowed } from '../requests/errors';
import { storeOf } from '../rights/store-access';
import type { Shop } from '../shop';
import { findResource, hasAccess, type Resource, requireResource } from './grants';

/** Whether, and how, a page reaches the computer with the store's database. */
export function connectionRoutes(app: FastifyInstance, shop: Shop): void {
  const atStore = app.servedBy === 'host';

  app.get(corePaths.platformStatus, (): PlatformStatus => {
    if (!atStore) return { mode: 'client' };
    // The id is null while this host has no resource; the answer then depends on pairing alone, as
    // it does for a resource without an owner.
    const resource = shop.host.resourceId === null ? undefined : findResource(shop.db, shop.host.resourceId);
    if (resource?.owner_id) return { mode: 'database_host' };
    return { mode: shop.host.pairing.isPending(shop.now()) ? 'host_pending' : 'devices_closed' };
  });

  app.get<{ Params: { id: Id } }>(`${databasePaths.connections}:id`, (request): HostConnectionReply => {
    const { id } = request.params;
    // Without an account the request is bound to one store by storeOf, so being connected means
    // asking for that same store.
    if (request.account) {
      return { resource_id: id, connected: shop.host.isConnected(app.servedBy, visibleResource(id)) };
    }
    const { resourceId } = storeOf(request);
    return { resource_id: resourceId, connected: resourceId === id };

    function visibleResource(resourceId: Id): Resource {
      const resource = requireResource(shop.db, resourceId);
      if (!hasAccess(shop.db, resourceId, callerOf(request))) throw notAllowed('请先获得店主授权。');
      return resource;
    }
  });

  app.get<{ Querystring: { resource_id?: Id } }>(databasePaths.networkInfo, (request): NetworkInfo => {
    accountOf(request);
    const id = request.query.resource_id ?? shop.host.resourceId;
    const resource = id ? findResource(shop.db, id) : undefined;
    // An unknown id and one without access end alike as undefined, so the reply doesn't tell them
    // apart.
    const known = resource && hasAccess(shop.db, resource.id, callerOf(request)) ? resource : undefined;
    // The local fields describe the computer behind shop.host. A resource with elsewhere set still
    // gives its computer_name, but not these.
    const here = known !== undefined && known.elsewhere === 0;
    return {
      public_url: shop.url,
      local_url: here ? shop.host.url : '',
      client_public_ip: request.ip,
      computer_public_ip: here ? '127.0.0.1' : '',
      computer_network_name: here ? shop.host.network.name : '',
      computer_adapter_name: here ? shop.host.network.adapter : '',
      computer_name: known?.computer_name ?? '',
    };
  });
}
