import { type CashierPasswordEnvelope, type CashierPasswordKey, entryRefusals } from '../../../contract/checkout';
import { fromBase64, toBase64, utf8 } from '../../core/bytes';

/** The password travels sealed: only the server can open it, and only for the request it was sealed for. */

export async function sealPassword(
  password: string,
  key: CashierPasswordKey | undefined,
  sealedFor: readonly (string | number | undefined)[],
): Promise<CashierPasswordEnvelope> {
  // Absent on pages that came over plain http from another computer.
  const subtle = crypto.subtle as SubtleCrypto | undefined;
  if (!subtle) throw new Error('这个页面不能加密密码，请用 https 地址或柏砚应用打开后再登录收银。');
  if (!key || key.expires_at * 1000 <= Date.now()) throw new Error(`${entryRefusals.keyExpired}，请重新读取后再试。`);

  const secret = await subtle.generateKey({ name: 'AES-GCM', length: 256 }, true, ['encrypt']);
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256' };
  const server = await subtle.importKey('spki', fromBase64(key.spki), rsa, false, ['encrypt']);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const additionalData = utf8(JSON.stringify([...sealedFor, key.key_id]));
  const content = utf8(JSON.stringify({ password }));
  return {
    key_id: key.key_id,
    wrapped_key: toBase64(await subtle.encrypt(rsa, server, await subtle.exportKey('raw', secret))),
    nonce: toBase64(iv),
    ciphertext: toBase64(await subtle.encrypt({ name: 'AES-GCM', iv, additionalData }, secret, content)),
  };
}
