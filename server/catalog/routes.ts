import type { FastifyInstance } from 'fastify';
import {
  type BatchPreview,
  type BatchSaveReply,
  type CategoryRecord,
  type CategoryShortcutConfig,
  type CategoryShortcutReply,
  catalogPaths,
  type RecentSimilarCodes,
  type SimilarCodes,
  type UnitCreateReply,
  type UnitList,
} from '../../contract/catalog';
import { tillOf, tillOfManager } from '../checkout/till';
import { writeOnce } from '../requests/idempotency';
import { fieldsOf } from '../requests/input';
import { productWrite, saveOnce } from '../rights/product-writes';
import { requireStoreAccess } from '../rights/store-access';
import { BatchPrices } from './batch-prices';
import { listCategories } from './categories';
import { recentSimilarCodes, similarCodes, useSimilarCode } from './similar-codes';
import { categoryKeys, changeCategoryKeys } from './till-keys';
import { addUnit, listUnits } from './units';

export function catalogRoutes(app: FastifyInstance): void {
  const { shop } = app;
  const batchPrices = new BatchPrices();

  for (const path of [catalogPaths.categories, catalogPaths.posCategories])
    app.get(path, (request): { items: CategoryRecord[] } => ({
      items: listCategories(requireStoreAccess(request, 'view_products').db),
    }));

  app.get(catalogPaths.shortcuts, (request): CategoryShortcutConfig => categoryKeys(tillOf(request)));

  app.put(catalogPaths.shortcuts, (request): CategoryShortcutReply => {
    const till = tillOfManager(request);
    const fields = fieldsOf(request.body);
    const operation_id = fields.text('operation_id', { max: 100 });
    const write = { id: operation_id, accountId: till.accountId, request: ['category keys', fields.values] };
    return writeOnce(till.db, write, () => ({
      ...changeCategoryKeys(till, fields),
      status: 'completed',
      operation_id,
    }));
  });

  app.get(catalogPaths.unitsManage, (request): UnitList => listUnits(requireStoreAccess(request, 'view_products').db));

  app.post(catalogPaths.units, (request): UnitCreateReply => {
    const { db, publishChange } = requireStoreAccess(request, 'edit_product');
    const fields = fieldsOf(request.body);
    const names = {
      name: fields.text('name', { max: 64, message: '请填写单位名称。' }),
      chinese_name: fields.optionalText('chinese_name', { max: 64 }) ?? '',
      spanish_name: fields.optionalText('spanish_name', { max: 64 }) ?? '',
    };
    return db
      .transaction(() => {
        const reply = addUnit(db, names);
        if (reply.created) publishChange('units');
        return reply;
      })
      .immediate();
  });

  app.post(catalogPaths.batchPreview, (request): BatchPreview => {
    const write = productWrite(request, 'batch_price');
    return batchPrices.preview(write, write.access.accountId, write.fields);
  });

  app.post(catalogPaths.batchSave, (request): BatchSaveReply => {
    const write = productWrite(request, 'batch_price');
    let replayed = true;
    const reply = saveOnce(write, write.fields.text('preview_id'), ['batch'], () => {
      replayed = false;
      const saved = batchPrices.save(write, write.access.accountId, write.fields);
      for (const { barcode } of saved.items) write.access.publishChange('product', barcode);
      return saved;
    });
    return { ...reply, replayed };
  });

  app.get(
    catalogPaths.similarCodes,
    (request): SimilarCodes => ({
      items: similarCodes(requireStoreAccess(request, 'view_products').db),
    }),
  );

  app.get(
    catalogPaths.recentSimilarCodes,
    (request): RecentSimilarCodes => ({
      items: recentSimilarCodes(requireStoreAccess(request, 'view_products').db),
    }),
  );

  app.post(catalogPaths.similarCodeUsage, (request): RecentSimilarCodes => {
    const { db } = requireStoreAccess(request, 'edit_product');
    useSimilarCode(db, fieldsOf(request.body).text('code', { max: 128 }), shop.now());
    return { items: recentSimilarCodes(db) };
  });
}
