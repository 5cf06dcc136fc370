import { cpSync, mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { furtherRooms } from '../../client/core/later-area-files.ts';
import { onDemandBundles } from '../pages.ts';

const root = dirname(dirname(dirname(fileURLToPath(import.meta.url))));
const later = 'client/core/later-area-files.ts';

/**
 * Builds a product with three times as much code, markup and styles, as if two more areas had been written for each of
 * today's, and had been let load later. They are copies whose programs are loaded but not started.
 */
export async function buildLargerClient(folder: string, outDir: string): Promise<void> {
  mkdirSync(folder, { recursive: true });
  for (const part of ['client', 'contract', 'hosts', 'scripts', 'server', 'package.json']) {
    cpSync(join(root, part), join(folder, part), { recursive: true });
  }
  symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'));
  const areas = readdirSync(join(folder, 'client'), { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && !['assets', 'pages', 'release'].includes(entry.name))
    .map(({ name }) => name);
  const copies = areas.flatMap((area) => [1, 2].map((number) => ({ area, copy: `${area}-${number}` })));
  for (const { area, copy } of copies) copyArea(join(folder, 'client'), area, copy);

  const change = (name: string, edit: (text: string) => string): void => {
    const path = join(folder, name);
    writeFileSync(path, edit(readFileSync(path, 'utf8')));
  };
  const entries = copies.map(({ copy }) => `'${copy}': 'client/${copy}/later.ts',\n`);
  // Several areas take these along, since the page doesn't have them at once.
  const shared = [...new Set(Object.values(furtherRooms).flat())].filter((room) => /^client\/(core|ui)\//.test(room));
  const rooms = copies.map(({ copy }) => `'${copy}': ${JSON.stringify(shared)},\n`);
  change(later, (text) =>
    text
      .replace('} as const', `${entries.join('')}} as const`)
      .replace(/(const furtherRooms\b.*= \{\n)/, `$1${rooms.join('')}`),
  );
  change('client/pages/app/index.html', (text) => {
    const [, body = ''] = /<body[^>]*>(.*)<\/body>/s.exec(text) ?? [];
    const hidden = [1, 2].map((number) => `<template data-area="core-${number}">${body}</template>`);
    return text.replace('</body>', `${hidden.join('')}</body>`);
  });
  // Before today's own, which so look as they do today.
  change('client/pages/app/page.css', (text) => {
    const styles = [...text.matchAll(/^@import "\.\.\/\.\.\/([\w-]+)(\/.+)$/gm)].filter(([, area = '']) =>
      areas.includes(area),
    );
    return (
      styles.flatMap(([, area, file]) => [1, 2].map((n) => `@import "../../${area}-${n}${file}\n`)).join('') + text
    );
  });
  const { buildClient }: typeof import('../build.ts') = await import(join(folder, 'scripts/build.ts'));
  await buildClient({ outDir });
}

function copyArea(client: string, area: string, copy: string): void {
  const from = join(client, area);
  const to = join(client, copy);
  cpSync(from, to, { recursive: true, filter: (path) => !/(\.|-under-)test\.ts$/.test(path) });
  keepAnswersWithArea(to);
  const files = readdirSync(to, { recursive: true, encoding: 'utf8' });
  const onDemand = Object.values(onDemandBundles).map((path) => relative(`client/${area}`, path));
  const modules = files.filter((name) => name.endsWith('.ts') && !onDemand.includes(name));
  const imports = modules.map((name, index) => `import * as module${index} from './${name}';\n`);
  const all = modules.map((_, index) => `module${index}`).join();
  // Kept somewhere, or the build would leave them out.
  const start = `export function start(): void { Reflect.set(window, '${copy}', [${all}]); }\n`;
  writeFileSync(join(to, 'later.ts'), imports.join('') + start);
  for (const name of files.filter((name) => name.endsWith('.css'))) {
    const path = join(to, name);
    // Rules for elements of their own, as another area's would be.
    writeFileSync(path, readFileSync(path, 'utf8').replace(/\.([a-z][\w-]*)(?=[^()"']*\{)/g, `.$1-${copy}`));
  }
}

/** A `pending.ts` would go to the page, and take along what it imports. */
function keepAnswersWithArea(folder: string): void {
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.ts'),
  )) {
    const path = join(folder, name);
    writeFileSync(path, readFileSync(path, 'utf8').replace(/\/pending(?=')/g, '/answers'));
    if (basename(path) === 'pending.ts') renameSync(path, join(dirname(path), 'answers.ts'));
  }
}
