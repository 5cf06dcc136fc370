import { type ResourceLimits, Worker } from 'node:worker_threads';

/** Runs a module of the server in a thread of its own; it finds `data` in its `workerData`. */
export const startThread = (module: URL, data?: unknown, resourceLimits?: ResourceLimits): Worker =>
  new Worker(new URL('./thread.mjs', import.meta.url), {
    execArgv: [],
    workerData: { module: module.href, data },
    resourceLimits,
  });
