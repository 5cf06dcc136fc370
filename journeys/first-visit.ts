import { setTimeout as wait } from 'node:timers/promises';
import type { Browser, Page } from '@playwright/test';
import type { Chance } from '../client/core/chance-under-test';
import { type Losses, type LostAnswer, loseAnswers } from './lost-answers';
import { type Key, keysOnScreen, onScreen, signsOfWaiting } from './pages-of-menu';
import { desktop, signIn } from './shop';
import type { ShopProcess } from './shop-process';

/** Somebody opens the product for the first time on a device, on a line that loses answers, and looks at everything. */

export interface Opening {
  place: string;
  ms: number;
  /** What is wrong with it; empty when nothing is. */
  wrong: string;
}

export interface FirstVisit {
  /** Until its program ran. */
  startMs: number;
  openings: Opening[];
  lost: LostAnswer[];
}

/** Nobody looks at a page any longer. */
const longestMs = 60_000;
const mostMs = 35_000;
/** By then whoever waits has to be told. */
const quickMs = 1000;
const lookEveryMs = 50;

export async function visitFirst(
  browser: Browser,
  shop: ShopProcess,
  chance: Chance,
  losses: Losses,
): Promise<FirstVisit> {
  const context = await browser.newContext({ viewport: desktop, locale: 'zh-CN' });
  // The loader that runs these files marks functions by name, and so do those that are handed to a page.
  await context.addInitScript('globalThis.__name = (value) => value');
  const page = await context.newPage();
  const visit: FirstVisit = { startMs: 0, openings: [], lost: [] };
  try {
    await signIn(page, shop);
    await loseAnswers(shop.url, losses);
    visit.startMs = await openPage(page, shop);
    const news = page.locator('#confirmCalendarReminder, .lumatra-backup-choice .key.main').filter({ visible: true });
    await page.addLocatorHandler(news.first(), (key) => key.click().catch(() => {}), { noWaitAfter: true });
    await openAll(page, chance, visit.openings);
  } finally {
    visit.lost = await loseAnswers(shop.url, null);
    await context.close();
  }
  return visit;
}

/** All that it begins with is there; else it starts anew by itself. */
const isWhole = (): boolean =>
  'TarvelBootstrap' in window && 'LumatraAppBridge' in window && document.styleSheets.length > 0;

/** Whoever sees nothing come loads it anew. */
async function openPage(page: Page, { url }: ShopProcess): Promise<number> {
  const begun = Date.now();
  const isRunning = async (): Promise<boolean> => {
    try {
      await page.goto(`${url}/app`, { waitUntil: 'commit', timeout: 10_000 });
      await page.waitForFunction(isWhole, undefined, { timeout: longestMs });
      return true;
    } catch {
      return false;
    }
  };
  while (!(await isRunning()));
  return Date.now() - begun;
}

interface Place {
  key: Key;
  above: readonly Key[];
}

/** Everything that a key leads to, in any order. */
async function openAll(page: Page, chance: Chance, openings: Opening[]): Promise<void> {
  const known = new Set<string>();
  const places: Place[] = [];
  const lookAround = async (above: readonly Key[]): Promise<void> => {
    for (const key of await keysOnScreen(page)) {
      if (!known.has(key.selector)) places.push({ key, above });
      known.add(key.selector);
    }
  };
  await lookAround([]);
  while (places.length > 0) {
    const [place] = places.splice(chance.whole(0, places.length - 1), 1);
    if (!place) return;
    const { key, above } = place;
    const name = [...above, key].map((one) => one.name).join(' › ');
    try {
      for (const before of above) if (!(await onScreen(page, key).isVisible())) await open(page, before);
      openings.push({ place: name, ...(await open(page, key)) });
    } catch (error) {
      openings.push({ place: name, ms: longestMs, wrong: String(error) });
      continue;
    }
    if (key.opensDialog) await page.keyboard.press('Escape');
    else await lookAround([...above, key]);
  }
}

async function open(page: Page, key: Key): Promise<Omit<Opening, 'place'>> {
  // What lies over it is cleared away first.
  await onScreen(page, key).click({ timeout: longestMs, trial: true });
  const begun = Date.now();
  await onScreen(page, key).click({ timeout: longestMs });
  let saidAt = Date.now();
  let wasSilent = false;
  for (;;) {
    const ms = Date.now() - begun;
    if (await isOpen(page, key)) return { ms, wrong: ms > mostMs ? 'too late' : wasSilent ? 'said nothing' : '' };
    if (ms > longestMs) return { ms, wrong: 'never opened' };
    if ((await signsOfWaiting(page)).length > 0) saidAt = Date.now();
    else if (Date.now() - saidAt > quickMs) wasSilent = true;
    await wait(lookEveryMs);
  }
}

/** The key is marked, and all that belongs to its page has come. */
const isOpen = (page: Page, { selector, opensDialog }: Key): Promise<boolean> =>
  page.evaluate(
    ({ selector, opensDialog }) => {
      const isSeen = (element: Element | null): boolean => element?.checkVisibility() ?? false;
      if (opensDialog) return isSeen(document.querySelector('dialog[open]'));
      const keys = [...document.querySelectorAll(selector)].filter(isSeen);
      const panel = document.querySelector('.tab-panel.active');
      const missing = [
        ...(panel?.querySelectorAll(':scope > template[data-area]:first-child, [data-missing-area]') ?? []),
      ];
      return (
        keys.some((key) => key.matches('[aria-current], [aria-selected="true"]')) &&
        isSeen(panel) &&
        panel?.ariaBusy !== 'true' &&
        !missing.some((part) => isSeen(part.localName === 'template' ? part.parentElement : part))
      );
    },
    { selector, opensDialog },
  );
