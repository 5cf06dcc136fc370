/*
 * Answers the product editor's requests: the product and its details, sales, price and stock
 * history, price comparisons and the photo. Each handler passes an access check before it reads,
 * directly, through openProduct or through productWrite, and works on the database which that
 * check hands over. The reading and calculating is left to the imported helpers, while the
 * handlers choose the permission, the period and the shape of the answer.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { PermissionCode } from '../../contract/database';
import {
  type ExchangeRatePrice,
  editorPaths,
  type InventoryChanges,
  type PosProduct,
  type PosProductEditorContext,
  type PosProductEditorDetails,
  type PosProductMetadata,
  type PosProductNetDetails,
  type PriceHistory,
  type ProductPhoto,
  type ProductSales,
  productParts,
  productUnknown,
  type RecentSales,
  type ReferencePrice,
  type UnitPricePreview,
} from '../../contract/editor';
import { marketPrices } from '../purchase/sharing/market';
import { agreedShops, pricesIn } from '../purchase/sharing/shelf-prices';
import { notFound } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import { productWrite, saveOnce } from '../rights/product-writes';
import { requireStoreAccess, type StoreAccess } from '../rights/store-access';
import { productSales, recentSales } from '../sales/product-sales';
import { readMetadata } from '../store/metadata';
import { findProduct, requireProduct } from '../store/product-records';
import { purchaseOf } from '../store/purchase';
import { inventoryChanges } from '../store/stock';
import { instantOfMinute, storeDay } from '../store/store-time';
import { bindingGeneration, suppliersOf } from '../store/suppliers/links';
import { labelRegion } from '../store/unit-prices';
import { withoutMargin } from '../store/without-costs';
import { netDetails, readDetails } from './details';
import { readPhoto, savePhoto, withSentPhoto } from './photos';
import { ReadTimes } from './read-times';
import { exchangeRatePrice, inventedMarket, priceHistory, referencePrice, unitPrices } from './reference-prices';

type ProductRequest = FastifyRequest<{ Params: { barcode: string } }>;
/**
 * The entries of productParts are appended straight to this, so each must bring its own separator;
 * otherwise the router would take it for part of the parameter's name.
 */
const productPath = `${editorPaths.product}:barcode`;
/**
 * How far back the stock changes go when the request names no start.
 */
const historyDays = 90;
/** As the page sends it, with what belongs to it. */
const largestPhoto = 4 * 1024 * 1024;

export function editorRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get(editorPaths.status, (request) => {
    requireStoreAccess(request, 'view_products');
    return { connection_online: true, database_online: true };
  });

  // Categories lose their margin for those who may not see costs. The spread makes a new object,
  // so what readMetadata returned isn't altered.
  app.get(editorPaths.metadata, (request): PosProductMetadata => {
    const { db, may } = requireStoreAccess(request, 'view_products');
    const metadata = readMetadata(db);
    return may('view_cost') ? metadata : { ...metadata, categories: metadata.categories.map(withoutMargin) };
  });

  app.get(productPath, (request: ProductRequest): PosProduct => openProduct(request).product);

  // Gathers in one answer what the editor needs to open. The product comes first because each
  // later stage needs the access or the product from it. ReadTimes measures a stage until its
  // function returns, so these reads have to stay synchronous for the times to mean anything.
  app.get(productPath + productParts.editorContext, (request: ProductRequest): PosProductEditorContext => {
    const times = new ReadTimes();
    const { access, product } = times.measure('product_context', () => openProduct(request));
    const { db, resourceId } = access;
    const suppliers = times.measure('assigned_suppliers', () => suppliersOf(db, resourceId, product.barcode));
    const details = times.measure('extension_read', () => readDetails(db, resourceId, product));
    const purchase = times.measure('purchase_context', () => purchaseOf(db, product.gid));
    // Fields are evaluated from top to bottom. The report stands last so that its total also
    // covers bindingGeneration, which belongs to no stage.
    return {
      protocol: 1,
      generation: fieldsOf(request.query).optionalText('generation') ?? '',
      barcode: product.barcode,
      product,
      details,
      resource: resourceId,
      database_resource_id: resourceId,
      status: { state: 'ready' },
      save_ready: access.may('edit_product'),
      permissions: [...access.permissions],
      purchase_context: { state: 'verified', purchase },
      physical_binding_generation: bindingGeneration(suppliers),
      supplier_resource: resourceId,
      assigned_suppliers: suppliers,
      supplier_capabilities: { changes: 1, item_names: 1, catalogs: 2 },
      server_timing: times.report(),
    };
  });

  app.get(
    productPath + productParts.editorDetails,
    (request: ProductRequest): PosProductEditorDetails | PosProductNetDetails => {
      const { access, product } = openProduct(request);
      const details = readDetails(access.db, access.resourceId, product);
      // The details are read in full either way; only the exact value "net" narrows the answer.
      return fieldsOf(request.query).optionalText('scope') === 'net' ? netDetails(details) : details;
    },
  );

  // Asks for view_sales in place of view_products, not in addition to it. The current day is the
  // store's, taken from the shop's clock.
  app.get(productPath + productParts.sales, (request: ProductRequest): ProductSales => {
    const { access, product } = openProduct(request, 'view_sales');
    return productSales(access.db, product.gid, storeDay(shop.now()), fieldsOf(request.query));
  });

  app.get(productPath + productParts.recentSales, (request: ProductRequest): RecentSales => {
    const { access, product } = openProduct(request, 'view_sales');
    return recentSales(access.db, product.gid, product.barcode, storeDay(shop.now()));
  });

  app.get(productPath + productParts.priceHistory, (request: ProductRequest): PriceHistory => {
    const { access, product } = openProduct(request);
    return priceHistory(access.db, product.gid);
  });

  app.get(productPath + productParts.inventoryChanges, (request: ProductRequest): InventoryChanges => {
    const { access, product } = openProduct(request);
    const query = fieldsOf(request.query);
    // Each bound has its own default. Without start_at the period begins 90 × 86,400,000 =
    // 7,776,000,000 ms before now, counted from now even when end_at is given.
    const from = query.has('start_at')
      ? instantOfMinute(query.text('start_at'))
      : shop.now() - historyDays * 86_400_000;
    // The last minute counts too.
    const to = query.has('end_at') ? instantOfMinute(query.text('end_at')) + 59_999 : shop.now();
    // The note tells the reader that stock moved by sales at the till isn't in this list.
    return { items: inventoryChanges(access.db, product.barcode, from, to), notes: ['收银销售引起的库存变化不在此列'] };
  });

  // Compares the dollar rate of the day of the last price change with today's; a product without
  // price history counts from its updated_at.
  app.get(productPath + productParts.exchangeRatePrice, (request: ProductRequest): ExchangeRatePrice => {
    const { access, product } = openProduct(request);
    return exchangeRatePrice(access.db, product, shop.now());
  });

  // Uses findProduct and not openProduct, because a barcode that this shop doesn't carry may still
  // have a price elsewhere.
  app.get(`${editorPaths.referencePrices}:barcode`, (request: ProductRequest): ReferencePrice => {
    const access = requireStoreAccess(request, 'view_products');
    const { barcode } = request.params;
    const product = findProduct(access.db, barcode);
    // Invented prices need a product to start from. With gid 25 and a price of 1000 there are 25 %
    // 11 = 3 of them: 1190, 920 and 1020. If marketPrices adds none, their mean is 1043.33, all
    // lie within a fifth of it, and the reference is 1040.
    const market = [
      ...(product ? inventedMarket(product, shop.now()) : []),
      ...marketPrices(shop, access.resourceId, barcode),
    ];
    // What two owners tell each other isn't meant for their staff.
    const open = access.isOwner ? pricesIn(shop, agreedShops(shop, access.accountId), barcode) : [];
    // A known product without any prices isn't an error: referencePrice then answers null with
    // too_few_samples set.
    if (!product && market.length + open.length === 0) throw notFound('没有找到该商品', productUnknown.code);
    // The two lists stay apart because only the market counts towards the mean and the number of
    // samples; open prices are just listed first among the sources.
    return referencePrice(market, open);
  });

  app.post(`${editorPaths.stores}:store_id/unit-price-preview`, (request): UnitPricePreview => {
    const { db } = requireStoreAccess(request, 'view_products');
    const fields = fieldsOf(request.body);
    const [price, quantity, unit] = ['price', 'net_quantity', 'net_unit'].map((name) => fields.keptText(name, 80));
    // The region comes from the database and not from the request. An empty price or quantity, or
    // one like "1,5", gives the status invalid_net_quantity instead of an error.
    return unitPrices(labelRegion(db), price ?? '', quantity ?? '', unit ?? '');
  });

  app.get(productPath + productParts.photo, (request: ProductRequest): ProductPhoto => {
    const { access, product } = openProduct(request);
    return readPhoto(access.db, readDetails(access.db, access.resourceId, product));
  });

  // Fastify refuses a body above 4,194,304 bytes before this handler runs.
  app.post(productPath + productParts.photo, { bodyLimit: largestPhoto }, (request: ProductRequest): ProductPhoto => {
    const write = productWrite(request, 'edit_product');
    const { barcode } = request.params;
    // At least eight letters, digits, underscores or hyphens, so that a repeated sending can be
    // recognised by its id.
    const id = write.fields.text('request_id', { max: 128, pattern: /^[\w-]{8,}$/ });
    // Whatever changes something stays inside this callback, so that saveOnce decides whether it
    // runs. The change is published after savePhoto, so a photo that fails to save is never
    // announced.
    const saved = saveOnce(write, id, ['photo', barcode], () => {
      const details = readDetails(write.db, write.resourceId, requireProduct(write.db, barcode));
      const photo = savePhoto(write.db, details, write.fields);
      write.access.publishChange('product', barcode);
      return photo;
    });
    // Stands outside the callback because it needs the fields of this very request, next to what
    // saveOnce answered.
    return withSentPhoto(saved, write.fields);
  });
}

/**
 * Checks the permission before it looks for the barcode, so a caller without access is refused
 * before the product is read. A permission passed in replaces the default.
 */
function openProduct(
  request: ProductRequest,
  permission: PermissionCode = 'view_products',
): { access: StoreAccess; product: PosProduct } {
  const access = requireStoreAccess(request, permission);
  return { access, product: requireProduct(access.db, request.params.barcode) };
}
