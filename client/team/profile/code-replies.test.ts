/*
 * Checks how server replies turn into outcomes, and how long one request id is reused. The table
 * lays each row's difference over one valid reply and reads it at a fixed time; the last test
 * feeds a run of replies to createCodeRequest and records the ids that go out.
 */
import { describe, expect, test, vi } from 'vitest';
import type { OneTimeCode } from '../../../contract/people';
import { createCodeRequest, readCode } from './code-replies';

const now = Date.UTC(2027, 0, 2, 12);
const seconds = now / 1000;
/**
 * readCode takes the end in seconds and gives it back in milliseconds, here as now + 60_000.
 */
const issued: OneTimeCode = { account: '1234567890', state: 'issued', code: 'ABCD1234', expires_at: seconds + 60 };

describe('a reply to a request for a code', () => {
  test.each<[string, Partial<OneTimeCode> | null, unknown]>([
    ['a code', {}, { code: 'ABCD1234', expiresAt: now + 60_000 }],
    ['a state that needs no code', { state: 'activated', code: '' }, { ended: 'activated' }],
    ['an older request', { state: 'expired', code: '', expires_at: seconds - 60 }, { ended: 'expired' }],
    ['another account', { account: '1234567891' }, null],
    ['another account without a code', { account: '1234567891', state: 'revoked' }, null],
    ['a code that the sign-in page refuses', { code: 'ABC12345' }, null],
    ['no code', { code: '' }, null],
    ['a code that has ended', { expires_at: seconds }, null],
    ['an end that is no time', { expires_at: Number.POSITIVE_INFINITY }, null],
    ['nothing', null, null],
  ])('%s', (_, difference, outcome) => {
    // A null difference stays null, so the last row passes no reply at all instead of the
    // unchanged one.
    expect(readCode(difference && { ...issued, ...difference }, '1234567890', now)).toEqual(outcome);
  });

  test('counts for nobody who has no account', () => {
    expect(readCode({ ...issued, account: '' }, '', now)).toBeNull();
  });
});

test('the same request goes out until its outcome is known, then a new one', async () => {
  vi.setSystemTime(now);
  // The error and the other account leave the outcome unknown, so 'first' goes out three times.
  // The issued code settles it, a revoked state settles 'second' too, and the last press takes
  // 'third'.
  const outcomes: (() => Partial<OneTimeCode>)[] = [
    () => {
      throw new Error('网络已断开');
    },
    () => ({ ...issued, account: '9999999999' }),
    () => issued,
    () => ({ ...issued, state: 'revoked' }),
    () => issued,
  ];
  const sent: string[] = [];
  const ids = ['first', 'second', 'third'];
  const request = createCodeRequest(
    async (id) => {
      sent.push(id);
      return outcomes.shift()?.() ?? null;
    },
    () => ids.shift() ?? '',
    '结果未确认',
  );
  await expect(request('1234567890')).rejects.toThrow('网络已断开');
  await expect(request('1234567890')).rejects.toThrow('结果未确认');
  for (let press = 0; press < 3; press++) await request('1234567890');
  expect(sent).toEqual(['first', 'first', 'first', 'second', 'third']);
  vi.useRealTimers();
});
