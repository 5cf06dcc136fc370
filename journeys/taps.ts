import { setTimeout as wait } from 'node:timers/promises';
import type { Locator, Page } from '@playwright/test';

/** The product takes a tap that follows sooner, at about the same place, for the second half of a double tap. */
const apartMs = 400;
const taught = new WeakSet<object>();

/** Whoever taps has seen what his last tap did: from now on all journeys of this worker tap like that. */
export function unhurried(page: Page): void {
  const locators: Pick<Locator, 'tap'> = Object.getPrototypeOf(page.locator('body'));
  if (taught.has(locators)) return;
  taught.add(locators);
  const { tap } = locators;
  let last = Number.NEGATIVE_INFINITY;
  locators.tap = async function (...options) {
    await wait(Math.max(0, last + apartMs - performance.now()));
    await tap.apply(this, options);
    last = performance.now();
  };
}
