/*
 * Plays through failed reads with a mocked reader: the event of a restored connection, a refusal,
 * a place that was filled meanwhile, a hidden section and the timed retries. The body is rebuilt
 * before each test, so places from earlier tests are no longer in the document.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '../../core/requests/error';
import { state } from '../../core/state';
import { element } from '../page-under-test';
import { readAgainOnceConnected, showUnread } from './unread';

/**
 * Its name isn't `ApiError`, so it counts as unanswered.
 */
const lost = new TypeError('Failed to fetch');
const readAgain = vi.fn();
const connect = () => window.dispatchEvent(new Event('varno:catalog-connected'));

beforeEach(() => {
  document.body.innerHTML = '<section><p id="place"></p></section>';
  readAgain.mockReset();
});

test('what nobody answered is read once more when the connection is back, and only once', () => {
  showUnread(element('#place'), '没有读到', lost, readAgain);
  connect();
  connect();
  expect(readAgain).toHaveBeenCalledOnce();
});

test('a refusal is not asked about again, nor what has been read since', () => {
  showUnread(element('#place'), '没有读到', new ApiError(403, { message: '没有权限' }), readAgain);
  connect();
  showUnread(element('#place'), '没有读到', lost, readAgain);
  // The place no longer holds the words noted at the failure, which ends the waiting.
  element('#place').textContent = '共 3 件';
  connect();
  expect(readAgain).not.toHaveBeenCalled();
});

test('a page that cannot be seen waits until it is', () => {
  const section = element('section');
  readAgainOnceConnected(element('#place'), lost, readAgain);
  section.hidden = true;
  connect();
  expect(readAgain).not.toHaveBeenCalled();
  section.hidden = false;
  connect();
  expect(readAgain).toHaveBeenCalledOnce();
});

test('an answer that got lost on a connected page is asked for again, less and less often', async () => {
  vi.useFakeTimers();
  const fail = (): void => showUnread(element('#place'), '没有读到', lost, readAgain);
  // Failing again notes the place anew, which keeps the doubled pause.
  readAgain.mockImplementation(fail);
  state.databaseDetectionPending = false;
  fail();
  await vi.advanceTimersByTimeAsync(60_000);
  // Pauses of 5, 10 and 20 seconds end at 5, 15 and 35; the next would end at 75.
  expect(readAgain).toHaveBeenCalledTimes(3);
  state.databaseDetectionPending = true;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(readAgain).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});
