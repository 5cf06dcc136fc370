/*
 * Measures how smoothly two sales charts follow a pinch on a phone-sized page. The charts are
 * drawn once, then each is pinched in turn through a single DevTools session while the page itself
 * records the time between frames. The touches come from here and the frame times from the page,
 * so both run side by side and the gesture must outlast the recording.
 */
import type { Browser, CDPSession, Page } from 'playwright';
import { phone, signIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { type Figure, median } from './figures.ts';

const charts = {
  'a month of takings': '#salesDailyTrend',
  'twelve days compared': '#salesPeriodComparison',
} as const;

/** Two fingers on the sales reports' curves, in the phone app: they zoom in and out while they wander. */
export async function measureCurves(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop({ host: 'android' });
  const context = await browser.newContext({ viewport: phone, hasTouch: true, serviceWorkers: 'block' });
  try {
    // Functions given to evaluate travel as source text, and a call to __name inside them would
    // fail in a page that doesn't define it.
    await context.addInitScript('globalThis.__name = (value) => value');
    const page = await context.newPage();
    await signIn(page, shop);
    await page.goto(`${shop.url}/app`);
    await drawCurves(page);
    const session = await context.newCDPSession(page);
    const figures: Figure[] = [];
    for (const [name, chart] of Object.entries(charts)) {
      const frames = await measurePinch(page, session, `${chart} svg`);
      figures.push(
        { name: `${name}, zoomed: a frame`, value: median(frames), unit: 'ms', aim: '16' },
        { name: 'the slowest of them', value: Math.max(...frames), unit: 'ms', aim: 'at most 33' },
      );
    }
    return figures;
  } finally {
    await context.close();
    await shop.stop();
  }
}

async function drawCurves(page: Page): Promise<void> {
  await page.getByRole('button', { name: '报表', exact: true }).click();
  await page.locator('[data-sales-range="30"][data-sales-prefix="salesDocuments"]').click();
  await page.locator('#salesDailyTrend .sales-trend-point').first().waitFor();
  await page.locator('#salesComparisonDetails > summary').click();
  await page.locator('[data-sales-comparison-unit="day"]').click();
  await page.locator('#salesComparisonPeriodTrigger').click();
  await page.locator('[data-period-value="12"]').click();
  // Counting starts at 0, so this is the twelfth series. It need only be in the document, not
  // visible.
  await page.locator('.sales-comparison-series').nth(11).waitFor({ state: 'attached' });
  // The page still loads its other areas.
  await page.waitForTimeout(6000);
}

async function measurePinch(page: Page, session: CDPSession, picture: string): Promise<number[]> {
  const target = page.locator(picture);
  await target.evaluate((element) => element.scrollIntoView({ block: 'center' }));
  // The curves come in for a second.
  await page.waitForTimeout(1500);
  const box = await target.boundingBox();
  if (!box) throw new Error(`${picture} isn't shown.`);
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  // The fingers lie on a slanted line through the chart's centre, opposite each other: with 30 for
  // away, one is 30 px left and 10 px up, the other 30 px right and 10 px down. Wander moves both
  // sideways together, which pans without zooming.
  const fingers = (away: number, wander = 0) => [
    { x: x - away + wander, y: y - away / 3, id: 0 },
    { x: x + away + wander, y: y + away / 3, id: 1 },
  ];
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: ReturnType<typeof fingers>) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints });

  // One finger lands before the other, as on a real screen; the second event lists both, since a
  // touch event carries the points that are down.
  await send('touchStart', fingers(25).slice(0, 1));
  await send('touchStart', fingers(25));
  // Not awaited yet, or the frames would be over before the fingers move.
  const frames = page.evaluate(measureFrames, 1500);
  // Lasts 100 ms longer than the recording, so that its last frames still have movement in them.
  const until = Date.now() + 1600;
  for (let step = 0; Date.now() < until; step += 1) {
    // The distance swings between 25 and 95: at step 0 the cosine is 1 and 60 - 35 gives 25, where
    // the fingers landed, so the gesture starts without a jump.
    await send('touchMove', fingers(60 - 35 * Math.cos(step / 30), 20 * Math.sin(step / 10)));
  }
  await send('touchEnd', []);
  return frames;
}

/** How long each frame lasts. */
async function measureFrames(duration: number): Promise<number[]> {
  const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));
  const times: number[] = [];
  const began = await nextFrame();
  // The first frame only sets the starting time. Each later one adds its distance from the one
  // before, so the list has at least one entry.
  for (let before = began; before - began < duration; ) {
    const now = await nextFrame();
    times.push(now - before);
    before = now;
  }
  return times;
}
