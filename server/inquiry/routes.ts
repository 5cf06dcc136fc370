import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { PosProduct } from '../../contract/editor';
import {
  type BarcodeResolution,
  type BatchReadReply,
  type BatchRetailReply,
  catalogSearchModes,
  inquiryPaths,
  longestProductList,
  type ProductCodeReply,
  type ProductMatches,
  type SalesSummaryBatch,
  type SimilarProducts,
} from '../../contract/inquiry';
import type { PurchaseResultRow } from '../../contract/purchase';
import { accountOf } from '../core/sign-ins';
import { invalidInput, notAllowed } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import { productWrite } from '../rights/product-writes';
import { requireStoreAccess } from '../rights/store-access';
import { salesOfProducts } from '../sales/product-sales';
import { catalogueJson, inCategory, listProducts, matching, newestFirst, type Page, stable } from '../store/catalogue';
import { Conditions } from '../store/conditions';
import { readDetailedProducts, readProducts, requireProduct } from '../store/product-records';
import { changeProduct, requireSeenVersion } from '../store/save-product';
import { storeDay } from '../store/store-time';
import { resolveBarcode } from './barcode-resolution';
import { SearchSnapshots } from './search-snapshots';
import { supplierOffers } from './supplier-offers';

export function inquiryRoutes(app: FastifyInstance): void {
  const { shop } = app;
  const snapshots = new SearchSnapshots();

  app.get(
    `${inquiryPaths.barcodeResolution}:code`,
    (request: FastifyRequest<{ Params: { code: string } }>): BarcodeResolution => {
      const { db } = requireStoreAccess(request, 'view_products');
      const { code } = request.params;
      if (!/^\d{1,32}$/.test(code)) throw invalidInput('条码必须是1到32位数字。');
      const product = resolveBarcode(db, code);
      return { found: product !== null, product };
    },
  );

  app.get(inquiryPaths.search, (request, reply) => {
    const { db } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    const mode = query.has('mode') ? query.oneOf('mode', catalogSearchModes) : 'keyword';
    return sendList(
      reply,
      catalogueJson(db, chosen(query, matching(db, queryText(query), mode)), newestFirst, pageOf(query)),
    );
  });

  app.get(inquiryPaths.list, (request, reply) => {
    const { db } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    return sendList(reply, catalogueJson(db, chosen(query), stable, pageOf(query)));
  });

  app.get(inquiryPaths.recent, (request, reply) => {
    const { db } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    return sendList(reply, catalogueJson(db, chosen(query), newestFirst, pageOf(query)));
  });

  app.get(inquiryPaths.product, (request): PosProduct => {
    const { db } = requireStoreAccess(request, 'view_products');
    return requireProduct(db, fieldsOf(request.query).text('barcode'));
  });

  app.get(inquiryPaths.matches, (request): ProductMatches => {
    const { db } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    const mode = query.has('mode') ? query.oneOf('mode', catalogSearchModes) : 'keyword';
    return snapshots.page(
      db,
      query.optionalText('snapshot_id'),
      () => chosen(query, matching(db, queryText(query), mode)),
      pageOf(query),
    );
  });

  app.get(inquiryPaths.productCodes, (request): ProductCodeReply => {
    const { db } = requireStoreAccess(request, 'view_products');
    const itemCode = new Conditions().where(
      'p.gid IN (SELECT gid FROM product_suppliers WHERE item_code = ? COLLATE NOCASE)',
      fieldsOf(request.query).text('code'),
    );
    return { item: listProducts(db, itemCode, newestFirst, { limit: 1, offset: 0 })[0] ?? null };
  });

  app.get(inquiryPaths.similarProducts, (request): SimilarProducts => {
    const { db } = requireStoreAccess(request, 'view_products');
    const linked = matching(db, fieldsOf(request.query).text('code'), 'similar');
    const items = listProducts(db, linked, stable, { limit: longestProductList, offset: 0 }).map((row) => ({
      ...row,
      id: String(row.gid),
    }));
    return { items, total: items.length };
  });

  app.get(inquiryPaths.salesSummaryBatch, (request): SalesSummaryBatch => {
    const { db } = requireStoreAccess(request, 'view_sales');
    const codes = fieldsOf(request.query).text('codes', { max: 4000 }).split(',');
    if (codes.length > 100) throw invalidInput('一次最多查询100个商品的销量。', 'codes');
    return { items: salesOfProducts(db, codes, storeDay(shop.now())) };
  });

  app.get(inquiryPaths.priceSearch, (request): PurchaseResultRow[] => {
    if (!accountOf(request).developer_access) throw notAllowed('当前账号没有供应商价格查询权限。');
    const { db } = requireStoreAccess(request, 'view_products');
    const found = matching(db, queryText(fieldsOf(request.query)), 'keyword');
    return supplierOffers(listProducts(db, found, newestFirst, { limit: 70, offset: 0 }), shop.now());
  });

  app.post(inquiryPaths.batchRead, (request): BatchReadReply => {
    const { db } = requireStoreAccess(request, 'view_products');
    const fields = fieldsOf(request.body);
    const read = fields.flag('include_detail_fields') ? readDetailedProducts : readProducts;
    return { items: read(db, fields.texts('barcodes', 50)) };
  });

  app.put(inquiryPaths.batchRetail, (request): BatchRetailReply => {
    const write = productWrite(request, 'edit_product');
    const items = write.db
      .transaction(() =>
        write.fields.records('items', 50).map((change) => {
          const barcode = change.text('barcode');
          const { cost_price, total_fee_percent, profit_percent, retail_price, expected_updated_at } = change.values;
          const prices = { cost_price, total_fee_percent, profit_percent, retail_price, expected_updated_at };
          const product = requireProduct(write.db, barcode);
          const refusal = `“${product.name}”已在其他设备更新，这一批没有改动任何价格。`;
          requireSeenVersion(product, change.optionalText('expected_updated_at'), refusal);
          const changed = changeProduct(write, barcode, fieldsOf(prices));
          write.access.publishChange('product', barcode);
          return changed;
        }),
      )
      .immediate();
    return { items, saved_count: items.length };
  });
}

const queryText = (query: Fields): string => query.text('q', { min: 0, max: 200 });

const pageOf = (query: Fields): Page => ({
  limit: query.optionalWhole('limit', { min: 1, max: longestProductList }) ?? 50,
  offset: query.optionalWhole('offset', { min: 0 }) ?? 0,
});

const chosen = (query: Fields, filter = new Conditions()): Conditions =>
  inCategory(filter, query.optionalText('category'), query.optionalText('subcategory'));

const sendList = (reply: FastifyReply, list: Buffer): FastifyReply =>
  reply.type('application/json; charset=utf-8').send(list);
