import { Chance } from '../client/core/chance-under-test';
import { seedOfRun } from './faults';
import { takeClock } from './page-clock';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import { SwallowedReads } from './swallowed-reads';
import { Visitor } from './visitor';

test.slow();
for (const host of [undefined, 'android'] as const) {
  test.describe(host ? 'in the phone app' : 'in a browser', () => {
    test.use({ host, viewport: host ? phone : desktop, hasTouch: Boolean(host) });

    test('no silence stops a page', async ({ page, ownShop }) => {
      const seed = seedOfRun();
      const reads = new SwallowedReads(seed);
      await takeClock(page);
      await reads.watch(page);
      await openSignedIn(page, ownShop);
      await expect(page.locator('#posSyncButton')).toContainText('已连接');
      // They explain what is wrong with the line, or which papers run out.
      const news = page.locator('#confirmCalendarReminder, .lumatra-backup-choice .key.main').filter({ visible: true });
      // One may close by itself, and another open, while they are looked at: nothing here waits for either.
      const close = (): Promise<void> =>
        news.evaluateAll((keys) => {
          for (const key of keys) if (key instanceof HTMLElement) key.click();
        });
      await page.addLocatorHandler(news.first(), close, { noWaitAfter: true });
      const visitor = new Visitor(page, reads, new Chance(seed), host === 'android');
      await visitor.visitAll();
      expect(visitor.findings).toEqual([]);
    });
  });
}
