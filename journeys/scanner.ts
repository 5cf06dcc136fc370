import type { Page } from '@playwright/test';

/** The keys of a scanner, so far apart by their own clock, however busy the machine is. */
export async function scan(page: Page, code: string, paceMs = 8): Promise<void> {
  const session = await page.context().newCDPSession(page);
  let timestamp = Date.now() / 1000;
  for (const key of [...code, 'Enter']) {
    const stroke = key === 'Enter' ? { code: 'Enter', text: '\r' } : { code: `Digit${key}`, text: key };
    const windowsVirtualKeyCode = key === 'Enter' ? 13 : key.charCodeAt(0);
    const event = { key, ...stroke, windowsVirtualKeyCode, timestamp };
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...event });
    await session.send('Input.dispatchKeyEvent', { ...event, type: 'keyUp', text: undefined });
    timestamp += paceMs / 1000;
  }
  await session.detach();
}
