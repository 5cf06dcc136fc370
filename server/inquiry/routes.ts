/*
 * Registers the endpoints that look up products, sales and supplier prices, save a batch of prices
 * and read barcodes from pictures. A handler settles the rights first, then turns the query or
 * body into checked values with the small functions at the end. Short lookups use `db` directly,
 * while searches and lists go through `ask` and mostly come back as finished JSON bytes. Price
 * changes run through `saveOnce`, and pictures go to `codesIn` under the account's id.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { isBarcode } from '../../client/core/values/barcode';
import type { PosProduct } from '../../contract/editor';
import {
  type BarcodeResolution,
  type BatchReadReply,
  type BatchRetailReply,
  type CatalogOrder,
  catalogSearchModes,
  catalogSortFields,
  type FrameDecodeReply,
  inquiryPaths,
  longestProductList,
  longestProductPage,
  mostProductsAtOnce,
  type ProductCodeReply,
  type SalesSummaryBatch,
} from '../../contract/inquiry';
import type { PurchaseResultRow } from '../../contract/purchase';
import { accountOf } from '../core/sign-ins';
import { invalidInput, notAllowed } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import { sendJson, sendLists } from '../requests/json-reply';
import { type ProductWrite, productWrite, saveOnce } from '../rights/product-writes';
import { requireStoreAccess, rightsOfRequest, type StoreAccess } from '../rights/store-access';
import type { CatalogueSearch, Page } from '../store/catalogue';
import type { ChosenCategories } from '../store/named-categories';
import { readDetailedProducts, readProducts, requireProduct } from '../store/product-records';
import { changeProduct, requireSeenVersion } from '../store/save-product';
import { storeDay } from '../store/store-time';
import { resolveBarcode } from './barcode-resolution';
import { codesIn } from './frames';
import { SearchSnapshots } from './search-snapshots';

export function inquiryRoutes(app: FastifyInstance): void {
  const { shop } = app;
  // One store for all requests to this app: a later page finds its snapshot only in the instance
  // that kept it.
  const snapshots = new SearchSnapshots();

  app.get(
    `${inquiryPaths.barcodeResolution}:code`,
    (request: FastifyRequest<{ Params: { code: string } }>): BarcodeResolution => {
      const { db } = requireStoreAccess(request, 'view_products');
      const { code } = request.params;
      if (!isBarcode(code)) throw invalidInput('条码必须是1到32位数字。');
      const product = resolveBarcode(db, code);
      return { found: product !== null, product };
    },
  );

  app.get(inquiryPaths.search, async (request, reply) => {
    const { ask } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    return sendJson(reply, await searchPage(ask, searchOf(query), pageOf(query)));
  });

  app.get(inquiryPaths.list, async (request, reply) => {
    const { ask } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    // The numbers of the whole list are settled here, before the first row is sent, so products
    // saved meanwhile can't shift the pieces against each other.
    const gids = await ask('productsListed', {
      categories: categoriesOf(query),
      page: pageOf(query, longestProductList),
    });
    return sendLists(reply, rowsInPieces(ask, gids));
  });

  app.get(inquiryPaths.recent, async (request, reply) => {
    const { ask } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    // No text and no mode, so nothing is left out but by category; the order is up to the query.
    const search = { ...categoriesOf(query), order: orderOf(query) };
    return sendJson(reply, await searchPage(ask, search, pageOf(query)));
  });

  app.get(inquiryPaths.product, (request): PosProduct => {
    const { db } = requireStoreAccess(request, 'view_products');
    return requireProduct(db, fieldsOf(request.query).text('barcode'));
  });

  app.get(inquiryPaths.matches, async (request, reply) => {
    const access = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    // Without a `snapshot_id` the search is run and kept; with one its result is used and the
    // search fields no longer decide what is found.
    const asked = { id: query.optionalText('snapshot_id'), search: searchOf(query), page: pageOf(query) };
    return sendJson(reply, await snapshots.page(access, asked, shop.now()));
  });

  app.get(
    inquiryPaths.productCodes,
    (request): Promise<ProductCodeReply> =>
      requireStoreAccess(request, 'view_products').ask('productOfItemCode', fieldsOf(request.query).text('code')),
  );

  app.get(inquiryPaths.similarProducts, async (request, reply) => {
    const { ask } = requireStoreAccess(request, 'view_products');
    return sendJson(reply, await ask('similarProducts', fieldsOf(request.query).text('code')));
  });

  app.get(inquiryPaths.salesSummaryBatch, async (request): Promise<SalesSummaryBatch> => {
    const { ask } = requireStoreAccess(request, 'view_sales');
    // A hundred codes of thirteen digits take 1,399 characters with their commas, so the number of
    // codes is normally the limit that counts, not the length.
    const barcodes = fieldsOf(request.query).text('codes', { max: 4000 }).split(',');
    if (barcodes.length > 100) throw invalidInput('一次最多查询100个商品的销量。', 'codes');
    return { items: await ask('salesOfProducts', { barcodes, today: storeDay(shop.now()) }) };
  });

  app.get(inquiryPaths.priceSearch, (request): Promise<PurchaseResultRow[]> => {
    // Both are needed: developer access of the account and, after it, the right to view products
    // in the store.
    if (!accountOf(request).developer_access) throw notAllowed('当前账号没有供应商价格查询权限。');
    const { ask } = requireStoreAccess(request, 'view_products');
    return ask('supplierOffers', { text: queryText(fieldsOf(request.query)), now: shop.now() });
  });

  app.post(inquiryPaths.batchRead, (request): BatchReadReply => {
    const { db } = requireStoreAccess(request, 'view_products');
    const fields = fieldsOf(request.body);
    // Both readers take the same barcodes; the flag only decides which one is called.
    const read = fields.flag('include_detail_fields') ? readDetailedProducts : readProducts;
    return { items: read(db, fields.texts('barcodes', mostProductsAtOnce)) };
  });

  app.put(inquiryPaths.batchRetail, (request): BatchRetailReply => {
    const write = productWrite(request, 'edit_product');
    // Pages of earlier releases don't name their request.
    const id = write.fields.optionalText('request_id', { max: 200 }) ?? randomUUID();
    // All items are changed inside this one callback, because the refusal in `changePrices` tells
    // the user that no price of the batch was changed.
    return saveOnce(write, id, ['batch-retail'], () => {
      const items = write.fields.records('items', mostProductsAtOnce).map((change) => changePrices(write, change));
      return { items, saved_count: items.length };
    });
  });

  app.post(inquiryPaths.decodeFrame, async (request): Promise<FrameDecodeReply> => {
    // Phones go on scanning while the store's computer is away: they have a copy of its products.
    const { rights, accountId } = rightsOfRequest(request);
    // Looks at the permission alone and opens no store, which is why `requireStoreAccess` is not
    // used here.
    if (!rights.permissions.includes('view_products')) throw notAllowed();
    const image = await request.file();
    if (!image) throw invalidInput('请提交一张图片。', 'image');
    // The account's id decides whose waiting pictures this one is counted with. A picture that is
    // refused throws, while one that merely shows no code ends as `found: false`.
    const detections = await codesIn(accountId, await image.toBuffer());
    return { found: detections.length > 0, detections };
  });
}

function changePrices(write: ProductWrite, change: Fields): PosProduct {
  const barcode = change.text('barcode');
  // Only these five fields are passed on, so an item that also carries a name, say, can't rename
  // the product.
  const { cost_price, total_fee_percent, profit_percent, retail_price, expected_updated_at } = change.values;
  const prices = { cost_price, total_fee_percent, profit_percent, retail_price, expected_updated_at };
  const product = requireProduct(write.db, barcode);
  const refusal = `“${product.name}”已在其他设备更新，这一批没有改动任何价格。`;
  // Comes before the change and brings its own message, which names the product: in a batch the
  // user couldn't tell otherwise which one was outdated.
  requireSeenVersion(product, change.optionalText('expected_updated_at'), refusal);
  const changed = changeProduct(write, barcode, fieldsOf(prices));
  // Reached only when the change went through, and once for each product of the batch.
  write.access.publishChange('product', barcode);
  return changed;
}

const queryText = (query: Fields): string => query.text('q', { min: 0, max: 200 });

/**
 * A query without numbers gets the first 50 rows. The whole list passes a higher `longest`; the
 * offset has no upper limit, and one behind the end just leaves the page empty.
 */
const pageOf = (query: Fields, longest = longestProductPage): Page => ({
  limit: query.optionalWhole('limit', { min: 1, max: longest }) ?? 50,
  offset: query.optionalWhole('offset', { min: 0 }) ?? 0,
});

const categoriesOf = (query: Fields): ChosenCategories => ({
  category: query.optionalText('category'),
  subcategory: query.optionalText('subcategory'),
});

/**
 * A missing mode means keyword, but one that is given has to be among the known modes.
 */
const searchOf = (query: Fields): CatalogueSearch => ({
  text: queryText(query),
  mode: query.has('mode') ? query.oneOf('mode', catalogSearchModes) : 'keyword',
  order: orderOf(query),
  ...categoriesOf(query),
});

/**
 * The direction and language are read only along with `sort`. The language is a bare code of two
 * or three small letters: "es" fits, "es-AR" doesn't.
 */
const orderOf = (query: Fields): CatalogOrder | undefined =>
  query.has('sort')
    ? {
        sort: query.oneOf('sort', catalogSortFields),
        direction: query.oneOf('direction', ['asc', 'desc']),
        language: query.optionalText('language', { pattern: /^[a-z]{2,3}$/ }),
      }
    : undefined;

/**
 * Both questions take the same input and give the same kind of answer; the name asked for marks
 * the search as costly or not.
 */
const searchPage = (ask: StoreAccess['ask'], search: CatalogueSearch, page: Page): Promise<Uint8Array> =>
  ask(search.order ? 'productSearchInOrder' : 'productSearch', { search, page });

/** Others have their turn between the pieces. */
const pieceSize = 1000;

/**
 * For 2,500 numbers it asks three times, for 1,000, 1,000 and 500, and for none it doesn't ask at
 * all. The next piece is asked for only when the reader of the generator wants it.
 */
async function* rowsInPieces(ask: StoreAccess['ask'], gids: readonly number[]): AsyncGenerator<Uint8Array> {
  for (let start = 0; start < gids.length; start += pieceSize)
    yield await ask('productRows', gids.slice(start, start + pieceSize));
}
