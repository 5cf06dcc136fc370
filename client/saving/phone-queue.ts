import { areaReady } from '../core/later-areas';
import { provide } from '../core/services';
import type { ProductSaveQueueUI } from './services';

/** Only the phone app keeps saves: there the queue loads with the page, and elsewhere when the page has nothing to do. */

async function productSaveQueue(): Promise<ProductSaveQueueUI | null> {
  if (!window.VarnoAndroid?.saveProductSaveJob) return null;
  // A save that arrives also ends the copy that this area kept of it.
  await areaReady('products-from-copy').catch(() => {});
  // Without it the page saves by itself, as a browser does.
  await areaReady('phone-saves').catch(() => {});
  return window.VarnoProductSaveQueueUI ?? null;
}

export function startPhoneQueue(): void {
  provide({ productSaveQueue });
  void productSaveQueue();
}
