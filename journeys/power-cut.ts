import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, type BrowserContextOptions, chromium, expect, type Page } from '@playwright/test';
import { chromiumArguments, chromiumPath } from '../scripts/chromium.ts';
import type { ShopProcess } from './shop-process.ts';

/** What the pages are shown on: a phone's screen in the phone app, else a computer's. */
export function screenOf(host: ShopProcess['host']): BrowserContextOptions {
  const isPhone = host === 'android';
  return {
    viewport: isPhone ? { width: 390, height: 844 } : { width: 1280, height: 800 },
    hasTouch: isPhone,
    locale: 'zh-CN',
    timezoneId: 'America/Argentina/Buenos_Aires',
  };
}

/** A device with a disk of its own, whose power may go at any moment. Its pages are shown as the shop shows them. */
export class PoweredDevice {
  readonly #disk = mkdtempSync(join(tmpdir(), 'device-'));
  #context: BrowserContext | undefined;
  #processGroup = 0;
  #hostFiles: HostFiles | undefined;

  /** `prepare` runs at every start, before a page opens. */
  constructor(
    readonly shop: ShopProcess,
    private readonly prepare = async (_context: BrowserContext): Promise<void> => {},
  ) {}

  get context(): BrowserContext {
    if (!this.#context) throw new Error('The device is off.');
    return this.#context;
  }

  async switchOn(): Promise<BrowserContext> {
    this.#context = await chromium.launchPersistentContext(this.#disk, {
      ...screenOf(this.shop.host),
      args: chromiumArguments,
      executablePath: chromiumPath(),
    });
    this.#processGroup = processGroupOf(await browserProcessOf(this.#context));
    // The loader that runs the bench marks functions by name, and so do those that are handed to a page.
    await this.#context.addInitScript('globalThis.__name = (value) => value');
    if (this.#hostFiles) await putBack(this.#context, this.#hostFiles);
    await this.prepare(this.#context);
    return this.#context;
  }

  /** In good order: all that its pages keep reaches the disk. A sign-in takes half a minute to get there by itself. */
  async switchOff(): Promise<void> {
    await this.#context?.close();
    this.#context = undefined;
  }

  /** Browsers write what pages keep in `localStorage` after five seconds, and then about once a minute. */
  async untilStorageWritten(since: number): Promise<void> {
    const folder = join(this.#disk, 'Default/Local Storage/leveldb');
    const lastWrite = (): number =>
      Math.max(...readdirSync(folder).map((name) => statSync(join(folder, name)).mtimeMs));
    await expect.poll(lastWrite, { timeout: 180_000, intervals: [200] }).toBeGreaterThan(since);
  }

  /** Settles once nothing of it runs any more. */
  async cutPower(): Promise<void> {
    const shown = this.context.pages().find((page) => page.url().startsWith(this.shop.url));
    if (this.shop.host && shown) this.#hostFiles = await lastFilesOfHost(shown, this.shop.url);
    const ended = new Promise((resolve) => this.context.once('close', resolve));
    process.kill(-this.#processGroup, 'SIGKILL');
    await ended;
    // What still held the disk's files would have the next start take them for damaged.
    await expect.poll(() => isGroupRunning(this.#processGroup), { timeout: 60_000, intervals: [20] }).toBe(false);
    this.#context = undefined;
  }

  /** For good. */
  async discard(): Promise<void> {
    await this.switchOff();
    rmSync(this.#disk, { recursive: true, force: true });
  }
}

async function browserProcessOf(context: BrowserContext): Promise<number> {
  const session = await context.browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send('SystemInfo.getProcessInfo')) ?? {};
  const browser = processInfo.find(({ type }) => type === 'browser');
  if (!browser) throw new Error('The browser does not say which process it is.');
  return browser.id;
}

/** All that were started with it. Where a script has started the browser, the script leads them. */
const processGroupOf = (id: number): number =>
  Number(execFileSync('ps', ['-o', 'pgid=', '-p', String(id)], { encoding: 'utf8' }));

/** Ended ones stay in the system's list until somebody has asked what became of them. */
function isGroupRunning(leader: number): boolean {
  const processes = execFileSync('ps', ['-eo', 'pgid=,stat='], { encoding: 'utf8' }).trim().split('\n');
  return processes.some((line) => {
    const [group, state = ''] = line.trim().split(/\s+/);
    return Number(group) === leader && !state.startsWith('Z');
  });
}

type HostFiles = readonly (readonly [name: string, text: string])[];

/**
 * What the phone app and the desktop shell have answered is on their disk. Their stand-ins keep it in the browser's storage,
 * of which the last minute is lost with the power: so it is taken along, as it is when the page has done its last.
 */
async function lastFilesOfHost(page: Page, securityOrigin: string): Promise<HostFiles> {
  const session = await page.context().newCDPSession(page);
  await session.send('Debugger.enable');
  await session.send('Debugger.pause');
  const { entries } = await session.send('DOMStorage.getDOMStorageItems', {
    storageId: { securityOrigin, isLocalStorage: true },
  });
  return entries.flatMap(([name = '', text = '']) => (name.startsWith('stand-in:') ? [[name, text] as const] : []));
}

/** Before the first page opens. */
const putBack = (context: BrowserContext, files: HostFiles): Promise<unknown> =>
  context.addInitScript(
    ({ files, cut }) => {
      // Also runs in frames that have no storage, and whenever a page is loaded again.
      if (location.protocol !== 'http:' || localStorage.getItem('power-cut') === cut) return;
      for (const name of Object.keys(localStorage)) if (name.startsWith('stand-in:')) localStorage.removeItem(name);
      for (const [name, text] of files) localStorage.setItem(name, text);
      localStorage.setItem('power-cut', cut);
    },
    { files, cut: randomUUID() },
  );
