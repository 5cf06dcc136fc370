import { existsSync, watch } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { PortTaken, startServer } from '../server/start.ts';
import { buildClient } from './build.ts';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const { values } = parseArgs({
  options: { host: { type: 'string' }, watch: { type: 'boolean', default: false }, client: { type: 'string' } },
});
const shownAs = values.host;
if (shownAs && shownAs !== 'android' && shownAs !== 'windows') {
  console.error('--host is android or windows; without it the pages run as in a plain browser.');
  process.exit(1);
}

// Tests hand over a client that they have built once.
const clientDir = values.client ?? join(root, 'dist');
const build = () => buildClient({ outDir: clientDir, reloading: values.watch, minify: !values.watch });
if (!values.client || !existsSync(clientDir)) await build();

const shop = await startServer({
  port: Number(process.env.PORT ?? 3000),
  hostPort: Number(process.env.HOST_PORT ?? 0),
  dataDir: process.env.DATA_DIR ?? join(root, 'data'),
  clientDir,
  demoPassword: process.env.DEMO_PASSWORD,
  demoProducts: Number(process.env.DEMO_PRODUCTS ?? 5000),
  shownAs: shownAs === 'android' || shownAs === 'windows' ? shownAs : undefined,
  reloading: values.watch,
}).catch((error: unknown) => {
  if (!(error instanceof PortTaken)) throw error;
  console.error(`${error.message} PORT and HOST_PORT choose others.`);
  process.exit(1);
});

const signIn = shop.demoPassword ? `User demo, password ${shop.demoPassword}` : 'The first visitor sets it up.';
console.log(`\n  柏砚 ${shop.url}\n  ${signIn}\n`);

if (values.watch) rebuildOnChange();

function rebuildOnChange(): void {
  let waiting: NodeJS.Timeout | undefined;
  for (const folder of ['client', 'contract', 'hosts']) {
    watch(join(root, folder), { recursive: true }, () => {
      clearTimeout(waiting);
      waiting = setTimeout(() => {
        build().then(
          () => shop.programRebuilt(),
          (error: Error) => console.error(error.message),
        );
      }, 50);
    });
  }
}

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    shop.close().finally(() => process.exit(0));
  });
}
