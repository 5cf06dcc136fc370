import { cpSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import type { Chance } from '../client/core/chance-under-test';
import type { StoreComputer } from './faults-at-work';
import { expect } from './faults-clerk';

/** Of the shop's data a copy is made now and then, and after a bad night the last one is put back while the tills go on. */
export class Nights {
  readonly #copy = mkdtempSync(join(tmpdir(), 'last-night-'));
  readonly #end = new AbortController();
  readonly #passing: Promise<void>;
  /** How often a copy was put back. */
  restored = 0;

  constructor(
    private readonly computer: StoreComputer,
    private readonly chance: Chance,
  ) {
    this.#passing = this.#pass();
  }

  async end(): Promise<void> {
    this.#end.abort();
    await this.#passing;
    rmSync(this.#copy, { recursive: true });
  }

  async #pass(): Promise<void> {
    const { signal } = this.#end;
    await this.#whileOff((dataDir) => replace(dataDir, this.#copy));
    for (;;) {
      await wait(this.chance.whole(15_000, 45_000), undefined, { signal }).catch(() => {});
      if (signal.aborted) return;
      if (this.chance.happens(3)) await this.#whileOff((dataDir) => replace(dataDir, this.#copy));
      else {
        const part = this.chance.oneOf(['', 'stores']);
        await this.#whileOff((dataDir) => replace(join(this.#copy, part), join(dataDir, part)));
        this.restored += 1;
      }
    }
  }

  /** Others may have cut the power at this very moment: then there was no time for it. */
  async #whileOff(work: (dataDir: string) => void): Promise<void> {
    for (let isDone = false; !isDone; )
      await this.computer.cutPower(() => {
        work(this.computer.shop.dataDir);
        isDone = true;
      });
  }
}

function replace(from: string, to: string): void {
  for (const name of readdirSync(to)) rmSync(join(to, name), { recursive: true, force: true });
  cpSync(from, to, { recursive: true });
}

/** A till that is open asks its cashier for that, with the order on the screen. */
export async function signInWheneverAsked(page: Page, signIn: (page: Page) => Promise<void>): Promise<void> {
  const dialog = page.locator('body:has(#outageCheckoutDialog[open]) #cashierEntryDialog[open]');
  await page.addLocatorHandler(dialog, async () => {
    // The shop may be closed just now. Whoever waits for the till himself says so in the end, and a page may go meanwhile.
    await expect(async () => {
      if (page.isClosed() || !(await dialog.isVisible())) return;
      await signIn(page);
      await dialog.waitFor({ state: 'hidden' });
    })
      .toPass({ timeout: 90_000 })
      .catch(() => {});
  });
}

/** Else there is nothing to count until the next one begins. */
export async function isShiftKnown(page: Page): Promise<boolean> {
  const [open, next] = [page.locator('#outageShiftCloseForm'), page.locator('#outageShiftOpenForm')];
  await expect(open.or(next).filter({ visible: true })).toBeVisible({ timeout: 90_000 });
  if (!(await open.isVisible())) return false;
  await expect(open.locator('[name="counted_cash"]')).toHaveValue(/./);
  return true;
}
