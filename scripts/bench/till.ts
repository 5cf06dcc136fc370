/*
 * Measures in a real browser how quickly a till answers, and gathers the figures into one list.
 * The large-shop part starts a shop of its own, signs in, opens the outage tab and waits for its
 * catalogue, then times the same sample of codes twice: alone, and during a renewal. The timing
 * runs inside the page, so the trip between this process and the browser is not part of a figure.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright';
import type { CashierEntryDialog } from '../../client/checkout/services.ts';
import { signIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { desktopContext, type Figure, median } from './figures.ts';
import { measureTillFrames } from './till-frames.ts';
import { measureTillMemory } from './till-memory.ts';

const productCount = 50_000;
const codes = 60;

/**
 * Each measurement is awaited before the next begins, so they don't compete for the machine.
 */
export async function measureTill(browser: Browser): Promise<Figure[]> {
  return [
    ...(await measureTillFrames(browser)),
    ...(await measureLargeShop(browser)),
    ...(await measureTillMemory(browser)),
  ];
}

/** A till with a very large shop: how long a code takes to its line in the cart, and whether a new catalogue gets in its way. */
async function measureLargeShop(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop({
    dataDir: mkdtempSync(join(tmpdir(), 'bench-shop-')),
    env: { DEMO_PRODUCTS: String(productCount) },
  });
  const context = await desktopContext(browser);
  try {
    const page = await context.newPage();
    await signIn(page, shop);
    await page.goto(`${shop.url}/app`);
    await page.waitForFunction(() => window.OutageCheckout?.activate);
    await page.evaluate(letAnybodySell);
    await page.locator('.tab[data-tab="outage"]').first().click();
    // Being attached is enough: the status needn't be visible. Its class tells that a catalogue is
    // there.
    await page.locator('#outageSettingsDataStatus:is(.live, .backup)').waitFor({ state: 'attached', timeout: 60_000 });
    const reply = await page.request.get(`${shop.url}/api/outage-checkout/catalog`);
    const { products }: { products: { barcode: string }[] } = await reply.json();
    // With 50,000 products the step is 833, which spreads the codes over the whole catalogue.
    // Fewer than 60 products would give a step of 0, and no code would be chosen.
    const step = Math.floor(products.length / codes);
    const scanned = products.filter((_, place) => place % step === 0).map(({ barcode }) => barcode);

    const alone = await page.evaluate(scanAll, scanned);
    const renewing = await scanWhileRenewing(page, scanned);
    return [
      {
        name: `a code among ${productCount} products, in the cart and drawn`,
        value: median(alone),
        unit: 'ms',
        aim: 'one frame, 16',
      },
      {
        name: 'the slowest of them, in an order of 60 lines',
        value: Math.max(...alone),
        unit: 'ms',
        aim: 'at most 50',
      },
      { name: 'the same while the catalogue is renewed', value: median(renewing), unit: 'ms', aim: 'one frame, 16' },
      { name: 'the slowest of them', value: Math.max(...renewing), unit: 'ms', aim: 'at most 50' },
    ];
  } finally {
    await context.close();
    await shop.stop();
  }
}

/** The cashier's sign-in is not what is measured. */
function letAnybodySell(): void {
  const dialog: CashierEntryDialog = {
    paint: () => {},
    open: async ({ scope }) => {
      // The shift repeats the ids it was asked for, so it belongs to the same account, device and
      // store.
      const { resource_id, account_key, device_id, store_id } = scope();
      const shift = { id: 'shift', resource_id, user_id: account_key, device_id, store_id, register_code: '1' };
      return {
        entry_id: 'entry',
        opening_cash_cents: 0,
        cashier: { id: 1, number: '1', name: 'Ana' },
        shift: { ...shift, opening_cash_cents: 0, status: 'open', opened_at: new Date().toISOString() },
      };
    },
  };
  window.VarnoCashierEntry = dialog;
}

/** For each code the work from Enter to the new line's place on the screen. */
async function scanAll(scanned: string[]): Promise<number[]> {
  // Playwright sends this function to the page as text, so its helper has to stand inside it.
  const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));
  const field = document.querySelector<HTMLInputElement>('#outageBarcodeInput');
  const times: number[] = [];
  for (const code of scanned) {
    // A frame's callback runs before that frame is painted. The second one comes after the former
    // line's painting, which is thus not counted.
    await nextFrame();
    await nextFrame();
    if (!field) return [];
    field.value = code;
    const began = performance.now();
    field.form?.requestSubmit();
    // Asking for the place forces the layout at once, within the measured time.
    document.querySelector(`[data-outage-item$="${code}"]`)?.getBoundingClientRect();
    times.push(performance.now() - began);
  }
  return times;
}

async function scanWhileRenewing(page: Page, scanned: string[]): Promise<number[]> {
  // Not awaited here, so that the renewal is under way while the codes are scanned.
  const renewing = page.evaluate(() => window.OutageCheckout?.refreshCatalog?.({ quiet: false }));
  const times = await page.evaluate(scanAll, scanned);
  await renewing;
  return times;
}
