/*
 * Makes signed and sealed grants for tests. testShopkeeper signs grants with one signer and puts
 * that signer's key into a lease signed by another, which is where requireSignature looks for it.
 * sealGrant encrypts a grant to a device's public key in the form that unsealGrant opens.
 */
import type { OfflineCashierGrant, OfflineGrantEnvelope } from '../../../contract/offline-cashiers';
import { type Bytes, fromBase64, toBase64, toHex, utf8 } from '../../core/bytes';
import type { ScopedIdentity } from '../../core/identity';
import { type TestSigner, testSigner } from '../../core/offline/lease-under-test';
import { cashierScope } from '../till-under-test';

/** As the server makes them: of "4711" and "0815". */
const salt = 'c2FsIGRlIHBydWViYSAxNg==';
/**
 * In the order of the cashiers: the first belongs to id 7, number "007", the second to id 8,
 * number "008". They fit only the salt above and the iterations in the grant.
 */
const verifiers = [
  'a882ffb45746d6d0d3558580abfd1828261ae540546f451663b0878c623aefb6',
  'e23a9dc5ad6ef3bd962f54b518c32ae5c311ffde03acf51db091244d6704e486',
];

/** A server that gives grants, and a till that knows its key. */
export interface TestShopkeeper {
  scope: ScopedIdentity;
  grant(changes?: Partial<OfflineCashierGrant>): Promise<OfflineCashierGrant>;
}

export async function testShopkeeper(signer?: TestSigner): Promise<TestShopkeeper> {
  const { key, signRecord } = signer ?? (await testSigner('cashiers-1'));
  const lease = await (await testSigner()).sign({ cashier_signing_key: key });
  return {
    scope: { ...cashierScope, offline_lease: lease },
    grant(changes) {
      // Issued five minutes ago, so the grant has begun; of its 86,400 seconds, 86,100 are left.
      const issued_at = Math.floor(Date.now() / 1000) - 300;
      const content: Omit<OfflineCashierGrant, keyof typeof key | 'signature'> = {
        kind: 'cashier-offline-v1',
        resource_id: 'shop-1',
        user_id: 'ana',
        device_id: 'device-1',
        store_id: 'store-1',
        register_code: '98',
        source: 'server',
        issued_at,
        expires_at: issued_at + 86_400,
        opening_cash: { resource_id: 'shop-1', configured: true, total_cents: 100_000 },
        cashiers: verifiers.map((verifier, index) => ({
          id: 7 + index,
          number: `00${7 + index}`,
          name: index ? 'Luis' : '林小红',
          salt,
          iterations: 210_000,
          verifier,
        })),
      };
      // Changes go in before the signing, so a grant with, say, another expires_at still has a
      // signature that fits its content.
      return signRecord({ ...content, ...changes });
    },
  };
}

/** Sealed for whoever asked with this key. */
export async function sealGrant(grant: unknown, offlineKey: string): Promise<OfflineGrantEnvelope> {
  const spki = fromBase64(offlineKey);
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256' };
  // unsealGrant insists on these lengths: 32 bytes for the secret, 12 for the nonce.
  const [secret, iv] = [32, 12].map((length) => crypto.getRandomValues(new Uint8Array(length))) as [Bytes, Bytes];
  const key = await crypto.subtle.importKey('raw', secret, 'AES-GCM', false, ['encrypt']);
  // Must be the same text as the scopeKey given to unsealGrant, or the decryption fails.
  const additionalData = utf8(JSON.stringify(['shop-1', 'ana', 'device-1']));
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv, additionalData }, key, utf8(JSON.stringify(grant)));
  // RSA seals only the 32-byte secret: with a 2048-bit key and SHA-256, OAEP holds 190 bytes at
  // most, too few for a grant.
  const device = await crypto.subtle.importKey('spki', spki, rsa, false, ['encrypt']);
  return {
    scheme: 'rsa-oaep-aes-gcm-v1',
    key_id: toHex(await crypto.subtle.digest('SHA-256', spki)),
    nonce: toBase64(iv),
    wrapped_key: toBase64(await crypto.subtle.encrypt(rsa, device, secret)),
    ciphertext: toBase64(sealed),
  };
}
