import type { FastifyInstance } from 'fastify';
import { type PromotionDirectory, promotionPaths } from '../../contract/promotions';
import { findResource } from '../database/grants';
import { requireStoreAccess } from '../rights/store-access';
import { promotionRules } from '../store/promotions';

export function promotionRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get(promotionPaths.directory, (request): PromotionDirectory => {
    const { db, resourceId, may } = requireStoreAccess(request, 'view_products');
    return {
      resource_id: resourceId,
      database_fingerprint: findResource(shop.db, resourceId)?.database_fingerprint ?? '',
      can_manage: may('write'),
      items: promotionRules(db),
    };
  });
}
