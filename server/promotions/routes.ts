/*
 * Serves the promotion activities of a store: one route lists them, the others create, change and
 * delete. A write first passes requireWriter, which settles the right and the database, and then
 * reads, stores and announces the activity. Creating and changing run through saveActivity, so
 * that a repeated request gets its earlier answer; deleting has a transaction of its own.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { type PromotionDirectory, type PromotionRule, promotionCodes, promotionPaths } from '../../contract/promotions';
import type { Id } from '../../contract/values';
import { findResource } from '../database/grants';
import { conflict, notAllowed } from '../requests/errors';
import { writeOnce } from '../requests/idempotency';
import { type Fields, fieldsOf } from '../requests/input';
import { requireStoreAccess, type StoreAccess, storeOf } from '../rights/store-access';
import { promotionRules } from '../store/promotions';
import { changeActivity, createActivity, deleteActivity, lastDayOfRule, type WrittenActivity } from './activities';
import { readActivity } from './activity-input';

export function promotionRoutes(app: FastifyInstance): void {
  const { shop } = app;
  const existingRule = `${promotionPaths.rules}/:id`;

  // Needs only the right to view products. The ids sent along are what a later write must send
  // back.
  app.get(promotionPaths.directory, (request): PromotionDirectory => {
    const { db, resourceId, may } = requireStoreAccess(request, 'view_products');
    return {
      resource_id: resourceId,
      database_fingerprint: findResource(shop.db, resourceId)?.database_fingerprint ?? '',
      can_manage: may('write'),
      items: promotionRules(db),
    };
  });

  app.post(promotionPaths.rules, (request): PromotionRule => {
    const { store, fields } = requireWriter(request);
    // The fields are read inside the callback, so a repeated request isn't checked against today's
    // date again.
    return saveActivity(store, fields, '', () => createActivity(store.db, readActivity(fields, shop.now())));
  });

  app.put<{ Params: { id: Id } }>(existingRule, (request): PromotionRule => {
    const { store, fields } = requireWriter(request);
    const { id } = request.params;
    // The rule's present last day goes into the reading, so that an activity already running
    // longer than a new one may can keep its end.
    return saveActivity(store, fields, id, () =>
      changeActivity(store.db, id, readActivity(fields, shop.now(), lastDayOfRule(store.db, id)), fields),
    );
  });

  app.delete<{ Params: { id: Id } }>(existingRule, (request, reply) => {
    const { store, fields } = requireWriter(request);
    // An immediate transaction takes the write lock before anything is read, so no other writer
    // can come between check and deletion. If announcing fails, the deletion is undone too.
    store.db.transaction(() => announce(store, deleteActivity(store.db, request.params.id, fields))).immediate();
    return reply.code(204).send();
  });

  /** Who may write, to the database that he read the activities from. */
  function requireWriter(request: FastifyRequest): { store: StoreAccess; fields: Fields } {
    const store = storeOf(request);
    if (!store.may('write')) throw notAllowed('当前设备没有修改门店促销的权限。', promotionCodes.noPermission);
    const fields = fieldsOf(request.body);
    const { database_fingerprint } = findResource(shop.db, store.resourceId) ?? {};
    // Both must match. Rule ids and revisions read from another database would mean nothing here.
    if (fields.text('resource_id') !== store.resourceId || fields.text('database_fingerprint') !== database_fingerprint)
      throw conflict('门店的商品数据库已更换，请关闭后重新打开活动。', 'DATABASE_CHANGED');
    return { store, fields };
  }
}

/** What was stored already is answered again, even when it could no longer be filled in like that today. */
function saveActivity(store: StoreAccess, fields: Fields, id: Id, save: () => WrittenActivity): PromotionRule {
  const { db, accountId } = store;
  const request = ['promotion', id, fields.values];
  // Storing and announcing share this callback, so a repetition announces nothing a second time.
  return writeOnce(db, { id: fields.text('request_id', { max: 100 }), accountId, request }, () => {
    const { rule, barcodes } = save();
    announce(store, barcodes);
    return rule;
  });
}

/** An offer on whole purchases concerns every product, and so names none. */
function announce({ publishChange }: StoreAccess, barcodes: readonly string[]): void {
  // The list is empty for whole purchases; one change without a barcode goes out, and the loop
  // below does nothing.
  if (barcodes.length === 0) publishChange('promotions');
  for (const barcode of barcodes) publishChange('promotions', barcode);
}
