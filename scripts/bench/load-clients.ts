/*
 * Takes one order from the parent process, signs in a handful of visitors and lets many simulated
 * clients share them, each sending one request per second. Every request becomes an `Answered`
 * with its kind and its time, and they are gathered as promises, so that a slow answer doesn't
 * hold back the next question. When all have settled, the list goes back in a single message and
 * the process ends.
 */
import { get } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { corePaths } from '../../contract/core.ts';
import { type Dashboard, databasePaths } from '../../contract/database.ts';
import { editorPaths, productParts } from '../../contract/editor.ts';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry.ts';
import type { PosProductSaveReply } from '../../contract/saving.ts';
import { Visitor } from '../../server/shop-under-test.ts';

/** A process with many clients of one shop; started by `load.ts`. */

export interface LoadOrder {
  url: string;
  password: string;
  clients: number;
  /** An account has room for ten devices. */
  devices: number;
  seconds: number;
}

export interface Answered {
  kind: 'search' | 'open' | 'save';
  /** Null without an answer, or with a wrong one. */
  ms: number | null;
}

/**
 * A request that takes longer than this counts as unanswered.
 */
const patienceMs = 30_000;
const words = [
  'leche',
  'arroz',
  '白糖',
  'yerba mate',
  'vino tinto',
  'pañales',
  'coca 2',
  'jabon',
  'zzz',
  'a',
  '饮料',
  'té',
];
const anyOf = <Item>(items: readonly Item[]): Item => items[Math.floor(Math.random() * items.length)] as Item;

// The exit waits for the callback of `send`, so the answers are handed over first. It is also what
// ends the event streams, which are still open then.
process.once('message', async (order: LoadOrder) => {
  const answers = await load(order);
  process.send?.(answers, () => process.exit());
});

async function load({ url, password, clients, devices: signIns, seconds }: LoadOrder): Promise<Answered[]> {
  const devices: Visitor[] = [];
  for (let device = 0; device < signIns; device += 1) {
    const visitor = new Visitor(url);
    const { status } = await visitor.signIn('demo', `bench-${device}`, password);
    if (status !== 200) throw new Error(`Signing in answered ${status}.`);
    devices.push(visitor);
  }
  const [first] = devices;
  if (!first) return [];
  const { body: dashboard } = await first.get<Dashboard>(databasePaths.dashboard);
  const resource = dashboard.stores[0]?.database_resource_id;
  // One product for each client, so that no two clients save the same one and spoil each other's
  // version.
  const { body: products } = await first.get<InquiryRow[]>(`${inquiryPaths.list}?limit=${clients}`);
  const answers: Promise<Answered>[] = [];
  await Promise.all(
    Array.from({ length: clients }, async (_, place) => {
      // Clients take the devices in turn: with nine devices, clients 0, 9 and 18 share the first.
      const device = devices[place % devices.length] ?? first;
      listen(device, `${corePaths.resources}${resource}/events?after=0&live=1`);
      const ask = questions(device, products, place);
      // Spreads the clients over a second; otherwise all of them would ask at the same moment.
      await wait(Math.random() * 1000);
      for (let second = 0; second < seconds; second += 1) {
        // Not awaited on purpose: the pace stays at one question a second however slow the server
        // becomes.
        answers.push(ask());
        await wait(1000);
      }
    }),
  );
  return Promise.all(answers);
}

/** What the streams tell isn't read: to do that for all of them would keep this process from measuring. */
function listen({ url, cookie }: Visitor, path: string): void {
  // Without an agent each stream has a connection to itself, and `resume` throws the data away so
  // that it doesn't pile up.
  get(url + path, { headers: { cookie }, agent: false }, (stream) => stream.resume());
}

/** In turn a search, the opening of a product and a new price for the one that is this client's alone. */
function questions(device: Visitor, products: readonly InquiryRow[], place: number): () => Promise<Answered> {
  const own = products[place];
  let version = own?.updated_at;
  let lastSave: Promise<number> = Promise.resolve(200);
  // Starting at the client's place mixes the kinds: client 0 begins with a search, client 1 opens,
  // client 2 saves.
  let count = place;

  const savePrice = async (): Promise<number> => {
    // The price stays between 100 and 999. The count is read when the save is sent: client 2 has
    // then gone on to 3, so its first price is 103.
    const change = { retail_price: 100 + (count % 900), expected_updated_at: version, request_id: crypto.randomUUID() };
    const { status, body } = await device.send<PosProductSaveReply>(
      'PATCH',
      editorPaths.product + own?.barcode,
      change,
    );
    if (status === 200) version = body.product.updated_at;
    return status;
  };
  const ask: Record<Answered['kind'], () => Promise<number>> = {
    search: async () =>
      (await device.get(`${inquiryPaths.search}?q=${encodeURIComponent(anyOf(words))}&mode=keyword&limit=51`)).status,
    open: async () =>
      (await device.get(editorPaths.product + anyOf(products).barcode + productParts.editorContext)).status,
    save() {
      // The next price belongs to the version that this one makes.
      lastSave = lastSave.then(savePrice, savePrice);
      return lastSave;
    },
  };
  return async () => {
    const kind = (['search', 'open', 'save'] as const)[count % 3] ?? 'search';
    count += 1;
    const started = performance.now();
    // Running out of patience and a failed request both give 0, which isn't 200 and so leaves `ms`
    // null.
    const status = await Promise.race([ask[kind](), wait(patienceMs, 0)]).catch(() => 0);
    return { kind, ms: status === 200 ? performance.now() - started : null };
  };
}
