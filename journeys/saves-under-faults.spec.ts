import { expect, test } from '@playwright/test';
import { faultNames, seedOfRun } from './faults';
import { saveUnderFaults } from './faults-in-saves';

/** `npm run bench saves` does it a thousand times. */
test('no save is lost, doubled, half stored or told wrongly, whatever goes wrong', async ({ browser }) => {
  // A save without an answer is given up after half a minute: too long for a short run.
  const faults = faultNames.filter((name) => name !== 'no answer');
  const { wrong } = await saveUnderFaults(browser, {
    seed: seedOfRun(),
    saves: 24,
    pages: ['browser', 'windows', 'browser', 'windows'],
    faults,
  });
  expect(wrong).toEqual([]);
});
