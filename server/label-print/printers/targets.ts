/*
 * Lists the computer that prints for a store, with its queues. `printsHere` decides whether that
 * is this computer, and `printTargets` asks the print system on that condition alone. Otherwise
 * the store still yields a target, offline and without queues; an unknown id yields no target at
 * all.
 */
import type { PrintTarget } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { findResource } from '../../database/grants';
import type { Shop } from '../../shop';
import { systemQueues } from '../printing/print-system';
import { printQueues } from '../printing/printers';
import { shareLooks } from '../printing/shared-looks';

const queuesFor = shareLooks(systemQueues, 3000);

/** The computer with the store's database; it goes by the database's id. Only at this one can the printers be asked. */
export async function printTargets(shop: Shop, resourceId: Id, accountId: Id): Promise<PrintTarget[]> {
  const resource = findResource(shop.db, resourceId);
  if (!resource) return [];
  const isHere = printsHere(shop, resourceId);
  const queues = isHere ? await printQueues(shop, () => queuesFor(accountId)) : [];
  return [{ id: resource.id, name: resource.computer_name, online: isHere, target_kind: 'WINDOWS_QUEUE', queues }];
}

export function printsHere({ db, host }: Shop, resourceId: Id): boolean {
  const resource = findResource(db, resourceId);
  // For an unknown store the left side is undefined, which is not 0, so the host isn't asked.
  return resource?.elsewhere === 0 && host.reachesHere(resource);
}
