/*
 * Walks through the tutorial on a phone and on a desktop screen. It opens each category in turn,
 * waits for its picture, and checks that the arrows stay inside the picture and carry numbers of
 * steps that exist. At the end it leaves the tab and comes back, which keeps the last category,
 * and then reloads, which leads back to the first page.
 */
import type { Locator, Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop';

async function openTutorial(page: Page): Promise<void> {
  await page.locator('.tab[data-tab="management"]').click();
  await page.locator('#managementSubnav').getByRole('button', { name: '教程' }).click();
}

/** Each arrow with its words, by the edges that lie outside the picture. */
const outsidePicture = (figure: Locator): Promise<string[]> =>
  figure.evaluate((element) => {
    // Without a picture the rectangle is empty, so visible arrows count as outside and the gap is
    // noticed.
    const picture = element.querySelector('img')?.getBoundingClientRect() ?? new DOMRect();
    return [...element.querySelectorAll('.tutorial-callout, .tutorial-callout > span')].flatMap((part) => {
      const { left, right, top, bottom } = part.getBoundingClientRect();
      const isInside = left >= picture.left && right <= picture.right && top >= picture.top && bottom <= picture.bottom;
      // Parts inside add nothing, so an empty list means that all is well, and a failure shows the
      // words of the arrows that stick out.
      return isInside ? [] : [part.textContent ?? ''];
    });
  });

for (const [size, viewport] of Object.entries({ phone, desktop })) {
  test.describe(`on a ${size}`, () => {
    test.use({ viewport });

    test('eight pages with pictures whose arrows point at steps, and the page is still open after a look at the shop', async ({
      page,
      shop,
    }) => {
      await openSignedIn(page, shop);
      await openTutorial(page);
      const categories = page.getByRole('group', { name: '教程三级分类' }).getByRole('button');
      await expect(categories).toHaveCount(8);
      for (const category of await categories.all()) {
        await category.click();
        const shown = page.locator('[data-tutorial-panel]').filter({ visible: true });
        await expect(shown).toHaveCount(1);
        const name = (await shown.getAttribute('data-tutorial-panel')) ?? '';
        await test.step(name, async () => {
          // The natural width is 0 until the picture has loaded. Measuring before that would
          // compare the arrows with a frame that may still change its size.
          await expect
            .poll(() => shown.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth))
            .toBe(780);
          expect(await outsidePicture(shown.locator('figure'))).toEqual([]);
          const steps = await shown.locator('li').count();
          const numbers = (await shown.locator('.tutorial-callout b').allTextContents()).map(Number);
          expect(numbers).toHaveLength(2);
          // With four steps, arrows numbered 2 and 4 pass, while 2 and 5 would point at a step
          // that isn't there.
          expect(Math.max(...numbers)).toBeLessThanOrEqual(steps);
        });
      }

      await page.locator('.tab[data-tab="tools"]').click();
      await openTutorial(page);
      await expect(page.getByRole('heading', { name: '汇率、计算器、日历和称重标签' })).toBeVisible();
      await page.reload();
      await openTutorial(page);
      await expect(page.getByRole('heading', { name: '装好柏砚，登录进来' })).toBeVisible();
    });
  });
}
