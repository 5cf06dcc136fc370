/*
 * Checks the signed text, the signature check and the time window of a lease. The signature cases
 * run twice, once through Web Crypto and once with its key import made to fail, so that the
 * package has to reach the same verdicts. Leases come from signers with fresh key pairs, and each
 * is altered only after signing. The other cases cover what is settled before any cryptography,
 * the phone app's answer and the edges of the clock allowance.
 */
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { canonicalJson, verifyOfflineLeaseSignature } from './lease-signature';
import { leaseTimeIsValid } from './lease-time';
import { type TestSigner, testSigner } from './lease-under-test';

const minute = 60_000;

test('the signed text is JSON with ordered keys and no white space', () => {
  // Keys compare by UTF-16 code unit: Z (90) goes before a (97), and É (201) after ok. A sort by
  // locale would order them otherwise and change the signed bytes.
  expect(canonicalJson({ b: [2, { z: 1, a: null }], a: '"\\\u0007\n é', É: 1e21, Z: 1e-7, 0: -0, ok: true })).toBe(
    '{"0":0,"Z":1e-7,"a":"\\"\\\\\\u0007\\n é","b":[2,{"a":null,"z":1}],"ok":true,"É":1e+21}',
  );
});

describe.each(['the browser itself', 'the package, where the browser lacks Ed25519'])('a lease checked by %s', (by) => {
  let signer: TestSigner;
  beforeAll(async () => {
    signer = await testSigner();
  });
  afterEach(() => vi.restoreAllMocks());
  const verify = (...lease: Parameters<typeof verifyOfflineLeaseSignature>) => {
    // A failing import sends the check into its catch branch, which loads the package. The signer
    // doesn't import keys, so it goes on working.
    if (by !== 'the browser itself') vi.spyOn(crypto.subtle, 'importKey').mockRejectedValue(new Error('unknown'));
    return verifyOfflineLeaseSignature(...lease);
  };

  test('is good as it was signed and bad after any change', async () => {
    const lease = await signer.sign();
    const { public_key } = signer.key;
    expect(await verify(lease, public_key)).toBe(true);
    expect(await verify({ ...lease, permissions: ['checkout_sale', 'full_access'] }, public_key)).toBe(false);
    expect(await verify({ ...lease, expires_at: '2099-01-01T00:00:00Z' }, public_key)).toBe(false);
    const other = await testSigner();
    expect(await verify(lease, other.key.public_key)).toBe(false);
    // The lease now names the other key and so passes the comparison of names that stopped the
    // line before; here the signature itself has to fail.
    expect(await verify({ ...lease, public_key: other.key.public_key }, other.key.public_key)).toBe(false);
  });
});

describe('a lease', () => {
  afterEach(() => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  test('with a key or a signature of the wrong length is refused without cryptography', async () => {
    const lease = await (await testSigner()).sign();
    const importKey = vi.spyOn(crypto.subtle, 'importKey');
    // Lease and argument carry the same short key, so that the length is what refuses it, not a
    // mismatch.
    const shortKey = btoa('k'.repeat(31));
    expect(await verifyOfflineLeaseSignature({ ...lease, public_key: shortKey }, shortKey)).toBe(false);
    expect(await verifyOfflineLeaseSignature({ ...lease, signature: btoa('s'.repeat(63)) }, lease.public_key)).toBe(
      false,
    );
    expect(await verifyOfflineLeaseSignature({ ...lease, signature: '***' }, lease.public_key)).toBe(false);
    expect(await verifyOfflineLeaseSignature(null, lease.public_key)).toBe(false);
    expect(importKey).not.toHaveBeenCalled();
  });

  test('is judged by the phone app alone where the app can', async () => {
    const lease = await (await testSigner()).sign();
    const verify = vi.fn<(lease: string, key: string) => unknown>();
    vi.stubGlobal('VarnoAndroid', { verifyOfflineAuthorizationLease: verify });
    const outcomes = [];
    // The text 'false' is truthy, so a plain truth test of the answer would accept it.
    for (const answer of [true, 'true', 'false', undefined]) {
      verify.mockReturnValueOnce(answer);
      outcomes.push(await verifyOfflineLeaseSignature(lease, lease.public_key));
    }
    // An app that throws makes the lease bad; the browser's own check, which would pass it, isn't
    // asked.
    verify.mockImplementationOnce(() => {
      throw new Error('app');
    });
    outcomes.push(await verifyOfflineLeaseSignature(lease, lease.public_key));
    expect(outcomes).toEqual([true, true, false, false, false]);
    expect(verify).toHaveBeenCalledWith(JSON.stringify(lease), lease.public_key);
  });

  const now = Date.parse('2026-05-01T12:00:00Z');
  const at = (minutes: number): string => new Date(now + minutes * minute).toISOString();
  // The allowance of 5 minutes covers the issue time and the floor, but not the expiry: a lease
  // that expires exactly now is over. A floor exactly 300,000 ms ahead still passes, one more
  // millisecond doesn't.
  test.each([
    ['issued 4 minutes ahead of this clock', at(4), at(60), 0, true],
    ['issued 6 minutes ahead of this clock', at(6), at(60), 0, false],
    ['expiring now', at(-60), at(0), 0, false],
    ['on a clock set back by 5 minutes', at(-60), at(60), now + 5 * minute, true],
    ['on a clock set back further', at(-60), at(60), now + 5 * minute + 1, false],
    ['without readable times', '', at(60), 0, false],
  ])('%s', (_, issued_at, expires_at, floor, isValid) => {
    expect(leaseTimeIsValid({ issued_at, expires_at }, now, floor)).toBe(isValid);
  });
});
