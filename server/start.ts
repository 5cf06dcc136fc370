/*
 * Brings up one shop from its data folder: the databases come first, then one object that holds
 * all the parts, then two web apps on that same object, one as the server and one as the store's
 * computer. Both apps are given a promise that resolves only once both listen and their addresses
 * stand in the shop. The caller gets the addresses, what is to be told at the start, and a close
 * method that stops the apps first and the databases last. A data folder that can't be used and a
 * port that can't be had come out as CannotStart.
 */
import { randomInt } from 'node:crypto';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { openAccounts } from './account/put-back';
import { addRoutes, createApp } from './app';
import { hasAccounts } from './core/accounts';
import { DesktopSignIn } from './core/desktop-sign-in';
import { StrangerLimits } from './core/stranger-limits';
import { ChangeStreams } from './database/changes';
import { writeWithoutWaiting } from './database/files/disk';
import { StoreDatabases } from './database/files/stores';
import { findResource } from './database/grants';
import { SigningKey } from './database/signing-key';
import { demoPaymentAccount, demoProductCount, demoResource, isDemonstration, prepareDemoShop } from './demo';
import { FeedbackInbox } from './feedback/inbox';
import { StoreBackups } from './host/backups';
import { noteOfEarlierShops } from './host/earlier-shops';
import { KeptCopies } from './host/kept-copies';
import { StoreHost } from './host/store-host';
import { admitProductPages } from './host/store-network';
import { CannotStart, type RunningShop, type ServerOptions } from './options';
import { servePages } from './pages';
import { DemonstrationProvider } from './payment-notices/demonstration/provider';
import { PaymentNotices } from './payment-notices/notices';
import { SalaryIndexSeries } from './payroll/salary-indices';
import { keepFromOthers, whyUnusable } from './private-files';
import { Crawls } from './purchase/runs/crawls';
import { Readers } from './reading/readers';
import { Rebuilds } from './rebuilds';
import { readSettings } from './settings';
import type { Shop } from './shop';
import { prepareStore, storeSummary } from './store/content';
import { TestControls } from './test-controls';
import { QuoteSources } from './tools/quote-sources';

interface Place {
  address: string;
  port: number;
}

/** Clients look for the store's computer on these ports only. */
const hostPorts = Array.from({ length: 11 }, (_, index) => 3001 + index);
const otherPorts = 'PORT and HOST_PORT choose others.';
/** Where one machine has more than eleven shops, as when tests run: Linux answers on all of 127.0.0.0/8. */
const hostAddresses = ['localhost', ...Array.from({ length: 8 }, (_, index) => `127.0.0.${index + 2}`)];
const hostPlaces = hostAddresses.flatMap((address) => hostPorts.map((port) => ({ address, port })));

/** Connections that aren't let in yet. Whom the system turns away tries again after a second, and then after more. */
const mostAtTheDoor = 4096;

/** Opens the databases and listens as the product's server and as the store's computer. */
export async function startServer(options: ServerOptions): Promise<RunningShop> {
  try {
    // Without the await, a rejection would pass by the catch below and the folder would never be
    // named.
    return await openShop(options);
  } catch (error) {
    // Only an error for which whyUnusable has a reason is reworded, and it stays on as the cause.
    // Others are thrown on unchanged.
    const reason = whyUnusable(error);
    throw reason ? new CannotStart(`The data folder ${options.dataDir} ${reason}.`, { cause: error }) : error;
  }
}

async function openShop(options: ServerOptions): Promise<RunningShop> {
  const settings = readSettings();
  keepFromOthers(options.dataDir);
  const copiesFolder = join(options.dataDir, 'backups');
  const accounts = openAccounts(join(options.dataDir, 'accounts.db'), copiesFolder);
  const { db } = accounts;
  writeWithoutWaiting(db);
  const copies = new KeptCopies(copiesFolder);
  const stores = new StoreDatabases(join(options.dataDir, 'stores'), {
    // The number of products goes by the store's id, while demoSales is passed on for demoResource
    // alone.
    prepare: (store, resourceId) =>
      prepareStore(
        store,
        demoProductCount(resourceId, options.demoProducts),
        Date.now(),
        resourceId === demoResource ? options.demoSales : undefined,
      ),
    summary: storeSummary,
    // True for an id that the accounts database doesn't list, and for a demonstration of which no
    // copy is kept. Any other listed shop gets false, and so does a demonstration with a copy.
    mayBegin: (resourceId) =>
      !findResource(db, resourceId) || (isDemonstration(resourceId) && copies.of(resourceId).length === 0),
  });
  // All but the backups, because StoreBackups is itself built from these parts.
  const parts: Omit<Shop, 'backups'> = {
    db,
    stores,
    readers: new Readers(),
    changes: new ChangeStreams(db),
    host: new StoreHost(db, stores),
    crawls: new Crawls(Date.now),
    payments: new PaymentNotices(
      new DemonstrationProvider({
        isOn: settings.demoShop,
        accountOf: (resourceId) => demoPaymentAccount(resourceId, options.demoProducts),
        payments: options.demoPayments,
      }),
      Date.now,
    ),
    quotes: new QuoteSources(),
    salaryIndices: new SalaryIndexSeries(),
    feedback: new FeedbackInbox(join(options.dataDir, 'feedback'), Date.now),
    settings,
    leases: new SigningKey(db, 'lease_signing_key'),
    cashierGrants: new SigningKey(db, 'cashier_signing_key'),
    desktop: new DesktopSignIn(Date.now),
    strangers: new StrangerLimits(Date.now),
    dataDir: options.dataDir,
    clientDir: options.clientDir,
    url: settings.publicUrl,
    localUrl: '',
    now: Date.now,
  };
  const backups = new StoreBackups(parts, copies);
  // Object.assign adds to parts and returns it, so both names mean one object. Whoever keeps a
  // reference to parts also sees the backups and the addresses that are set further down.
  const shop: Shop = Object.assign(parts, { backups });
  const demoPassword = options.demoPassword ?? randomPassword();
  if (settings.demoShop) await prepareDemoShop(shop, demoPassword);
  const damagedStore = findDamage(shop);
  // So many take longer than somebody would wait who asks for them.
  if (options.demoPayments && !shop.stores.isDamaged(demoResource))
    shop.payments.provider.open(demoResource, shop.stores.of(demoResource), Date.now());

  // A promise runs its function at once, so open is already the real resolve when it is called
  // below. The empty function only gives the variable a value until then.
  let open = (): void => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  const server = createApp(shop, 'server', opened);
  const host = createApp(shop, 'host', opened);
  const controls = settings.testControls ? new TestControls(shop) : undefined;
  for (const app of [server, host]) {
    controls?.addTo(app);
    // Only the store's computer gets this, and before its routes are added.
    if (app === host) admitProductPages(app, shop);
    addRoutes(app);
    servePages(app, options);
  }
  const rebuilds = new Rebuilds();
  if (options.reloading) for (const app of [server, host]) rebuilds.addTo(app);
  // The address is known only after listening, as port 0 lets the system choose one.
  shop.localUrl = await listen(server, [{ address: 'localhost', port: options.port }]);
  // A public address from the settings stays; without one, the local address serves for both.
  shop.url ||= shop.localUrl;
  shop.host.url = await listen(host, placesFor(options.hostPort));
  // Must come after both addresses are set: whatever waits for opened may read them from then on.
  open();

  return {
    url: shop.localUrl,
    hostUrl: shop.host.url,
    demoPassword: settings.demoShop ? demoPassword : undefined,
    hasAccounts: hasAccounts(db),
    damagedStore,
    accountsNote: accounts.note + noteOfEarlierShops(shop),
    programRebuilt: () => rebuilds.announce(),
    async close() {
      // The order matters: first no more requests come in, then the work in the background ends,
      // and only then are the stores and the accounts database closed, which that work may still
      // be using.
      await Promise.all([server.close(), host.close()]);
      await shop.crawls.close();
      shop.payments.close();
      await shop.feedback.close();
      await shop.readers.close();
      shop.stores.close();
      db.close();
    },
  };
}

/** A lost shop is told of at the start, and not to the first customer. */
function findDamage({ host: { resourceId }, stores }: Shop): string | undefined {
  // No shop is kept on this computer yet, so there is nothing to open.
  if (resourceId === null) return undefined;
  try {
    // Opened only for its effect: after the attempt, isDamaged can answer for this store.
    stores.of(resourceId);
  } catch {
    // Whoever asks for it hears why it can't be opened.
  }
  // A store that failed to open for another reason than damage gives undefined here too.
  return stores.isDamaged(resourceId) ? stores.pathOf(resourceId) : undefined;
}

/**
 * Here 0 doesn't mean what it means to the system: it stands for the whole list of places that
 * clients search. 'any' becomes the system's 0, which picks a free port, and another number is
 * tried alone.
 */
function placesFor(hostPort: ServerOptions['hostPort']): readonly Place[] {
  if (hostPort === 0) return hostPlaces;
  return [{ address: 'localhost', port: hostPort === 'any' ? 0 : hostPort }];
}

/** Listens at the first free one of these places and answers its address. */
async function listen(app: FastifyInstance, places: readonly Place[]): Promise<string> {
  for (const { address, port } of places) {
    try {
      await app.listen({ port, host: address, backlog: mostAtTheDoor });
      // Asked of the socket, because with port 0 the number that was passed in isn't the one in
      // use.
      const bound = app.server.address();
      return `http://${address}:${typeof bound === 'object' && bound ? bound.port : port}`;
    } catch (error) {
      const code = error instanceof Error && 'code' in error ? error.code : '';
      // Ends the search at once instead of going on to the next place.
      if (code === 'EACCES') throw new CannotStart(`This user may not open port ${port}. ${otherPorts}`);
      // A port in use, or an address that this machine doesn't have, only leads to the next place.
      // With 3001 taken, 3002 is tried.
      if (code !== 'EADDRINUSE' && code !== 'EADDRNOTAVAIL') throw error;
    }
  }
  // The same eleven ports return with every address, so the set names each of them once and not
  // nine times.
  const ports = [...new Set(places.map(({ port }) => port))].join(', ');
  throw new CannotStart(`Another program already uses port ${ports}. ${otherPorts}`);
}

/** Read from a terminal and typed by hand: no look-alikes. */
function randomPassword(): string {
  // These 31 characters leave out i, l and o as well as 0 and 1.
  const letters = 'abcdefghjkmnpqrstuvwxyz23456789';
  // randomInt never returns its upper bound, so the index runs from 0 to 30 and charAt always
  // finds a character.
  return Array.from({ length: 10 }, () => letters.charAt(randomInt(letters.length))).join('');
}
