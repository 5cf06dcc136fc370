/*
 * Serves the two requests of a batch price change: a preview, and the save that refers to it by
 * its id. The preview route sends back the part to be shown and keeps the rest on the server,
 * together with the account and the store. The save route looks that up and writes it, so the
 * prices are not sent a second time. A repeated save is answered from the outcome of the first.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyInstance, FastifyReply } from 'fastify';
import { catalogPaths, mostBatchProducts } from '../../contract/catalog';
import { dollarRate } from '../editor/reference-prices';
import { conflict, invalidInput } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import { sendJson } from '../requests/json-reply';
import { KeptResults } from '../requests/kept-results';
import { productWrite, saveOnce } from '../rights/product-writes';
import { requireStoreAccess } from '../rights/store-access';
import { storeDay } from '../store/store-time';
import { type KeptPreview, saveBatch } from './save-batch';

/** A supplier's whole list. */
const largestImport = 8 * 1024 * 1024;

/** One for both listeners: who loses the way to the store's computer saves over the other. */
const previews = new KeptResults<KeptPreview>({ ms: 2 * 3_600_000, mostForAccount: 5 });

export function batchPriceRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.post(catalogPaths.batchPreview, { bodyLimit: largestImport }, async (request, reply): Promise<FastifyReply> => {
    const { accountId, resourceId, ask } = requireStoreAccess(request, 'batch_price');
    const fields = fieldsOf(request.body);
    requireNumberOfProducts(fields);
    const previewId = randomUUID();
    const rate = dollarRate(storeDay(shop.now()));
    const { preview, ...saving } = await ask('batchPreview', { previewId, resourceId, values: fields.values, rate });
    previews.keep(previewId, { ...saving, accountId, resourceId }, shop.now());
    return sendJson(reply, preview);
  });

  app.post(catalogPaths.batchSave, async (request, reply): Promise<FastifyReply> => {
    const write = productWrite(request, 'batch_price');
    const id = write.fields.text('preview_id', { max: 100 });
    // Stays true unless `saveOnce` runs the callback, which it does not do for an id that was
    // already saved.
    let replayed = true;
    const saved = saveOnce(write, id, ['batch'], () => {
      replayed = false;
      const preview = previews.find(id, write.access, shop.now());
      if (!preview) throw conflict('预览已失效，请返回重新预览。', 'PREVIEW_EXPIRED');
      return saveBatch(write, preview);
    });
    // A refusal throws before this point and leaves the preview for another try, for instance with
    // a confirmation added.
    previews.forget(id);
    return sendJson(reply, await write.access.ask('savedBatch', { ...saved, replayed }));
  });
}

function requireNumberOfProducts(fields: Fields): void {
  const isImport = fields.record('rule').values.mode === 'import';
  // The count is taken without an upper limit, so that too many products meet the message below.
  // An import may name more than that, but not none.
  const count = fields.texts('barcodes', Number.POSITIVE_INFINITY).length;
  if (count === 0) throw invalidInput('请先选择商品。', 'barcodes');
  if (!isImport && count > mostBatchProducts)
    throw invalidInput(`一次最多修改 ${mostBatchProducts} 件商品。`, 'barcodes');
}
