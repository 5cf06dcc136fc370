import { fork } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { NetworkInfo } from '../../contract/database.ts';
import { databasePaths } from '../../contract/database.ts';
import { salesPaths } from '../../contract/sales.ts';
import { type SetupJob, type SetupStatus, setupTokenHeader, storeHostPaths } from '../../contract/store-host.ts';
import { launchShop, password } from '../../journeys/shop-process.ts';
import { Visitor } from '../../server/test-shop.ts';
import type { Figure } from './figures.ts';
import type { Answered, LoadOrder } from './load-clients.ts';

const clients = 200;
const seconds = 60;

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
    const owner = new Visitor(shop.url);
    await owner.signIn('demo', 'bench-owner', password);
    let busy = true;
    const others = [repeat(() => busy, readReports(owner)), repeat(() => busy, await takeOverBackup(owner))];
    const answers = await runClients({ url: shop.url, password, clients, seconds });
    busy = false;
    const [reports, backups] = await Promise.all(others);
    return [
      ...(['search', 'open', 'save'] as const).flatMap((kind) => figuresOf(kind, answers)),
      { name: 'requests without an answer', value: answers.filter(({ ms }) => ms === null).length, unit: '', aim: '0' },
      { name: 'reports read meanwhile', value: reports ?? 0, unit: '' },
      { name: 'backups taken over meanwhile', value: backups ?? 0, unit: '' },
    ];
  } finally {
    await shop.stop();
  }
}

/** In a process of their own, so that they don't measure themselves. */
function runClients(order: LoadOrder): Promise<Answered[]> {
  return new Promise((resolve, reject) => {
    const process = fork(new URL('./load-clients.ts', import.meta.url));
    process.on('message', (answers: Answered[]) => resolve(answers));
    process.on('error', reject);
    process.on('exit', (code) => reject(new Error(`The clients ended with ${code}.`)));
    process.send(order);
  });
}

function figuresOf(kind: Answered['kind'], answers: readonly Answered[]): Figure[] {
  const times = answers
    .flatMap((answer) => (answer.kind === kind && answer.ms !== null ? [answer.ms] : []))
    .sort((one, other) => one - other);
  const aims = kind === 'search' ? { 50: 'at most 200', 99: 'at most 1000' } : {};
  return ([50, 90, 99] as const).map((percent) => ({
    name: `${kind}: ${percent} of 100 within`,
    value: times[Math.ceil((times.length * percent) / 100) - 1] ?? Number.NaN,
    unit: 'ms',
    aim: Reflect.get(aims, percent),
  }));
}

async function repeat(goesOn: () => boolean, work: () => Promise<void>): Promise<number> {
  let count = 0;
  for (; goesOn(); count += 1) await work();
  return count;
}

function readReports(owner: Visitor): () => Promise<void> {
  const day = (daysAgo: number): string => new Date(Date.now() - daysAgo * 86_400_000).toISOString().slice(0, 10);
  const range = `start_date=${day(365)}&end_date=${day(0)}`;
  const reports = [
    `${salesPaths.documents}?${range}`,
    `${salesPaths.details}?${range}&product_name=de`,
    `${salesPaths.categories}?${range}`,
    `${salesPaths.dailyTrend}?${range}`,
  ];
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
  const file = await (await host.request('POST', `${setup}backup/download`, {}, token)).blob();
  return async () => {
    const form = new FormData();
    form.set('file', file, 'copia.varnobackup');
    form.set('request_id', crypto.randomUUID());
    const { body: job } = await host.post<SetupJob>(`${setup}import`, form, token);
    for (let state = job.state; state === 'running'; ) {
      await new Promise((resolve) => setTimeout(resolve, 200));
      state = (await host.get<SetupJob>(`${setup}jobs/${job.id}`)).body.state;
    }
    await host.post(`${setup}jobs/${job.id}/abandon`, {}, token);
  };
}
