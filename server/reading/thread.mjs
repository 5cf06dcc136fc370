import { workerData } from 'node:worker_threads';

const { module } = workerData;
if (module.endsWith('.ts')) {
  // A thread begins without the loader that reads TypeScript.
  const { tsImport } = await import('tsx/esm/api');
  await tsImport(module, import.meta.url);
} else await import(module);
