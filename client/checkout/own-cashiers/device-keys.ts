import { type OfflineGrantEnvelope, offlineGrantScheme } from '../../../contract/offline-cashiers';
import { fromBase64, toBase64, toHex, utf8 } from '../../core/bytes';
import { isRecord } from '../../core/json-record';

/** A grant travels sealed to a key that this page has made a moment before, and that never leaves it. */

const rsa = { name: 'RSA-OAEP', hash: 'SHA-256' } as const;
const mostKeys = 4;
type PrivateKey = Awaited<ReturnType<typeof crypto.subtle.importKey>>;
/** By the digest of the public key; the newest stands last. */
const keys = new Map<string, { scopeKey: string; privateKey: PrivateKey }>();

/** Answers the public key, in Base64. */
export async function makeDeviceKey(scopeKey: string): Promise<string> {
  const kind = { ...rsa, modulusLength: 2048, publicExponent: new Uint8Array([1, 0, 1]) };
  const { publicKey, privateKey } = await crypto.subtle.generateKey(kind, false, ['encrypt', 'decrypt']);
  const spki = await crypto.subtle.exportKey('spki', publicKey);
  keys.set(toHex(await crypto.subtle.digest('SHA-256', spki)), { scopeKey, privateKey });
  for (const oldest of [...keys.keys()].slice(0, -mostKeys)) keys.delete(oldest);
  return toBase64(spki);
}

export const hasDeviceKey = (id: string): boolean => keys.has(id);
export const forgetDeviceKey = (id: string): boolean => keys.delete(id);

export function forgetDeviceKeys(scopeKey: string): void {
  for (const [id, key] of keys) if (key.scopeKey === scopeKey) keys.delete(id);
}

export const missingKeyText = '收银员资料不是发给这个页面的，请重新读取';

/** The grant of a roster's reply, and the key that it was sealed to: none when it came open. */
export async function unsealGrant(scopeKey: string, reply: unknown): Promise<{ grant: unknown; keyId: string | null }> {
  const { offline_grant_envelope: envelope, offline_grant: grant } = isRecord(reply) ? reply : {};
  if (!envelope) return { grant, keyId: null };
  const { scheme, key_id: keyId, nonce, wrapped_key, ciphertext } = envelope as OfflineGrantEnvelope;
  const key = keys.get(keyId);
  if (scheme !== offlineGrantScheme || key?.scopeKey !== scopeKey) throw new Error(missingKeyText);
  try {
    const secret = await crypto.subtle.decrypt(rsa, key.privateKey, bytesOf(wrapped_key, 256));
    if (secret.byteLength !== 32) throw new Error('The key has another length.');
    const content = await crypto.subtle.importKey('raw', secret, 'AES-GCM', false, ['decrypt']);
    const use = { name: 'AES-GCM', iv: bytesOf(nonce, 12), additionalData: utf8(scopeKey) };
    const text = await crypto.subtle.decrypt(use, content, fromBase64(ciphertext));
    return { grant: JSON.parse(new TextDecoder().decode(text)), keyId };
  } catch (cause) {
    throw new Error('收银员资料的安全封装无效，请重新读取', { cause });
  }
}

function bytesOf(text: string, length: number) {
  const bytes = fromBase64(text);
  if (bytes.length !== length) throw new Error('The envelope is damaged.');
  return bytes;
}
