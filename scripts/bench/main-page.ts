/*
 * Compares how long the signed-in page needs until it is usable with how long the same requests
 * need without the app. Each round reloads the app, reads its requests from the browser's resource
 * timings, and replays them from an empty page in the same order of dependence. The medians of
 * both and their ratio are the result. Both parts use one page and one session, so they run
 * strictly in turn.
 */
import type { Browser, Page } from 'playwright';
import { signIn } from '../../journeys/shop.ts';
import { launchShop, type ShopProcess } from '../../journeys/shop-process.ts';
import { desktopContext, type Figure, median } from './figures.ts';

/** One request of the page's start: what was asked for, and which requests had ended before. */
interface StartRequest {
  address: string;
  /**
   * Milliseconds since the page's navigation began, like `ends`.
   */
  begins: number;
  ends: number;
}

const rounds = 7;

/**
 * A signed-in reload until the overview shows the shop's figures, beside an empty page that asks for the same things:
 * each request begins there when those are answered that the product had waited for.
 */
export async function measureMainPage(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop();
  const context = await desktopContext(browser);
  try {
    const page = await context.newPage();
    await signIn(page, shop);
    const usable: number[] = [];
    const bare: number[] = [];
    // A first reload whose time is dropped, so that the rounds don't include the first visit after
    // signing in.
    await reloadUntilUsable(page, shop);
    for (let round = 0; round < rounds; round += 1) {
      const { time, requests } = await reloadUntilUsable(page, shop);
      usable.push(time);
      bare.push(await askForTheSame(page, shop, requests));
    }
    const [usableTime, bareTime] = [median(usable), median(bare)];
    return [
      { name: 'signed-in reload until the main page is usable', value: usableTime, unit: 'ms' },
      { name: 'the same requests from an empty page', value: bareTime, unit: 'ms' },
      { name: 'times as long', value: usableTime / bareTime, unit: '×', aim: 'less than 2' },
    ];
  } finally {
    await context.close();
    await shop.stop();
  }
}

async function reloadUntilUsable(page: Page, shop: ShopProcess): Promise<{ time: number; requests: StartRequest[] }> {
  // Returns as soon as the navigation is committed, so that the watching below starts early. The
  // page's clock runs from the start of the navigation, so the time before the watching is
  // included.
  await page.goto(`${shop.url}/app`, { waitUntil: 'commit' });
  const time = await page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // Looks once per frame until the badge is marked `online`.
        const look = (): void => {
          const badge = document.querySelector('#overviewDatabaseBadge');
          if (badge?.classList.contains('online')) resolve(performance.now());
          else requestAnimationFrame(look);
        };
        look();
      }),
  );
  return { time, requests: await requestsUntil(page, time) };
}

/**
 * Keeps requests to the shop's own origin that were complete by the given time. Those still
 * running, such as an open stream, are left out: a replay would wait for their end.
 */
export const requestsUntil = (page: Page, time: number): Promise<StartRequest[]> =>
  page.evaluate(
    (until) =>
      performance
        .getEntriesByType('resource')
        .map((entry) => ({
          address: entry.name,
          begins: entry.startTime,
          ends: (entry as PerformanceResourceTiming).responseEnd,
        }))
        .filter(({ address, ends }) => address.startsWith(location.origin) && ends > 0 && ends <= until),
    time,
  );

/** The time that an empty page takes to load and to get the same answers. */
export async function askForTheSame(page: Page, shop: ShopProcess, requests: StartRequest[]): Promise<number> {
  // An address of the same origin, so that the requests below carry the session's cookies.
  await page.goto(`${shop.url}/no-such-page`);
  return page.evaluate(async (wanted) => {
    const started = performance.now();
    const answers: Promise<unknown>[] = [];
    for (const { address, begins } of wanted) {
      // Answers and `wanted` share their indexes. If A runs from 0 to 40 and B from 10 to 60, C,
      // which begins at 50, waits for A only. The entries come ordered by their start, so whatever
      // ended before a request stands ahead of it.
      const waitedFor = answers.filter((_, index) => (wanted[index]?.ends ?? 0) <= begins);
      const ask = async (): Promise<void> => {
        await Promise.all(waitedFor);
        await (await fetch(address)).arrayBuffer();
      };
      answers.push(ask());
    }
    await Promise.all(answers);
    const [loading] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    // The load of the empty page plus the replay; the gap between the two isn't counted.
    return (loading?.domContentLoadedEventEnd ?? 0) + performance.now() - started;
  }, requests);
}
