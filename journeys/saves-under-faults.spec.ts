import { expect, test } from '@playwright/test';
import { faultNames, seedOfRun } from './faults';
import { saveUnderFaults } from './faults-in-saves';

// The patience that each fault may need has to fit in.
test.setTimeout(600_000);

// A save without an answer is given up after half a minute: too long for a short run.
const faults = faultNames.filter((name) => name !== 'no answer');

/** They are in the bench: that takes minutes to settle, or a browser of its own. */
const slow = ['long without a line', 'signed out', 'another account', 'another shop', 'phone off'];

/** `npm run bench saves` does it a thousand times. */
test('no save is lost, doubled, half stored or told wrongly, whatever goes wrong', async ({ browser }) => {
  const { wrong } = await saveUnderFaults(browser, {
    seed: seedOfRun(),
    saves: 24,
    pages: ['browser', 'windows', 'browser', 'windows'],
    faults,
  });
  expect(wrong).toEqual([]);
});

test('the same holds for the phone, which keeps its saves until the shop has them', async ({ browser }) => {
  const quick = faults.filter((name) => !slow.includes(name));
  const order = { seed: seedOfRun(), saves: 12, pages: ['android', 'android', 'android'], faults: quick } as const;
  expect((await saveUnderFaults(browser, order)).wrong).toEqual([]);
});

test('a handheld prints no save twice, and only what was saved', async ({ browser }) => {
  const quick = faults.filter((name) => !slow.includes(name));
  const order = { seed: seedOfRun(), saves: 12, pages: ['handheld', 'handheld'], faults: quick } as const;
  expect((await saveUnderFaults(browser, order)).wrong).toEqual([]);
});

test('the same holds for products that were created where no network reaches', async ({ browser }) => {
  const order = { seed: seedOfRun(), saves: 6, pages: ['cellar', 'cellar'], faults } as const;
  expect((await saveUnderFaults(browser, order)).wrong).toEqual([]);
});
