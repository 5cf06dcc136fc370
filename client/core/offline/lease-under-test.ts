/*
 * Makes signers for tests, each with a fresh Ed25519 key pair. The key's fields join a record
 * before its canonical text is signed, because the check covers everything in the record except
 * the signature.
 */
import type { LeaseSigningKey, OfflineAuthorizationLease } from '../../../contract/core';
import { toBase64, utf8 } from '../bytes';
import { canonicalJson } from './lease-signature';

export interface TestSigner {
  key: LeaseSigningKey;
  sign(changes?: Partial<OfflineAuthorizationLease>): Promise<OfflineAuthorizationLease>;
  signRecord<Content extends object>(content: Content): Promise<Content & LeaseSigningKey & { signature: string }>;
}

/** Signs as the server does; a lease lasts an hour from now unless told otherwise. */
export async function testSigner(keyId = 'key-1'): Promise<TestSigner> {
  const pair = await crypto.subtle.generateKey('Ed25519', true, ['sign', 'verify']);
  if (!('privateKey' in pair)) throw new Error('Ed25519 makes a pair of keys.');
  const publicKey = toBase64(await crypto.subtle.exportKey('raw', pair.publicKey));
  const key = { signature_algorithm: 'Ed25519', signing_key_id: keyId, public_key: publicKey } as const;
  const signRecord: TestSigner['signRecord'] = async (content) => {
    // The content is spread last and may replace the key's fields, but the signature still comes
    // from this pair.
    const signed = { ...key, ...content };
    const signature = toBase64(await crypto.subtle.sign('Ed25519', pair.privateKey, utf8(canonicalJson(signed))));
    return { ...signed, signature };
  };
  return {
    key,
    signRecord,
    // Changes go in before signing, so an expired lease made here has a good signature. To get a
    // bad one, a test alters the result. Both times follow a faked clock.
    sign: (changes = {}) =>
      signRecord({
        lease_id: 'lease-1',
        user_id: 'u1',
        resource_id: 'shop',
        device_id: 'till',
        grant_id: 'g1',
        grant_version: 1,
        permission_version: 'p1',
        permissions: ['checkout_sale'],
        staff_role: 'owner',
        database_fingerprint: 'f1',
        issued_at: new Date(Date.now()).toISOString(),
        expires_at: new Date(Date.now() + 3_600_000).toISOString(),
        ...changes,
      }),
  };
}
