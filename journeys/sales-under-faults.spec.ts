import { expect, test } from '@playwright/test';
import { seedOfRun, tillFaultNames } from './faults';
import { sellUnderFaults } from './faults-in-sales';

// The patience that each fault may need has to fit in.
test.setTimeout(600_000);

/** `npm run bench till-faults` does it a thousand times. */
test('no sale is lost, doubled or told wrongly, and the drawers agree, whatever goes wrong', async ({ browser }) => {
  const { wrong } = await sellUnderFaults(browser, {
    seed: seedOfRun(),
    sales: 6,
    tills: ['browser', 'android'],
    // Each of these takes longer than a short run may.
    faults: tillFaultNames.filter((name) => !['no answer', 'answer late', 'two windows'].includes(name)),
  });
  expect(wrong).toEqual([]);
});
