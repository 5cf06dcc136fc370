import { readFileSync, symlinkSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build, type Plugin } from 'esbuild';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Compiles what `npm start` runs into a folder: each shop that starts there begins at once. */
export async function compileProgram(folder: string): Promise<void> {
  await build({
    absWorkingDir: root,
    entryPoints: ['scripts/start.ts', 'journeys/slow-line.ts', 'server/**/*-thread.ts'],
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

/** A source finds what lies beside it where it stands itself, but for the threads that it starts: they are compiled too. */
const placesOfSources = (folder: string): Plugin => ({
  name: 'places-of-sources',
  setup(build) {
    build.onLoad({ filter: /\.ts$/ }, ({ path }) => {
      const source = readFileSync(path, 'utf8');
      if (!source.includes('import.meta.url')) return undefined;
      const compiled = join(folder, relative(root, dirname(path)));
      const contents = source
        .replace(
          /new URL\('\.\/([\w-]+-thread)\.ts', import\.meta\.url\)/g,
          (_, thread: string) => `new URL(${JSON.stringify(pathToFileURL(join(compiled, `${thread}.js`)).href)})`,
        )
        .replaceAll('import.meta.url', JSON.stringify(pathToFileURL(path).href));
      return { contents, loader: 'ts' };
    });
  },
});
