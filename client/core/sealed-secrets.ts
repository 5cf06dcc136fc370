/*
 * Encrypts the secrets with an AES key made for this call and wraps that key with the server's RSA
 * key, as RSA-OAEP alone takes only short messages.
 */
import type { CashierPasswordEnvelope, CashierPasswordKey } from '../../contract/checkout';
import { fromBase64, toBase64, utf8 } from './bytes';

/** For passwords in the shop's own network, where others listen: only the server can open them, and only for this request. */
export async function sealSecrets(
  secrets: Readonly<Record<string, unknown>>,
  { key_id, spki }: Pick<CashierPasswordKey, 'key_id' | 'spki'>,
  sealedFor: readonly (string | number | undefined)[],
): Promise<CashierPasswordEnvelope> {
  const { subtle } = crypto;
  // Extractable, because the raw key must be exported for wrapping.
  const secret = await subtle.generateKey({ name: 'AES-GCM', length: 256 }, true, ['encrypt']);
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256' };
  const server = await subtle.importKey('spki', fromBase64(spki), rsa, false, ['encrypt']);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  // Authenticated but not sent in the envelope: the opener must rebuild this exact JSON text,
  // `key_id` last, or decryption fails. An undefined entry becomes null.
  const additionalData = utf8(JSON.stringify([...sealedFor, key_id]));
  const content = utf8(JSON.stringify(secrets));
  return {
    key_id,
    wrapped_key: toBase64(await subtle.encrypt(rsa, server, await subtle.exportKey('raw', secret))),
    nonce: toBase64(iv),
    ciphertext: toBase64(await subtle.encrypt({ name: 'AES-GCM', iv, additionalData }, secret, content)),
  };
}
