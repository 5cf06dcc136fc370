import { readFile } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import type { Plugin } from 'esbuild';

/**
 * An area that loads later holds its own folders, and those whose names go on from theirs: sales/ and sales-charts/. All
 * else that it imports is lent by the main page, which runs it already: there is one state, one set of services, one copy
 * of everything.
 */
const lent = 'window.VarnoPageModules';

/** Of a later area's folder these two belong to the page, which needs them from the start. */
const isOfThePage = (path: string): boolean => ['pending.ts', 'state.ts'].includes(basename(path));

/** For the bundle of one area; `modules` takes what the page has to lend. */
export function borrow(root: string, folders: readonly string[], modules: Set<string>): Plugin {
  const isIn = (path: string, folder: string): boolean =>
    path.startsWith(folder) && /^(-[\w-]+)?[\\/]/.test(path.slice(folder.length));
  return {
    name: 'borrow',
    setup(build) {
      build.onResolve({ filter: /^\.\.?\// }, async ({ path, resolveDir, kind, pluginData }) => {
        // A package's own files go with it.
        const isOfPackage = /[\\/]node_modules[\\/]/.test(resolveDir);
        if (kind === 'entry-point' || pluginData === borrow || isOfPackage) return undefined;
        const found = await build.resolve(path, { resolveDir, kind, pluginData: borrow });
        const isOwn = folders.some((folder) => isIn(found.path, join(root, folder))) && !isOfThePage(found.path);
        if (found.errors.length > 0 || isOwn) return found;
        return { path: relative(root, found.path).split(sep).join('/'), namespace: 'lent' };
      });
      build.onLoad({ filter: /./, namespace: 'lent' }, ({ path }) => {
        modules.add(path);
        return { contents: `module.exports = ${lent}[${JSON.stringify(path)}];` };
      });
    },
  };
}

/** Matches paths that end so, whichever way the system writes them. */
const endingIn = (...ends: string[]): RegExp => new RegExp(`/(${ends.join('|')})$`.replaceAll('/', '[\\\\/]'));

/** For the main page, whose program begins with `entry`; `folders` are those of all areas that load later. */
export function lend(root: string, entry: string, folders: readonly string[], modules: ReadonlySet<string>): Plugin {
  const names = [...modules].sort();
  const imports = names.map((name, index) => `import * as lent${index} from './${relative(dirname(entry), name)}';`);
  const members = names.map((name, index) => `${JSON.stringify(name)}: lent${index}`);
  return {
    name: 'lend',
    setup(build) {
      build.onLoad({ filter: endingIn(entry) }, async ({ path }) => ({
        contents: `${imports.join('')}${lent} = { ${members} };${await readFile(path, 'utf8')}`,
        loader: 'ts',
      }));
      build.onLoad({ filter: endingIn(...folders.map((folder) => `${folder}(-[\\w-]+)?/.+\\.ts`)) }, ({ path }) => {
        if (isOfThePage(path)) return undefined;
        return { errors: [{ text: `${relative(root, path)} loads later: the page can't import it.` }] };
      });
    },
  };
}
