import type { Locator, Page } from '@playwright/test';
import { expect } from './shop.ts';

/** Over the other row's upper edge, by a finger that rests on the grip first. */
export async function dragByFinger(page: Page, grip: Locator, target: Locator): Promise<void> {
  const finger = await page.context().newCDPSession(page);
  const touch = async (type: string, place?: Locator, at = 0.5): Promise<void> => {
    const box = await place?.boundingBox();
    const touchPoints = box ? [{ x: box.x + box.width / 2, y: box.y + at * box.height }] : [];
    await finger.send('Input.dispatchTouchEvent', { type, touchPoints } as never);
  };
  await touch('touchStart', grip);
  await expect(page.locator('.varno-reorder-ghost')).toBeVisible();
  await touch('touchMove', target, 0.1);
  await touch('touchEnd');
}
