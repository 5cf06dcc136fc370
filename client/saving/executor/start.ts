import { definite, replayable, transient } from '../queue/failures';
import { createQueue } from '../queue/queue';
import { createExecutor } from './executor';

/** The queue and what it sends with, for scripts that don't belong to the page. */
export function publishSaveQueue(): void {
  window.VarnoProductSaveQueueCore = { createQueue, definite, transient, replayable };
  window.VarnoProductSaveQueueRuntime = { createExecutor };
}
