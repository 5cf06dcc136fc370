import { type ChildProcess, spawn } from 'node:child_process';
import { cpSync, existsSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
/** Set by the run that has built them, so that runs beside one another don't share them. */
const preparedFolder = (): string => process.env.PREPARED_SHOP ?? join(root, '.cache/prepared-shop');
export const clientDir = (): string => join(preparedFolder(), 'client');
export const dataTemplate = (): string => join(preparedFolder(), 'data');
export const password = 'journey-pass-1';

export interface ShopOptions {
  dataDir?: string;
  host?: 'android' | 'windows';
  port?: number;
  env?: Record<string, string>;
}

export interface ShopProcess {
  url: string;
  port: number;
  dataDir: string;
  /** Ends it in good order and removes its data. */
  stop(): Promise<void>;
  /** As when the power goes. Its data stay, for another shop to start from. */
  kill(): Promise<void>;
}

/** Starts a shop of its own on a free port, from a copy of the filled demo store unless a folder is given. */
export async function launchShop({ dataDir, host, port = 0, env = {} }: ShopOptions = {}): Promise<ShopProcess> {
  const folder = dataDir ?? mkdtempSync(join(tmpdir(), 'shop-'));
  if (!dataDir && existsSync(dataTemplate())) cpSync(dataTemplate(), folder, { recursive: true });
  const child = spawn(
    process.execPath,
    ['--import', 'tsx', 'scripts/start.ts', '--client', clientDir(), ...(host ? ['--host', host] : [])],
    {
      cwd: root,
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        ...process.env,
        PORT: String(port),
        HOST_PORT: '0',
        DATA_DIR: folder,
        DEMO_PASSWORD: password,
        NODE_OPTIONS: '',
        ...env,
      },
    },
  );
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
    stop: async () => {
      await end('SIGTERM');
      if (folder !== dataTemplate()) rmSync(folder, { recursive: true, force: true });
    },
    kill: () => end('SIGKILL'),
  };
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

export function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const probe = createServer().on('error', reject);
    probe.listen(0, '127.0.0.1', () => {
      const address = probe.address();
      probe.close(() => resolve(typeof address === 'object' && address ? address.port : 0));
    });
  });
}
