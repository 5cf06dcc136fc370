import { mountCacheAudit } from './block';
import { mountProgramCachePrune } from './prune';

/** The releases of the program on this device: part of the storage report, once that is on the page. */
export function startProgramCacheAudit(): void {
  mountCacheAudit();
  mountProgramCachePrune();
}
