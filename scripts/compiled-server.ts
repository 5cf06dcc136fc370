import { readFileSync, symlinkSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build, type Plugin } from 'esbuild';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

/**
 * Compiles these files, and whatever the server runs in a thread of its own, into a folder. Tests start hundreds of
 * servers, each with several threads: each would read all its sources anew.
 */
export async function compileServer(folder: string, ...entryPoints: string[]): Promise<void> {
  await build({
    absWorkingDir: root,
    entryPoints: [...entryPoints, 'server/**/*-thread.ts'],
    outbase: root,
    outdir: folder,
    bundle: true,
    splitting: true,
    format: 'esm',
    platform: 'node',
    packages: 'external',
    logLevel: 'warning',
    plugins: [placesOfSources(folder)],
  });
  symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'), 'junction');
}

/** Has a source start the threads that were compiled into the folder. */
export const withCompiledThreads = (source: string, path: string, folder: string): string =>
  source.replace(/new URL\(\s*'([\w./-]+-thread)\.ts',\s*import\.meta\.url,?\s*\)/g, (_, thread: string) => {
    const compiled = join(folder, relative(root, dirname(path)), `${thread}.js`);
    return `new URL(${JSON.stringify(pathToFileURL(compiled).href)})`;
  });

/** Whatever else lies beside a source is found where the source stands. */
const placesOfSources = (folder: string): Plugin => ({
  name: 'places-of-sources',
  setup(build) {
    build.onLoad({ filter: /\.ts$/ }, ({ path }) => {
      const source = readFileSync(path, 'utf8');
      if (!source.includes('import.meta.url')) return undefined;
      const place = JSON.stringify(pathToFileURL(path).href);
      return { contents: withCompiledThreads(source, path, folder).replaceAll('import.meta.url', place), loader: 'ts' };
    });
  },
});
