/*
 * Saves under random faults and expects nothing wrong; SAVES sets how many (10 by default), PAGES
 * which pages, and ONLY replaces the list of faults, which otherwise leaves out 'no answer'.
 */
import { expect, test } from '@playwright/test';
import { faultNames, seedOfRun } from './faults';
import { saveUnderFaults } from './faults-in-saves';
test('cellar', async ({ browser }) => {
  test.setTimeout(1_800_000);
  const faults = faultNames.filter((name) => name !== 'no answer');
  const { wrong, saves } = await saveUnderFaults(browser, { seed: seedOfRun(), saves: Number(process.env.SAVES ?? 10), pages: process.env.PAGES ? process.env.PAGES.split(',') as never : ['cellar', 'cellar'], faults: process.env.ONLY ? process.env.ONLY.split(',') as never : faults });
  for (const s of saves) console.log(s.by, s.barcode, s.told, s.faults.join(','));
  expect(wrong).toEqual([]);
});
