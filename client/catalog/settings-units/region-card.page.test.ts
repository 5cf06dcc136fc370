/*
 * Tests the label region card on its own markup, with `answer` in place of the real `api`. The
 * click listener is bound once, and before each test the card is read with CABA chosen. A test
 * then queues the next reply, presses a key or reads again, and looks at the pressed keys, the
 * status line and the lock.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '../../core/requests/error';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { readLabelRegion, startLabelRegion } from './region-card';
import markup from './region-card.html?raw';

const answer = vi.fn<(path: string, options: { json?: object }) => Promise<unknown>>();
/**
 * One object for all tests, returned by the service as it is, so a test changes the user's rights
 * by setting a field.
 */
const resource = { is_owner: true, permissions: [] as string[] };
const key = (region: string): HTMLButtonElement => element(`[data-label-region="${region}"]`);
const chosen = (): string[] => ['CABA', 'NACIONAL'].filter((region) => key(region).ariaPressed === 'true');
const told = (): string => element('#labelRegionStatus').textContent ?? '';

beforeAll(() => {
  document.body.innerHTML = markup;
  provide({
    api: answer as never,
    posProductMetadataCacheKey: () => '7|lan',
    catalogFoundationResource: () => ({ id: '7' }),
    selectedDatabaseResource: () => resource as never,
    databaseBackupReadOnly: () => false,
    canUseSelectedDatabaseRead: () => true,
  });
  startLabelRegion();
});
beforeEach(async () => {
  // Also drops replies that an earlier test queued and didn't use. The CABA reply below is used up
  // by the reading, so the queue is empty when a test starts.
  answer.mockReset();
  resource.is_owner = true;
  answer.mockResolvedValueOnce({ region: 'CABA' });
  await readLabelRegion();
});

test('the region is chosen for the shop whose settings are open', async () => {
  expect([chosen(), told()]).toEqual([['CABA'], expect.stringContaining('100 g')]);
  answer.mockResolvedValueOnce({ region: 'NACIONAL' });
  key('NACIONAL').click();
  // The click starts the request without returning its promise, so the test has to poll for the
  // result.
  await vi.waitFor(() => expect(chosen()).toEqual(['NACIONAL']));
  expect(answer.mock.lastCall).toMatchObject([
    '/api/catalog/stores/database%3A7/label-region',
    { method: 'PUT', json: { region: 'NACIONAL' } },
  ]);
});

test('a choice that isn’t kept isn’t shown as chosen', async () => {
  answer.mockRejectedValueOnce(new ApiError(503, { message: '门店电脑没有响应' }));
  key('NACIONAL').click();
  await vi.waitFor(() => expect(told()).toBe('没有保存：门店电脑没有响应。'));
  // The key chosen before is still pressed, and the keys are unlocked for another try.
  expect([chosen(), key('NACIONAL').disabled]).toEqual([['CABA'], false]);
});

test('who may only look can’t choose', async () => {
  // Set before the reading, because the lock is decided when the run ends.
  resource.is_owner = false;
  answer.mockResolvedValueOnce({ region: null });
  await readLabelRegion();
  expect([chosen(), key('CABA').disabled]).toEqual([[], true]);
  expect(told()).toContain('还没有选择');
});
