import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Plugin } from 'vitest/config';
import type { TestProject } from 'vitest/node';
import { compileServer, withCompiledThreads } from './compiled-server.ts';

/** Compiles the server's threads for the run. While tests run anew at each change, they are read as they stand. */
export default async function compileThreads({ vitest }: TestProject): Promise<(() => void) | undefined> {
  if (vitest.config.watch) return undefined;
  const folder = mkdtempSync(join(tmpdir(), 'compiled-threads-'));
  process.env.COMPILED_THREADS = folder;
  await compileServer(folder);
  return () => rmSync(folder, { recursive: true, force: true });
}

export const startCompiledThreads: Plugin = {
  name: 'start-compiled-threads',
  enforce: 'pre',
  transform: (source, path) =>
    process.env.COMPILED_THREADS && source.includes('-thread.ts')
      ? withCompiledThreads(source, path, process.env.COMPILED_THREADS)
      : undefined,
};
