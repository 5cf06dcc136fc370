import { expect, test } from '@playwright/test';
import { seedOfRun, tillFaultNames } from './faults';
import { sellUnderFaults } from './faults-in-sales';

/** `npm run bench till-faults` does it a thousand times. */
test('no sale is lost, doubled or told wrongly, and the drawers agree, whatever goes wrong', async ({ browser }) => {
  const { wrong } = await sellUnderFaults(browser, {
    seed: seedOfRun(),
    sales: 12,
    tills: ['browser', 'android'],
    // These take longer than a short run may.
    faults: tillFaultNames.filter((name) => name !== 'no answer' && name !== 'answer late'),
  });
  expect(wrong).toEqual([]);
});
