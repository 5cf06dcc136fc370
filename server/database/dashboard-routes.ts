/*
 * Builds the start page's data in one reply, and serves the caller's own host status by itself.
 * Two shops run through the reply: the chosen one, which the page shows, and the caller's own,
 * which feeds the host, sync and feature fields. They differ when somebody looks at a shop that
 * was shared with him. Figures, wholesalers and runs are filled in only if the chosen shop is also
 * his and undamaged.
 */
import type { FastifyInstance } from 'fastify';
import { headers } from '../../contract/core';
import {
  type Dashboard,
  type DatabaseHost,
  type DatabaseResource,
  databasePaths,
  type InquiryStore,
} from '../../contract/database';
import { untoldPutBack } from '../account/put-back';
import { accountOf, callerOf } from '../core/sign-ins';
import { userOf } from '../core/users';
import { WholesalerAccounts } from '../purchase/crawler/accounts';
import { Opportunities } from '../purchase/runs/opportunities';
import { latestRun } from '../purchase/runs/run-records';
import { header } from '../rights/store-access';
import type { Shop } from '../shop';
import { hostStatus, legacyConnection, ownHostStatus, storeIdOf, syncStatus } from './host-status';
import { ownResource, resourcesOf } from './resources';

export function dashboardRoutes(app: FastifyInstance, shop: Shop): void {
  // Made once and shared by all requests, unlike the wholesaler accounts below, which are made per
  // request for one shop.
  const opportunities = new Opportunities(shop);

  app.get(databasePaths.dashboard, async (request): Promise<Dashboard> => {
    const resources = resourcesOf(shop, callerOf(request));
    const named = header(request, headers.databaseResource);
    const own = ownResource(shop, resources, named);
    // The header counts only if it names a resource in the caller's list; an unknown or withdrawn
    // id falls back to his own shop.
    const chosen = resources.find(({ id }) => id === named) ?? own;
    // What a shop pays, and could pay elsewhere, is its owner's business. Of a damaged shop there is nothing to tell.
    const owned = chosen?.is_owner && !shop.stores.isDamaged(chosen.id) ? chosen : undefined;
    // An owner's shops are listed whatever their access status. A shared one needs an active grant
    // and at least one read scope: lan_read alone is enough, an active grant with neither is left
    // out.
    const stores = resources
      .filter(({ is_owner, access_status, effective_access_scopes: scopes }) =>
        is_owner ? true : access_status === 'active' && (scopes.lan_read || scopes.remote_read),
      )
      .map((resource) => inquiryStore(shop, resource));
    // Follows own, not chosen: with a shared shop chosen, the summary shows zeros while the host
    // and sync fields may still describe the caller's own computer. Without a shop of his own they
    // are null, and remote_connected is false.
    const host = own ? hostStatus(shop, own) : null;
    const wholesalers = owned && new WholesalerAccounts(shop, owned.id);
    // Devices keep data under it: it stays, whichever shop is chosen.
    const first = ownResource(shop, resources);
    // Where owned is undefined, the lists are empty, latest_run is null and the wholesaler spread
    // adds no fields at all.
    return {
      resource_id: chosen?.id ?? null,
      current_user: userOf(request),
      stores,
      fallback_stores: stores,
      pos_sync: host && own ? syncStatus(host, storeIdOf(shop, own)) : null,
      local_legacy_connection: legacyConnection(request),
      own_database_host: host,
      own_pos_store_id: first ? storeIdOf(shop, first) : null,
      remote_connected: host?.connection_online ?? false,
      features: {
        price_search: true,
        purchase_analysis: own !== undefined,
        purchase_management: own !== undefined,
        supplier_management: own !== undefined,
        tax_invoice_query: true,
      },
      summary: {
        product_count: owned?.product_count ?? 0,
        database: {
          name: owned?.name ?? '',
          product_count: owned?.product_count ?? 0,
          last_sync_at: (owned && host?.completed_at) ?? null,
        },
        legacy_database: { name: '', product_count: 0, last_sync_at: null },
      },
      categories: owned ? shop.stores.summary(owned.id).categories : [],
      counts: owned ? { opportunities: await opportunities.of(owned.id, callerOf(request).accountId) } : {},
      latest_run: (owned && latestRun(shop.stores.of(owned.id), shop.now())) ?? null,
      ...wholesalers?.all(),
      accounts_put_back: untoldPutBack(shop.db, accountOf(request)),
    };
  });

  app.get(databasePaths.ownHost, (request): { host: DatabaseHost | null } => {
    return { host: ownHostStatus(request) };
  });
}

/**
 * Expects a resource that has passed the dashboard's filter: database_access_granted is set to
 * true here without another check.
 */
function inquiryStore(shop: Shop, resource: DatabaseResource): InquiryStore {
  return {
    id: storeIdOf(shop, resource),
    name: resource.shop_name,
    owner_user_id: resource.owner_user_id,
    owner_username: resource.owner_username,
    database_resource_id: resource.id,
    database_access_granted: true,
    database_is_owner: resource.is_owner,
    database_lan_url: resource.lan_url,
    lan_url: resource.lan_url,
    row_count: resource.product_count,
    source_type: resource.is_owner ? 'own' : 'shared',
    can_upload: resource.is_owner,
  };
}
