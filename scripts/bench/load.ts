/*
 * Launches a shop with 50000 products and measures it in two phases. First a till scans codes,
 * alone and then beside two greedy processes; these are killed before the second phase, in which
 * forked clients ask for a minute while reports and backups run in loops here. The forked
 * processes get their order as a message and answer with one. Everything ends up as a list of
 * figures, and the shop is stopped even when a step throws.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { databasePaths, type NetworkInfo } from '../../contract/database.ts';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry.ts';
import { salesPaths } from '../../contract/sales.ts';
import { type SetupJob, type SetupStatus, setupTokenHeader, storeHostPaths } from '../../contract/store-host.ts';
import { launchShop, password } from '../../journeys/shop-process.ts';
import { mostDevices } from '../../server/account/known-devices.ts';
import { sendRaw } from '../../server/request-under-test.ts';
import { Visitor } from '../../server/shop-under-test.ts';
import { addDays, storeDay } from '../../server/store/store-time.ts';
import type { Figure } from './figures.ts';
import type { Answered, LoadOrder } from './load-clients.ts';
import type { SideOrder } from './load-sides.ts';

/**
 * Each client asks once a second, so a run of 60 seconds makes 12000 requests.
 */
const clients = 200;
const seconds = 60;
/**
 * For one pass at the till; there are two, one alone and one in the crowd.
 */
const tillSeconds = 20;

/**
 * A large shop at its busiest: everybody asks for something every second, while the owner reads his reports without a pause
 * and the computer takes over the backup of another shop, again and again.
 */
export async function measureLoad(): Promise<Figure[]> {
  const shop = await launchShop({
    dataDir: mkdtempSync(join(tmpdir(), 'bench-shop-')),
    env: { DEMO_PRODUCTS: '50000' },
  });
  try {
    // Has to come before the loops below, or the till would not be alone in its first pass.
    const till = await tillFigures(shop.url);
    const owner = new Visitor(shop.url);
    await owner.signIn('demo', 'bench-owner', password);
    let busy = true;
    // The loops get a function and not the value of `busy`, so that they notice when it changes.
    // The reports already start while the backup is still being fetched.
    const others = [repeat(() => busy, readReports(owner)), repeat(() => busy, await takeOverBackup(owner))];
    // The clients sign in to the owner's account, so one device is left for the owner, whose loops
    // go on meanwhile.
    const answers = await runClients({ url: shop.url, password, clients, devices: mostDevices - 1, seconds });
    // Each loop still finishes the round it is in, and that round counts.
    busy = false;
    const [reports, backups] = await Promise.all(others);
    // Requests without an answer are missing from the percentiles, so they get a figure of their
    // own; otherwise a server that drops requests would look fast.
    return [
      ...(['search', 'open', 'save'] as const).flatMap((kind) => figuresOf(kind, answers)),
      { name: 'requests without an answer', value: answers.filter(({ ms }) => ms === null).length, unit: '', aim: '0' },
      { name: 'reports read meanwhile', value: reports ?? 0, unit: '' },
      { name: 'backups taken over meanwhile', value: backups ?? 0, unit: '' },
      ...till,
    ];
  } finally {
    await shop.stop();
  }
}

/** What a till waits while nobody else asks, and while one user and a stranger are after the whole server. */
async function tillFigures(url: string): Promise<Figure[]> {
  const till = new Visitor(url);
  await till.signIn('demo', 'bench-till', password);
  const { body: products } = await till.get<InquiryRow[]>(`${inquiryPaths.recent}?limit=100`);
  const alone = await askAtTill(till, products);
  // Goes on only when both sides have reported that they begin.
  const sides = await Promise.all((['user', 'stranger'] as const).map((side) => beginSide({ side, url, password })));
  const crowded = await askAtTill(till, products);
  // Their exit comes after their promises were fulfilled, so the rejection in `beginSide` has no
  // effect any more.
  for (const side of sides) side.kill();
  return (['kept', 'new'] as const).flatMap((line) =>
    ([50, 99] as const).flatMap((percent) => [
      {
        name: `till, ${line} connections, alone: ${percent} of 100 within`,
        value: within(alone[line], percent),
        unit: 'ms',
      },
      {
        name: `till, ${line} connections, beside a greedy user and a stranger: ${percent} of 100 within`,
        value: within(crowded[line], percent),
        unit: 'ms',
        aim: 'at most 100 more',
      },
    ]),
  );
}

/** Milliseconds for each scanned code. Behind a proxy that keeps no connections each question has a new one. */
async function askAtTill(till: Visitor, products: readonly InquiryRow[]): Promise<Record<'kept' | 'new', number[]>> {
  // Both kinds are measured at the same time, so even the till that is alone has up to two
  // questions under way.
  const [kept, once] = await Promise.all([
    timesOf(products, (path) => till.get(path)),
    timesOf(products, (path) => sendRaw(till.url, path, { as: till, headers: { connection: 'close' } })),
  ]);
  return { kept, new: once };
}

async function timesOf(
  products: readonly InquiryRow[],
  ask: (path: string) => Promise<{ status: number }>,
): Promise<number[]> {
  const times: number[] = [];
  for (const end = performance.now() + tillSeconds * 1000; performance.now() < end; ) {
    const started = performance.now();
    // The number of times taken so far picks the product, so after the last one it starts again
    // with the first.
    const { status } = await ask(inquiryPaths.barcodeResolution + products[times.length % products.length]?.barcode);
    if (status !== 200) throw new Error(`A code at the till answered ${status}.`);
    // Taken before the pause, which therefore isn't part of the waiting time.
    times.push(performance.now() - started);
    await wait(20);
  }
  // `within` relies on ascending order.
  return times.sort((one, other) => one - other);
}

function beginSide(order: SideOrder): Promise<ChildProcess> {
  return new Promise((resolve, reject) => {
    const side = fork(new URL('./load-sides.ts', import.meta.url));
    // Whichever comes first decides: a message hands over the running process, an exit before it
    // makes the measurement fail instead of waiting forever.
    side.on('message', () => resolve(side));
    side.on('exit', (code) => reject(new Error(`The ${order.side} ended with ${code}.`)));
    side.send(order);
  });
}

/**
 * Nearest rank in a sorted list: for 250 times and 99 percent, 247.5 is rounded up to 248, which
 * is index 247. An empty list gives index -1 and so NaN.
 */
const within = (sorted: readonly number[], percent: number): number =>
  sorted[Math.ceil((sorted.length * percent) / 100) - 1] ?? Number.NaN;

/** In a process of their own, so that they don't measure themselves. */
function runClients(order: LoadOrder): Promise<Answered[]> {
  return new Promise((resolve, reject) => {
    const process = fork(new URL('./load-clients.ts', import.meta.url));
    process.on('message', (answers: Answered[]) => resolve(answers));
    process.on('error', reject);
    // Also comes after a normal run, but by then the answers have settled the promise.
    process.on('exit', (code) => reject(new Error(`The clients ended with ${code}.`)));
    process.send(order);
  });
}

function figuresOf(kind: Answered['kind'], answers: readonly Answered[]): Figure[] {
  const times = answers
    .flatMap((answer) => (answer.kind === kind && answer.ms !== null ? [answer.ms] : []))
    .sort((one, other) => one - other);
  // Only searches have aims, and none at 90 percent; for the rest `Reflect.get` finds nothing and
  // the figure goes without one.
  const aims = kind === 'search' ? { 50: 'at most 200', 99: 'at most 1000' } : {};
  return ([50, 90, 99] as const).map((percent) => ({
    name: `${kind}: ${percent} of 100 within`,
    value: within(times, percent),
    unit: 'ms',
    aim: Reflect.get(aims, percent),
  }));
}

async function repeat(goesOn: () => boolean, work: () => Promise<void>): Promise<number> {
  let count = 0;
  // Counts finished rounds only. An error in the work ends the loop and rejects its promise.
  for (; goesOn(); count += 1) await work();
  return count;
}

function readReports(owner: Visitor): () => Promise<void> {
  const today = storeDay(Date.now());
  const range = `start_date=${addDays(today, -365)}&end_date=${today}`;
  const reports = [
    `${salesPaths.documents}?${range}`,
    `${salesPaths.details}?${range}&product_name=de`,
    `${salesPaths.categories}?${range}`,
    `${salesPaths.dailyTrend}?${range}`,
  ];
  // One round is all four reports, one after the other, over the year fixed above.
  return async () => {
    for (const report of reports) {
      const { status } = await owner.get(report);
      if (status !== 200) throw new Error(`${report} answered ${status}.`);
    }
  };
}

/** The computer's own copy, taken over as if it came from somewhere else, and given up when it is complete. */
async function takeOverBackup(owner: Visitor): Promise<() => Promise<void>> {
  const { setup } = storeHostPaths;
  const { body: network } = await owner.get<NetworkInfo>(databasePaths.networkInfo);
  const host = owner.at(network.local_url);
  const { body: status } = await host.get<SetupStatus>(`${setup}status`);
  const token = { [setupTokenHeader]: status.setup_token };
  // Downloaded once; every round uploads this same file.
  const file = await (await host.request('POST', `${setup}backup/download`, {}, token)).blob();
  return async () => {
    const form = new FormData();
    form.set('file', file, 'copia.varnobackup');
    // A new id each time, so that every round is a request of its own.
    form.set('request_id', crypto.randomUUID());
    const { body: job } = await host.post<SetupJob>(`${setup}import`, form, token);
    // Asks again every 200 ms; any state other than `running` ends the wait.
    for (let state = job.state; state === 'running'; ) {
      await new Promise((resolve) => setTimeout(resolve, 200));
      state = (await host.get<SetupJob>(`${setup}jobs/${job.id}`)).body.state;
    }
    await host.post(`${setup}jobs/${job.id}/abandon`, {}, token);
  };
}
