import type { Browser, BrowserContext, CDPSession, Page } from 'playwright';
import { scan } from '../../journeys/scanner.ts';
import { signIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { openTill, plainProducts } from '../../journeys/till.ts';
import { desktopContext, type Figure, median } from './figures.ts';

/** How many times slower the processor is, as on a computer that is ten years old. */
const slowness = 4;
const scans = 20;
const payments = 12;

declare global {
  interface Window {
    /** From a scanner's Enter to the end of the frame that shows its line. */
    drawnMs: number[];
  }
}

/** Until the customer sees it on the screen of an old computer, beside a page that has nothing else to do. */
export async function measureTillFrames(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop();
  const context = await desktopContext(browser);
  try {
    await context.addInitScript(watchFrames);
    const bare = await measureBareRow(context);
    const page = await context.newPage();
    await signIn(page, shop);
    await page.goto(`${shop.url}/app`);
    await openTill(page);
    const products = await plainProducts(page, shop, 160);
    const codes = products.map(({ barcode }) => barcode);
    const slowed = await context.newCDPSession(page);
    const few = await measureScans(page, slowed, codes.splice(0, 5), codes.splice(0, scans));
    const many = await measureScans(page, slowed, codes.splice(0, 75), codes.splice(0, scans));
    const paid = await measurePayments(page, slowed, codes);
    const figure = (name: string, value: number, aim?: string): Figure => ({ name, value, unit: 'ms', aim });
    return [
      figure('on an old computer: a row drawn on a bare page', median(bare)),
      figure('a scan until its line is drawn, in an order of 5 lines', median(few), 'two frames, 33'),
      figure('the same in an order of 100', median(many), 'two frames, 33'),
      figure('from “确认收款” to the next customer’s first article', median(paid), 'at most 100'),
    ];
  } finally {
    await context.close();
    await shop.stop();
  }
}

/** The first frame after the line has come into the list is the one that shows it; its end is when it has been painted. */
function watchFrames(): void {
  window.drawnMs = [];
  const newest = (): Element | null | undefined => document.querySelector('#outageCartList')?.firstElementChild;
  const listen = (event: KeyboardEvent): void => {
    if (event.key !== 'Enter' || document.querySelector('#outagePaymentDialog[open]')) return;
    const began = performance.now();
    const before = newest();
    const look = (): void => {
      if (newest() === before) {
        requestAnimationFrame(look);
        return;
      }
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        window.drawnMs.push(performance.now() - began);
        port1.close();
      };
      port2.postMessage(null);
    };
    requestAnimationFrame(look);
  };
  // Before all others, who may keep the key to themselves.
  window.addEventListener('keydown', listen, true);
}

const slowDown = (session: CDPSession, rate: number): Promise<unknown> =>
  session.send('Emulation.setCPUThrottlingRate', { rate });

async function measureBareRow(context: BrowserContext): Promise<number[]> {
  const page = await context.newPage();
  await page.goto('data:text/html,<input autofocus><div id="outageCartList"></div>');
  await page.evaluate(() => {
    window.addEventListener('keydown', ({ key }) => {
      if (key !== 'Enter') return;
      const row = document.createElement('p');
      row.textContent = 'Yerba 1 × $ 2.500,00';
      document.querySelector('#outageCartList')?.prepend(row);
    });
  });
  await slowDown(await context.newCDPSession(page), slowness);
  for (let count = 0; count < scans; count += 1) await scanAndRest(page, '7790000000011');
  const times = await page.evaluate(() => window.drawnMs);
  await page.close();
  return times;
}

async function scanAndRest(page: Page, code: string): Promise<void> {
  const count = await page.evaluate(() => window.drawnMs.length);
  await scan(page, code);
  await page.waitForFunction((before) => window.drawnMs.length > before, count);
  // Nothing of the last one may still run when the next one comes.
  await page.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)));
}

async function measureScans(page: Page, session: CDPSession, before: string[], codes: string[]): Promise<number[]> {
  await slowDown(session, 1);
  for (const code of before) await scanAndRest(page, code);
  await slowDown(session, slowness);
  const done = await page.evaluate(() => window.drawnMs.length);
  for (const code of codes) await scanAndRest(page, code);
  return page.evaluate((start) => window.drawnMs.slice(start), done);
}

/** Nobody confirms a sum that he hasn’t read; by then the browser is done with opening the dialog. */
const readingMs = 500;

async function pay(page: Page): Promise<void> {
  await page.keyboard.press('F2');
  await page.locator('#outagePaymentDialog[open]').waitFor();
  await page.waitForTimeout(readingMs);
  await page.keyboard.press('Enter');
}

/** The next code comes as soon as the till takes it. */
async function measurePayments(page: Page, session: CDPSession, codes: string[]): Promise<number[]> {
  const times: number[] = [];
  await slowDown(session, slowness);
  for (const code of codes.slice(0, payments)) {
    const ready = page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          // Searching the whole page at each frame would cost more than what is measured.
          const [form, dialog, list] = ['#outagePaymentForm', '#outagePaymentDialog', '#outageCartList'].map((id) =>
            document.querySelector<HTMLElement>(id),
          );
          const listen = (): void => {
            const began = performance.now();
            const look = (): void => {
              const isFree =
                !dialog?.hasAttribute('open') && !list?.firstElementChild?.hasAttribute('data-outage-item');
              if (isFree) resolve(performance.now() - began);
              else requestAnimationFrame(look);
            };
            look();
          };
          form?.addEventListener('submit', listen, { capture: true, once: true });
        }),
    );
    await pay(page);
    const free = await ready;
    const done = await page.evaluate(() => window.drawnMs.length);
    await scanAndRest(page, code);
    times.push(free + (await page.evaluate((start) => window.drawnMs[start] ?? Number.NaN, done)));
  }
  return times;
}
