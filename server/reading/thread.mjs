import { workerData } from 'node:worker_threads';
import { tsImport } from 'tsx/esm/api';

// A thread begins without the loader that reads TypeScript.
await tsImport(workerData.module, import.meta.url);
