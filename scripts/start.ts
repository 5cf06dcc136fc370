/*
 * Starts the shop's server from the command line, with the client's pages built first unless a
 * folder that already holds them is handed over. Settings come from the arguments and the
 * environment, and the running server is then kept in one object that the messages, the signal
 * handlers and the rebuilding share. The order matters: the server gets a client folder that is
 * already filled, and signals are handled before the address is printed. Afterwards the process
 * either watches the sources or has fresh files compressed by a child process, not both.
 */
import { fork } from 'node:child_process';
import { existsSync, watch } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { CannotStart } from '../server/options.ts';
import { startServer } from '../server/start.ts';
import { buildClient } from './build.ts';
import { folderOfThisStart } from './own-folder.ts';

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
const clientDir = values.client ? resolve(values.client) : folderOfThisStart(join(root, 'dist'));
const build = () => buildClient({ outDir: clientDir, reloading: values.watch, minify: !values.watch });
/**
 * False only when --client names a folder that exists. A named folder that is missing is built at
 * that place.
 */
const isNewlyBuilt = !values.client || !existsSync(clientDir);
if (isNewlyBuilt) await build();

const shop = await startServer({
  port: Number(process.env.PORT ?? 3000),
  hostPort: Number(process.env.HOST_PORT ?? 0),
  dataDir: process.env.DATA_DIR ?? join(root, 'data'),
  clientDir,
  demoPassword: process.env.DEMO_PASSWORD,
  demoProducts: Number(process.env.DEMO_PRODUCTS ?? 5000),
  demoSales: process.env.DEMO_SALES ? Number(process.env.DEMO_SALES) : undefined,
  demoPayments: process.env.DEMO_PAYMENTS ? Number(process.env.DEMO_PAYMENTS) : undefined,
  shownAs: shownAs === 'android' || shownAs === 'windows' ? shownAs : undefined,
  reloading: values.watch,
}).catch((error: unknown) => {
  // An expected obstacle is told in its own words, without a stack trace. Anything else is thrown
  // on, so that its trace stays visible.
  if (!(error instanceof CannotStart)) throw error;
  console.error(error.message);
  process.exit(1);
});

// Before anybody reads where it is, and ends it at once.
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // Each handler works once: a second SIGINT while the shop is still closing finds no handler and
  // ends the process at once. The exit follows even when closing fails.
  process.once(signal, () => {
    shop.close().finally(() => process.exit(0));
  });
}

console.log(`\n  柏砚 ${shop.url}\n  ${howToEnter()}\n`);
if (shop.damagedStore)
  console.log(
    `  The shop's database ${shop.damagedStore} is missing, empty or damaged.\n` +
      `  Open ${shop.hostUrl}/database-setup, sign in as its owner, and press 恢复: its latest copy takes its place.\n`,
  );
// The pattern matches at the start of each line, so a note of several lines is indented as a
// whole.
if (shop.accountsNote) console.log(`${shop.accountsNote.trim().replace(/^/gm, '  ')}\n`);
if (!isNewlyBuilt) console.log(`  Pages as built before: delete ${clientDir} to build them anew.\n`);

if (values.watch) rebuildOnChange();
else if (isNewlyBuilt) compressAside();

function howToEnter(): string {
  if (shop.demoPassword) return `User demo, password ${shop.demoPassword}`;
  return shop.hasAccounts ? 'Sign in with your account.' : 'The first visitor sets it up.';
}

/** In this process sign-ins would wait for it, for seconds. Meanwhile the files are sent as they are. */
function compressAside(): void {
  const compression = fork(join(root, 'scripts/compress-aside.ts'), [clientDir]);
  // Without this the child could go on writing into the client folder after the server has ended.
  process.once('exit', () => compression.kill());
}

function rebuildOnChange(): void {
  let waiting: NodeJS.Timeout | undefined;
  for (const folder of ['client', 'contract', 'hosts']) {
    watch(join(root, folder), { recursive: true }, () => {
      // The three folders share one timer, and each change starts it anew. Saves at 0, 20 and 40
      // ms give a single build at about 90 ms.
      clearTimeout(waiting);
      waiting = setTimeout(() => {
        // Open pages hear of a build only when it succeeded. A failed one is printed, and the
        // watchers stay for the next change.
        build().then(
          () => shop.programRebuilt(),
          (error: Error) => console.error(error.message),
        );
      }, 50);
    });
  }
}
