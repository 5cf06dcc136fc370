/*
 * Lists, counts and changes the barcodes bound to one wholesaler's articles, and finds products to
 * bind, for those who may purchase. The larger searches go through `ask`, while changes are
 * written directly to the store's `db`. Each route that changes bindings calls `renew` after the
 * write, so that offers are renewed from the new bindings and not from the old.
 */
import type { FastifyInstance, FastifyReply } from 'fastify';
import { type BindingProduct, priceListPaths, type SkuBound, type SkuGroup } from '../../../contract/price-lists';
import { purchasePaths, type SkuUnbound } from '../../../contract/purchase';
import { invalidInput, notFound } from '../../requests/errors';
import { fieldsOf, idOf } from '../../requests/input';
import type { StoreAccess } from '../../rights/store-access';
import type { Shop } from '../../shop';
import { requirePurchasing } from '../owner';
import { renewOffers } from '../pdf-lists/offers';
import { bindBarcodes, makePrimary, unbind, unknownBarcodes } from './records';

/** The one wholesaler whose lists name no barcodes. */
const supplier = 'luvik';
const mostBarcodes = 100;

export function bindingRoutes(app: FastifyInstance, shop: Shop): void {
  const path = purchasePaths.skuBindings;
  const renew = ({ db, resourceId }: StoreAccess): void => renewOffers(db, resourceId, supplier, shop.now());

  app.get(path, (request): Promise<SkuGroup[]> => {
    const query = fieldsOf(request.query);
    return requirePurchasing(request).ask('skuGroups', {
      supplier,
      text: query.optionalText('q', { max: 200 }) ?? '',
      offset: query.optionalWhole('offset', { min: 0 }) ?? 0,
      limit: query.optionalWhole('limit', { min: 1, max: 200 }) ?? 11,
    });
  });

  app.get(priceListPaths.skuBindingCount, (request): { total: number } => {
    // Counts articles, not rows: one with three barcodes counts once.
    const count = requirePurchasing(request).db.prepare<[string], number>(
      'SELECT count(DISTINCT sku) FROM sku_bindings WHERE supplier = ?',
    );
    return { total: count.pluck().get(supplier) ?? 0 };
  });

  app.get(priceListPaths.bindingProducts, (request): Promise<BindingProduct[]> => {
    const text = fieldsOf(request.query).text('q', { max: 300, message: '请输入商品名称、规格或 EAN。' });
    return requirePurchasing(request).ask('bindingProducts', text);
  });

  app.post(path, async (request): Promise<SkuBound> => {
    const store = requirePurchasing(request);
    const body = fieldsOf(request.body);
    const sku = body.text('supplier_key', { max: 50, message: '请填写供应商的内部 COD / SKU，最多 50 个字。' });
    // A barcode sent twice is bound once, and counts once in the answer.
    const barcodes = [...new Set(body.texts('barcodes', mostBarcodes))];
    const primary_barcode = body.optionalText('primary_barcode') ?? null;
    if (barcodes.length === 0) throw invalidInput('请至少选择一个 EAN。', 'barcodes');
    // `setPrimary` first clears the old mark, so a barcode that isn't bound would leave the
    // article without a primary one.
    if (primary_barcode !== null && !barcodes.includes(primary_barcode))
      throw invalidInput('主要 EAN 必须是所选的一个。', 'primary_barcode');
    // Only the first unknown one is named, but nothing of the request is bound.
    const [unknown] = unknownBarcodes(store.db, barcodes);
    if (unknown !== undefined) throw notFound(`店里已经没有条码 ${unknown} 的商品，请重新搜索。`);
    // Scored before anything is written, because the transaction in `bindBarcodes` is synchronous
    // and can't wait for an answer.
    const scores = await store.ask('bindingScores', { supplier, sku, barcodes });
    bindBarcodes(store.db, { supplier, sku }, { barcodes, primary_barcode }, scores);
    renew(store);
    // How many were sent, those bound before included, and not how many the article has in all.
    return { bound_count: barcodes.length };
  });

  app.post(`${path}/:id/primary`, (request, reply): FastifyReply => {
    const store = requirePurchasing(request);
    // Nothing comes back for an id that is gone, and then the offers aren't renewed either.
    if (!makePrimary(store.db, idOf(request))) throw notFound('这个条码已经解除绑定，请刷新后再试。');
    renew(store);
    return reply.status(204).send();
  });

  app.delete(`${path}/:id`, (request): SkuUnbound => {
    const store = requirePurchasing(request);
    const unbound = unbind(store.db, idOf(request));
    // Runs for a binding that was already gone too; the answer then says `removed: false`.
    renew(store);
    return unbound;
  });
}
