import type { Page } from '@playwright/test';

/**
 * From now on the page's time can be moved on (`page.clock.runFor`) instead of waited for. It runs by itself as well. To
 * be called before the page opens.
 */
export async function takeClock(page: Page): Promise<void> {
  await page.clock.install();
  await page.addInitScript(() => {
    // The browser's own goes by the real time.
    AbortSignal.timeout = (milliseconds) => {
      const ending = new AbortController();
      setTimeout(() => ending.abort(new DOMException('signal timed out', 'TimeoutError')), milliseconds);
      return ending.signal;
    };
  });
}
