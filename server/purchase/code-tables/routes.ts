/*
 * Connects the HTTP paths to the code tables: two open ones that hand out published tables, and a
 * GET and a POST for what one shop does with them. The shop's own requests first check the right,
 * then that the page belongs to this store, and only then read the rest. Changes go through act,
 * where refresh compares versions and download, bind, start and continue follow one another. The
 * work of a matching is spread over many continue requests, each in its own transaction.
 */
import type { FastifyInstance } from 'fastify';
import { purchasePaths } from '../../../contract/purchase';
import type {
  CatalogJobReply,
  CatalogMatches,
  CatalogProvider,
  CatalogRefresh,
  CatalogSources,
  PublishedCatalogs,
} from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';
import { conflict, notFound } from '../../requests/errors';
import { type Fields, fieldsOf } from '../../requests/input';
import { requireStoreAccess, type StoreAccess } from '../../rights/store-access';
import type { Shop } from '../../shop';
import { supplierRecord } from '../../store/suppliers/links';
import { continueMatching, lastJob, startMatching } from './matching';
import { matchesOfProduct } from './product-matches';
import { type PublishedTable, publishedTables, readPublishedTable } from './published';
import { bindTable, supplierOfTable } from './table-suppliers';
import { downloadTable, requireTable, storedTables } from './tables';

/** How many products are looked at in one request: nobody else waits for long. */
const mostAtOnce = 20;

/** Suppliers' own tables of item codes: published for every shop, and what one shop does with them. */
export function codeTableRoutes(app: FastifyInstance, shop: Shop): void {
  publicRoutes(app, shop);

  app.get(purchasePaths.supplierCatalogs, async (request): Promise<CatalogSources | CatalogMatches> => {
    const query = fieldsOf(request.query);
    const isMatch = query.oneOf('catalog_action', ['sources', 'match']) === 'match';
    // Whoever edits products may see the matches; the list of tables is only for those who manage
    // suppliers.
    const { db, resourceId } = requireStoreAccess(request, isMatch ? 'view_products' : 'manage_suppliers');
    requireSameStore(resourceId, query);
    // Answers from the stored tables alone, without reading the published list.
    if (isMatch) return matchesOfProduct(db, resourceId, query.text('barcode', { max: 32 }));
    const providers = providersOf({ db, resourceId }, await publishedTables(shop));
    return { resource: resourceId, preserve_product_time: 1, providers };
  });

  app.post(
    purchasePaths.supplierCatalogs,
    async (request): Promise<{ resource: Id } | CatalogRefresh | CatalogJobReply> => {
      const access = requireStoreAccess(request, 'manage_suppliers');
      const body = fieldsOf(request.body);
      requireSameStore(access.resourceId, body);
      // Actions with nothing to tell return {}, so their reply is just the resource.
      return { resource: access.resourceId, ...(await act(shop, access, body)) };
    },
  );
}

function publicRoutes(app: FastifyInstance, shop: Shop): void {
  app.get(purchasePaths.publishedCatalogs, async (): Promise<PublishedCatalogs> => {
    const tables = await publishedTables(shop);
    // The digest is part of the address, so a link stands for one exact version.
    const urlOf = ({ id, sha256 }: PublishedTable): string =>
      `${shop.url}${purchasePaths.publishedCatalog}?${new URLSearchParams({ provider_id: id, sha256 })}`;
    const providers = tables.map((table) => ({ ...table, url: urlOf(table) }));
    return { schema_version: 1, status: 'published', providers };
  });

  app.get(purchasePaths.publishedCatalog, async (request, reply) => {
    const query = fieldsOf(request.query);
    const [id, sha256] = [query.text('provider_id'), query.text('sha256')];
    // Id and digest must both agree: after a new version is published, an old link finds nothing
    // instead of other contents.
    const table = (await publishedTables(shop)).find((each) => each.id === id && each.sha256 === sha256);
    if (!table) throw notFound('没有这份码表。');
    return reply.type('application/x-ndjson; charset=utf-8').send(await readPublishedTable(shop, table));
  });
}

/** The page was opened for another shop. */
function requireSameStore(resourceId: Id, fields: Fields): void {
  if (fields.text('resource') !== resourceId) throw conflict('商品数据库已切换，请重新打开供应商列表。');
}

type Reply = Omit<CatalogRefresh, 'resource'> | Omit<CatalogJobReply, 'resource'> | object;

async function act(shop: Shop, access: StoreAccess, body: Fields): Promise<Reply> {
  const { db, resourceId, publishChange } = access;
  // Reading files and downloading are awaited outside the transactions, since those of
  // better-sqlite3 must be synchronous. immediate() takes the write lock at the start, so nobody
  // else can write between what is read and what is written.
  switch (body.oneOf('catalog_action', ['refresh', 'download', 'bind', 'start', 'continue'])) {
    case 'refresh': {
      const providers = providersOf(access, await publishedTables(shop));
      return { has_updates: providers.some(hasUpdate) };
    }
    case 'download': {
      const id = body.text('provider_id');
      const table = (await publishedTables(shop)).find((each) => each.id === id);
      if (!table) throw notFound('这份码表已经不再提供下载。');
      await downloadTable(db, shop, table);
      return {};
    }
    case 'bind':
      db.transaction(() => {
        // A target that wasn't sent is passed on as undefined, and bindTable decides what that
        // means.
        const target = body.has('target') ? body.record('target') : undefined;
        bindTable(db, resourceId, requireTable(db, body.text('provider_id')), target);
        publishChange('suppliers');
      }).immediate();
      return {};
    case 'start':
      // The old matching, the new one and its queue change together: a failure halfway leaves the
      // previous matching in place.
      return db.transaction(() => startMatching(db, resourceId, body.text('provider_id'))).immediate();
    case 'continue': {
      const limit = body.whole('limit', { min: 1, max: mostAtOnce });
      return db
        .transaction(() => {
          const job = continueMatching(db, resourceId, body.text('job_id'), limit);
          // Announced when the queue is empty, not after each batch: 45 products in steps of 20
          // stand at 20, 40 and 45, and only the third step tells the others.
          if (job.state === 'completed') publishChange('product');
          return job;
        })
        .immediate();
    }
  }
}

/**
 * Versions are compared for being different, not for being later, so going back to an older one is
 * an update too. A table that is no longer offered has an empty published version, which must not
 * count as one.
 */
const hasUpdate = ({ downloaded, available, published_version, downloaded_version }: CatalogProvider): boolean =>
  downloaded && available && published_version !== downloaded_version;

/** The published tables, and those that the shop has although they are no longer published. */
function providersOf(
  { db, resourceId }: Pick<StoreAccess, 'db' | 'resourceId'>,
  published: readonly PublishedTable[],
): CatalogProvider[] {
  const stored = new Map(storedTables(db).map((table) => [table.provider_id, table]));
  const offered = new Map(published.map((table) => [table.id, table]));
  // Published tables come first, in the order of their list, then those that only the shop still
  // has. The set keeps one entry for a table in both.
  return [...new Set([...offered.keys(), ...stored.keys()])].map((id) => {
    const [table, offer] = [stored.get(id), offered.get(id)];
    const supplier = supplierOfTable(db, id);
    // The offer goes before the stored table, so name and date are those of the newest version,
    // even before it is downloaded. The date is the front of the version: 2026-10-18.1 gives
    // 2026-10-18.
    const version = (offer ?? table)?.version ?? '';
    return {
      id,
      name: (offer ?? table)?.name ?? id,
      published_version: offer?.version ?? '',
      downloaded_version: table?.version ?? '',
      downloaded: table !== undefined,
      available: offer !== undefined,
      catalog_updated_at: version.slice(0, 10),
      catalog_schema_version: 2,
      matchable_count: table?.matchable_count ?? 0,
      packaging_count: table?.packaging_count ?? 0,
      pending_review_count: table?.pending_review_count ?? 0,
      supplier: supplier ? supplierRecord(resourceId, supplier) : null,
      job: lastJob(db, resourceId, id),
    };
  });
}
