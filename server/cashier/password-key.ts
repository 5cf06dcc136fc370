import { constants, createDecipheriv, generateKeyPair, type KeyObject, privateDecrypt, randomUUID } from 'node:crypto';
import { promisify } from 'node:util';
import { type CashierPasswordKey, entryRefusals } from '../../contract/checkout';
import { conflict } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';

/**
 * Passwords of cashiers and staff are sealed for the server alone: others can listen in the shop's network, and a till's
 * requests are kept and shown in more places than those of the sign-in page. The key never leaves the memory, and nothing
 * that was sealed yesterday can be opened tomorrow.
 */
interface Key extends Omit<CashierPasswordKey, 'spki'> {
  pair: Promise<{ spki: string; privateKey: KeyObject }>;
}

const lastsSeconds = 24 * 3600;
/** A page that stays open has at least so long to use its key. */
const reserveSeconds = 8 * 3600;
const makeKeys = promisify(generateKeyPair);

let keys: Key[] = [];

export async function passwordKey(now: number): Promise<CashierPasswordKey> {
  const seconds = Math.floor(now / 1000);
  const newest = keys.at(-1);
  const isFresh = newest && newest.expires_at - reserveSeconds > seconds;
  const key = isFresh ? newest : { key_id: randomUUID(), expires_at: seconds + lastsSeconds, pair: makePair() };
  // At once, so that all who ask meanwhile get the same.
  if (key !== newest) keys = [...keys.slice(-1), key];
  const { key_id, expires_at, pair } = key;
  return { key_id, spki: (await pair).spki, expires_at };
}

async function makePair(): Key['pair'] {
  const { publicKey, privateKey } = await makeKeys('rsa', { modulusLength: 2048 });
  return { spki: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'), privateKey };
}

/** What the envelope was sealed for: taken out of one request, it opens in no other. */
type SealedFor = readonly (string | number)[];

export async function openEnvelope(envelope: Fields, sealedFor: SealedFor, now: number): Promise<Fields> {
  const keyId = envelope.text('key_id', { max: 100 });
  const key = keys.find(({ key_id }) => key_id === keyId);
  if (!key || key.expires_at * 1000 <= now)
    throw conflict('密码验证连接已过期，请重新读取后再试。', entryRefusals.keyExpired.code);
  const { privateKey } = await key.pair;
  try {
    const bytes = (name: string): Buffer => Buffer.from(envelope.text(name, { max: 4000 }), 'base64');
    const padding = { padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' };
    const secret = privateDecrypt({ key: privateKey, ...padding }, bytes('wrapped_key'));
    const sealed = bytes('ciphertext');
    const cipher = createDecipheriv('aes-256-gcm', secret, bytes('nonce'), { authTagLength: tagLength });
    cipher.setAAD(Buffer.from(JSON.stringify([...sealedFor, keyId])));
    cipher.setAuthTag(sealed.subarray(-tagLength));
    const text = Buffer.concat([cipher.update(sealed.subarray(0, -tagLength)), cipher.final()]).toString();
    return fieldsOf(JSON.parse(text));
  } catch {
    throw conflict('密码没有完整送达，请重新读取后再试。', 'PASSWORD_ENVELOPE');
  }
}

const tagLength = 16;
