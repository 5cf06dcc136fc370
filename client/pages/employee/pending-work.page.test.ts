/*
 * Writes records of old and new shape into a real IndexedDB store, migrates them and compares what
 * is left. The digest expected in the records comes from `payloadDigest`, the function that the
 * migration itself uses.
 */
import { expect, test, vi } from 'vitest';
import { migratePendingWork, openPendingWorkStore, payloadDigest } from './pending-work';

const owner = 's1:d1:p1';
const whole = (operation: string, body: object, request_id?: string) => ({
  key: `${owner}:${operation}`,
  owner,
  operation,
  body,
  ...(request_id && { request_id }),
});

test('of whole requests only the digest stays, and it stays the same', async () => {
  const sale = { amount: 12.5, note: '肉' };
  const digest = await payloadDigest(sale);
  const current = { key: `${owner}:c`, owner, operation: 'c', request_id: 'r3', digest: 'kept' };
  // The first id lies inside the body, the second beside it. The stray `x` must lose to `r2`, and
  // neither id may enter the digest, so both records end with the same one.
  const records = [whole('a', { request_id: 'r1', ...sale }), whole('b', { ...sale, request_id: 'x' }, 'r2'), current];
  for (const record of records) await openPendingWorkStore('put', record.key, record);
  const migrated = [
    { key: `${owner}:a`, owner, operation: 'a', request_id: 'r1', digest },
    { key: `${owner}:b`, owner, operation: 'b', request_id: 'r2', digest },
    current,
  ];
  // The second round finds no `body` any more, so it rewrites nothing.
  for (const _ of ['first', 'again']) {
    await migratePendingWork();
    expect(await openPendingWorkStore('all')).toEqual(migrated);
  }
  // SHA-256 gives 32 bytes: 44 characters of Base64, 43 without the padding.
  expect(digest).toMatch(/^[\w-]{43}$/);
});

test('a device whose storage is broken says so', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('denied', 'SecurityError');
  });
  await expect(migratePendingWork()).rejects.toThrow('未能保存待核对工作，请先检查本机存储');
  vi.restoreAllMocks();
});
