import { randomInt } from 'node:crypto';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { addRoutes, createApp } from './app';
import { DesktopSignIn } from './core/desktop-sign-in';
import { ChangeStreams } from './database/changes';
import { LeaseSigner } from './database/leases';
import { openAccountDatabase } from './database/schema';
import { StoreDatabases } from './database/stores';
import { demoProductCount, demoResource, prepareDemoShop } from './demo';
import { StoreHost } from './host/store-host';
import { admitProductPages } from './host/store-network';
import type { RunningShop, ServerOptions } from './options';
import { servePages } from './pages';
import { Rebuilds } from './rebuilds';
import { readSettings } from './settings';
import type { Shop } from './shop';
import { prepareStore, storeSummary } from './store/content';
import { TestControls } from './test-controls';

interface Place {
  address: string;
  port: number;
}

/** Nothing is wrong with the program: its user has to choose another port. */
export class PortTaken extends Error {}

/** Clients look for the store's computer on these ports only. */
const hostPorts = Array.from({ length: 11 }, (_, index) => 3001 + index);
/** Where one machine has more than eleven shops, as when tests run: Linux answers on all of 127.0.0.0/8. */
const hostAddresses = ['localhost', ...Array.from({ length: 8 }, (_, index) => `127.0.0.${index + 2}`)];
const hostPlaces = hostAddresses.flatMap((address) => hostPorts.map((port) => ({ address, port })));

/** Opens the databases and listens as the product's server and as the store's computer. */
export async function startServer(options: ServerOptions): Promise<RunningShop> {
  const db = openAccountDatabase(join(options.dataDir, 'accounts.db'));
  const shop: Shop = {
    db,
    stores: new StoreDatabases(join(options.dataDir, 'stores'), {
      prepare: (store, resourceId) =>
        prepareStore(store, demoProductCount(resourceId, options.demoProducts), Date.now()),
      summary: storeSummary,
    }),
    changes: new ChangeStreams(),
    host: new StoreHost(db),
    settings: readSettings(),
    leases: new LeaseSigner(db),
    desktop: new DesktopSignIn(Date.now),
    dataDir: options.dataDir,
    clientDir: options.clientDir,
    url: '',
    now: Date.now,
  };
  const demoPassword = options.demoPassword ?? randomPassword();
  if (shop.settings.demoShop) {
    await prepareDemoShop(shop, demoPassword);
    // Filled before the first visitor comes.
    shop.stores.of(demoResource);
  }

  const server = createApp(shop, 'server');
  const host = createApp(shop, 'host');
  const controls = shop.settings.testControls ? new TestControls(shop) : undefined;
  for (const app of [server, host]) {
    controls?.addTo(app);
    if (app === host) admitProductPages(app, shop);
    addRoutes(app);
    servePages(app, options);
  }
  const rebuilds = new Rebuilds();
  if (options.reloading) for (const app of [server, host]) rebuilds.addTo(app);
  shop.url = await listen(server, [{ address: 'localhost', port: options.port }]);
  shop.host.url = await listen(
    host,
    options.hostPort ? [{ address: 'localhost', port: options.hostPort }] : hostPlaces,
  );

  return {
    url: shop.url,
    hostUrl: shop.host.url,
    demoPassword: shop.settings.demoShop ? demoPassword : undefined,
    programRebuilt: () => rebuilds.announce(),
    async close() {
      await Promise.all([server.close(), host.close()]);
      shop.stores.close();
      db.close();
    },
  };
}

/** Listens at the first free one of these places and answers its address. */
async function listen(app: FastifyInstance, places: readonly Place[]): Promise<string> {
  for (const { address, port } of places) {
    try {
      await app.listen({ port, host: address });
      const bound = app.server.address();
      return `http://${address}:${typeof bound === 'object' && bound ? bound.port : port}`;
    } catch (error) {
      const code = error instanceof Error && 'code' in error ? error.code : '';
      if (code !== 'EADDRINUSE' && code !== 'EADDRNOTAVAIL') throw error;
    }
  }
  throw new PortTaken(`Another program already uses port ${[...new Set(places.map(({ port }) => port))].join(', ')}.`);
}

/** Read from a terminal and typed by hand: no look-alikes. */
function randomPassword(): string {
  const letters = 'abcdefghjkmnpqrstuvwxyz23456789';
  return Array.from({ length: 10 }, () => letters.charAt(randomInt(letters.length))).join('');
}
