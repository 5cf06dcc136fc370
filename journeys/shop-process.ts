import { type ChildProcess, spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { cpSync, existsSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
/** Set by the run that has built them, so that runs beside one another don't share them. */
const preparedFolder = (): string => process.env.PREPARED_SHOP ?? join(root, '.cache/prepared-shop');
export const clientDir = (): string => join(preparedFolder(), 'client');
export const dataTemplate = (): string => join(preparedFolder(), 'data');
export const programDir = (): string => join(preparedFolder(), 'program');
export const password = 'journey-pass-1';

export interface ShopOptions {
  dataDir?: string;
  host?: 'android' | 'windows';
  port?: number;
  /** Folder of another built client than the prepared one. */
  client?: string;
  /** It does once `loseAnswers` says how many. */
  losesAnswers?: boolean;
  env?: Record<string, string>;
}

export interface ShopProcess {
  url: string;
  port: number;
  dataDir: string;
  /** Where its pages are shown; absent in a browser. */
  host?: 'android' | 'windows';
  /** Ends it in good order and removes its data. */
  stop(): Promise<void>;
  /** As when the power goes. Its data stay, for another shop to start from. */
  kill(): Promise<void>;
  /** When the power is back. Open pages look for the store's computer where it was: give the shop a `HOST_PORT`. */
  startAgain(): Promise<void>;
}

/** Starts a shop of its own on a free port, from a copy of the filled demo store unless a folder is given. */
export async function launchShop({
  dataDir,
  host,
  port,
  client = clientDir(),
  losesAnswers = false,
  env = {},
}: ShopOptions = {}): Promise<ShopProcess> {
  const folder = dataDir ?? mkdtempSync(join(tmpdir(), 'shop-'));
  if (!dataDir && existsSync(dataTemplate())) cpSync(dataTemplate(), folder, { recursive: true });
  const program = [...programArguments(losesAnswers), '--client', client, ...(host ? ['--host', host] : [])];
  const start = (atPort: number): ChildProcess =>
    spawn(process.execPath, program, {
      cwd: root,
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        ...process.env,
        PORT: String(atPort),
        HOST_PORT: '0',
        DATA_DIR: folder,
        DEMO_PASSWORD: password,
        NODE_OPTIONS: '',
        ...env,
      },
    });
  let child = start(port ?? (await freePort()));
  const url = await printedAddress(child);
  const end = async (signal: NodeJS.Signals): Promise<void> => {
    if (child.exitCode === null && child.signalCode === null) {
      const ended = new Promise((resolve) => child.once('exit', resolve));
      child.kill(signal);
      await ended;
    }
  };
  return {
    url,
    port: Number(new URL(url).port),
    dataDir: folder,
    ...(host && { host }),
    stop: async () => {
      await end('SIGTERM');
      if (folder !== dataTemplate()) rmSync(folder, { recursive: true, force: true });
    },
    kill: () => end('SIGKILL'),
    startAgain: async () => {
      child = start(Number(new URL(url).port));
      await printedAddress(child);
    },
  };
}

/** The program that the run has compiled; where none has, as for a measurement, it starts as with `npm start`. */
function programArguments(losesAnswers: boolean): string[] {
  const isCompiled = existsSync(programDir());
  const file = (source: string): string =>
    pathToFileURL(isCompiled ? join(programDir(), source.replace(/ts$/, 'js')) : join(root, source)).href;
  return [
    ...(isCompiled ? [] : ['--import', 'tsx']),
    ...(process.env.SLOW_LINE ? ['--import', file('journeys/slow-line.ts')] : []),
    ...(losesAnswers ? ['--import', file('journeys/lossy-line.ts')] : []),
    fileURLToPath(file('scripts/start.ts')),
  ];
}

function printedAddress(child: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    let output = '';
    const read = (chunk: Buffer): void => {
      output += chunk.toString();
      const address = /http:\/\/localhost:\d+/.exec(output);
      if (address) resolve(address[0]);
    };
    child.stdout?.on('data', read);
    child.stderr?.on('data', read);
    child.once('exit', (code) => reject(new Error(`The shop did not start (${code}):\n${output}`)));
  });
}

/** Those of one worker, below those that the system gives to every program's connections. */
const portsOfWorker = 2000;
const firstPort = 12_000 + (Number(process.env.TEST_PARALLEL_INDEX ?? 0) % 10) * portsOfWorker;
let lastPort = randomInt(portsOfWorker);

/** One that no other shop takes until this one listens there, or when it starts again. */
export function freePort(): Promise<number> {
  lastPort = (lastPort + 1) % portsOfWorker;
  const port = firstPort + lastPort;
  return new Promise((resolve) => {
    const probe = createServer().on('error', () => resolve(freePort()));
    probe.listen(port, 'localhost', () => probe.close(() => resolve(port)));
  });
}
