import { setTimeout as wait } from 'node:timers/promises';
import { type BrowserContext, expect } from '@playwright/test';
import { type RequestFailure, type RequestsHit, testPaths } from '../server/test-controls';
import type { Fault } from './faults';
import type { ShopProcess } from './shop-process';

const longestStartMs = 60_000;

/** Somebody at a page, about to press the key that something goes wrong with. */
export interface Sufferer {
  device: BrowserContext;
  computer: StoreComputer;
  /** What the key sends. */
  requests: RequestsHit;
  /** Settles once the key has sent it. */
  press(times: number): Promise<void>;
  reload(): Promise<void>;
  /** Somebody else does the same, to the same thing. */
  somebodyElse(): Promise<void>;
}

/** The computer of a shop with test controls, whose power may be cut by several people at once. */
export class StoreComputer {
  #restart: Promise<void> | null = null;
  cuts = 0;

  constructor(readonly shop: ShopProcess) {}

  /** Settles once it is on again. Who cuts it first may do something while it is off. */
  cutPower(whileOff?: () => void): Promise<void> {
    this.#restart ??= this.#startAnew(whileOff).finally(() => {
      this.#restart = null;
    });
    return this.#restart;
  }

  async #startAnew(whileOff?: () => void): Promise<void> {
    this.cuts += 1;
    await this.shop.kill();
    whileOff?.();
    await this.shop.startAgain();
  }

  /** Waits for the power, if need be. */
  async order(fault: RequestsHit & RequestFailure): Promise<void> {
    const headers = { 'content-type': 'application/json' };
    const order = { method: 'POST', headers, body: JSON.stringify(fault) };
    await expect(() => fetch(this.shop.url + testPaths.faults, order)).toPass({ timeout: longestStartMs });
  }
}

/** Settles once the fault is over, whatever came of the press. */
export async function pressUnder(fault: Fault, sufferer: Sufferer): Promise<void> {
  const { device, computer, requests } = sufferer;
  if (fault.kind === 'request') await computer.order({ ...requests, ...fault.failure, times: fault.times });
  await Promise.all([
    sufferer.press(fault.kind === 'second press' ? 2 : 1),
    fault.kind === 'somebody else' && sufferer.somebodyElse(),
  ]);
  if ('afterMs' in fault) await wait(fault.afterMs);
  if (fault.kind === 'power cut') await computer.cutPower();
  if (fault.kind === 'page reloaded') await sufferer.reload();
  if (fault.kind === 'no line') {
    await device.setOffline(true);
    await wait(fault.forMs);
    await device.setOffline(false);
  }
}
