/*
 * Bundles a tiny page and a tiny later area with esbuild and the two plugins, and checks what
 * crosses between them. One test runs both bundles in a single VM context and compares the state
 * they leave; the other expects the build to fail when the page imports a later file. Before each
 * test `root` becomes a fresh folder, which `files` writes to and `bundle` builds in.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { createContext, runInContext } from 'node:vm';
import { build, type Plugin } from 'esbuild';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { borrow, lend } from './later-areas.ts';

let root = '';
const files = (texts: Record<string, string>): void => {
  for (const [name, text] of Object.entries(texts)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
};

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'areas-'));
  files({
    'core/state.ts': 'export const state = { sold: 0 };',
    'sales/pending.ts': 'export const answers: string[] = [];',
    'sales/till.ts': 'export const price = 7;',
    'sales-offers/half.ts': 'export const half = (price: number) => price / 2;',
    'tills/rest.ts': 'export const rest = 1;',
    'sales/start.ts': `import { state } from '../core/state'; import { answers } from './pending'; import { price } from './till';
      import { half } from '../sales-offers/half';
      export const start = () => { state.sold += half(price); answers.push('sold'); };`,
    'page/main.ts': `import { state } from '../core/state'; import { answers } from '../sales/pending';
      window.told = () => [state.sold, answers.length];`,
  });
});
afterEach(() => rmSync(root, { recursive: true }));

async function bundle(entry: string, plugin: Plugin): Promise<string> {
  const result = await build({
    absWorkingDir: root,
    entryPoints: [entry],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'bundled',
    plugins: [plugin],
    logLevel: 'silent',
  });
  return result.outputFiles[0]?.text ?? '';
}

test('an area that loads later works on the state of the page, not on a copy', async () => {
  const lent = new Set<string>();
  const area = await bundle('sales/start.ts', borrow(root, ['sales', 'tills'], lent));
  // `lend` copies the names out of `lent` as it is called, so the area has to be bundled first:
  // its build puts core/state.ts and sales/pending.ts there.
  const page = await bundle('page/main.ts', lend(root, 'page/main.ts', ['sales', 'tills'], lent));
  const window = createContext({ window: {} });
  runInContext(page, window);
  runInContext(`${area}; bundled.start(); bundled.start();`, window);
  // Each start adds half of 7, so two make 7 and leave two answers. If the area had copies of its
  // own, the page would still tell 0,0.
  expect(runInContext('window.told().join()', window)).toBe('7,2');
});

// A file in a listed folder, one in a folder whose name goes on from it, and one in the second
// listed folder.
test.each(['sales/till', 'sales-offers/half', 'tills/rest'])(
  'the page can’t take in %s, which loads later',
  async (file) => {
    files({ 'page/main.ts': `import * as later from '../${file}'; window.told = later;` });
    const building = bundle('page/main.ts', lend(root, 'page/main.ts', ['sales', 'tills'], new Set()));
    await expect(building).rejects.toThrow(`${file}.ts loads later`);
  },
);
