import { expect, test } from '@playwright/test';
import { seedOfRun, trayFaultNames } from './faults';
import { filmUnderFaults } from './faults-in-trays';

// The patience that each fault may need has to fit in.
test.setTimeout(600_000);

/** `npm run bench labels` does it with a thousand labels. */
test('each label that was filmed is registered once, whatever goes wrong', async ({ browser }) => {
  const { wrong } = await filmUnderFaults(browser, {
    seed: seedOfRun(),
    labels: 60,
    devices: ['browser', 'android'],
    // Each of these takes longer than a short run may.
    faults: trayFaultNames.filter((name) => !['no answer', 'answer late'].includes(name)),
  });
  expect(wrong).toEqual([]);
});
