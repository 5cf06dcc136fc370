/*
 * Talks to the page's service workers: finds them, sends each request over a message channel of
 * its own, and checks the shape of the reply. Silence within the time limit becomes null, so
 * callers needn't wait forever.
 */
import type { CacheAuditStatus, ProgramCacheCleanup, ProgramCacheMessage } from '../../../contract/release';
import { isRecord } from '../../core/json-record';

/** It looks through every file of its release first. */
const longestAuditMs = 15_000;
const longestPruneMs = 60_000;

/** Null when the worker doesn't answer in time. */
async function ask(worker: ServiceWorker, message: ProgramCacheMessage, longestMs: number): Promise<unknown> {
  const { port1, port2 } = new MessageChannel();
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    // Whichever comes first settles the promise; a reply after the timeout changes nothing.
    return await new Promise<unknown>((resolve) => {
      timer = setTimeout(() => resolve(null), longestMs);
      // Assigning `onmessage` also starts the port; with `addEventListener` it would need
      // `start()`.
      port1.onmessage = ({ data }) => resolve(data);
      worker.postMessage(message, [port2]);
    });
  } finally {
    clearTimeout(timer);
    port1.close();
  }
}

export async function askCacheAuditStatus(worker: ServiceWorker): Promise<CacheAuditStatus | null> {
  const type = 'VARNO_CACHE_AUDIT_STATUS_V1';
  // A failed request counts as no answer here, whereas `askForPruning` lets it reject for its
  // caller to report.
  const reply = await ask(worker, { type }, longestAuditMs).catch(() => null);
  return isRecord(reply) && reply.type === type ? (reply as unknown as CacheAuditStatus) : null;
}

export async function askForPruning(worker: ServiceWorker): Promise<ProgramCacheCleanup | null> {
  const reply = await ask(worker, { type: 'VARNO_PRUNE_PROGRAM_CACHE' }, longestPruneMs);
  return isRecord(reply) ? (reply as unknown as ProgramCacheCleanup) : null;
}

/** Whoever serves this page, and every worker that was or will be its successor. */
export async function workersOfPage(container: ServiceWorkerContainer): Promise<ServiceWorker[]> {
  const registrations = await container.getRegistrations();
  const all = registrations.flatMap(({ active, waiting, installing }) => [active, waiting, installing]);
  // The controller is usually some registration's active worker too; the set keeps it from being
  // asked twice.
  return [...new Set([container.controller, ...all])].filter((worker) => worker !== null);
}
