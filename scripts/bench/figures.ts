import type { Browser, BrowserContext } from 'playwright';

export interface Figure {
  name: string;
  value: number;
  unit: string;
  /** What we want it to be. */
  aim?: string;
}

export type Bench = (browser: Browser) => Promise<Figure[]>;

export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

/** A desktop browser without the program cache, which would hide what a start costs. */
export async function desktopContext(browser: Browser): Promise<BrowserContext> {
  const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, serviceWorkers: 'block' });
  // The loader that runs these files marks functions by name, and so do those that are handed to a page.
  await context.addInitScript('globalThis.__name = (value) => value');
  return context;
}
