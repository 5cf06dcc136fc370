/*
 * Offers the report and the deletion over HTTP, and lets in just the owner of the hosted database
 * at the computer that keeps it. Both routes ask ownComputer first, then hand over to the same
 * StorageScans.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { localStoragePaths, type StorageDeletionReply, type StorageReport } from '../../contract/local-storage';
import { accountOf } from '../core/sign-ins';
import type { Resource } from '../database/grants';
import { hostedResource } from '../host/binding';
import { invalidInput, notAllowed } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { StorageScans } from './scans';

/** The room that the product takes on the store's computer: its owner sees it, and frees some of it, at its own page. */
export function localStorageRoutes(app: FastifyInstance, shop: Shop): void {
  // Shared by both routes, because a deletion refers to the scan that a report has left there.
  const scans = new StorageScans(shop);

  app.get(localStoragePaths.report, (request): Promise<StorageReport> => {
    return scans.report(ownComputer(request), accountOf(request).id);
  });

  app.post(localStoragePaths.deletion, (request): Promise<StorageDeletionReply> => {
    // Called for its refusal alone; the resource isn't needed here.
    ownComputer(request);
    const fields = fieldsOf(request.body);
    // Must be the value true: the text 'true' or 1 is refused.
    if (fields.values.confirmed !== true) throw invalidInput('请先确认要删除的文件', 'confirmed');
    const ids = fields.texts('ids');
    if (ids.length === 0) throw invalidInput('请选择要删除的文件', 'ids');
    return scans.delete(fields.text('scan_id', { max: 80 }), ids, accountOf(request).id);
  });

  // Place first, then person: even the owner is refused through another server than the host's.
  // Without a hosted resource nobody is let in.
  function ownComputer(request: FastifyRequest): Resource {
    const account = accountOf(request);
    if (app.servedBy !== 'host') throw notAllowed('请在存放商品数据库的电脑上查看存储空间');
    const resource = hostedResource(shop);
    if (!resource || resource.owner_id !== account.id) throw notAllowed('只有这台电脑的店主可以查看存储空间');
    return resource;
  }
}
