/*
 * Checks that a release record marked incomplete ends both the check and the download in a failed
 * state. Each case writes the record, collects the state events while the call runs, and judges
 * the last one, since a download tells 'preparing' first.
 */
import { afterEach, expect, test } from 'vitest';
import type { UpdateProgressReport } from '../client/release/services';
import { writeRecord } from './records';
import { checkForUpdates, downloadLatestUpdate } from './updates';

afterEach(() => localStorage.clear());

test.each([
  ['looks for', checkForUpdates],
  ['downloads', downloadLatestUpdate],
])('an incomplete release is a failure for whoever %s it, and no newest version', async (_, ask) => {
  writeRecord('release', 'incomplete');
  const page = new AbortController();
  const told: (UpdateProgressReport | undefined)[] = [];
  window.addEventListener('varno-update-state', ({ detail }) => told.push(detail), { signal: page.signal });
  await ask();
  page.abort();
  expect(told.at(-1)).toMatchObject({ state: 'failed', message: expect.stringContaining('不完整') });
});
