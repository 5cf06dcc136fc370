import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { Database } from 'better-sqlite3';

/** Whose password or token it is: sealed for one shop's account at one wholesaler, say, it opens for no other. */
interface SecretOwner {
  resourceId: string;
  account: string;
}

const method = 'aes-256-gcm';
const [nonceLength, tagLength] = [12, 16];

/**
 * `accounts` is the server's own database, which has the key. What is sealed stands in the store's: a backup of the shop, or
 * its file on another computer, tells nobody a secret.
 */
export function sealSecret(accounts: Database, owner: SecretOwner, secret: string): string {
  const nonce = randomBytes(nonceLength);
  const cipher = createCipheriv(method, keyOf(accounts), nonce).setAAD(nameOf(owner));
  const sealed = Buffer.concat([cipher.update(secret), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64');
}

/** Nothing where it was sealed by another server, or for somebody else: then it has to be typed again. */
export function openSecret(accounts: Database, owner: SecretOwner, sealed: string): string | undefined {
  const bytes = Buffer.from(sealed, 'base64');
  const nonce = bytes.subarray(0, nonceLength);
  const tag = bytes.subarray(nonceLength, nonceLength + tagLength);
  try {
    const cipher = createDecipheriv(method, keyOf(accounts), nonce, { authTagLength: tagLength });
    cipher.setAAD(nameOf(owner)).setAuthTag(tag);
    return Buffer.concat([cipher.update(bytes.subarray(nonceLength + tagLength)), cipher.final()]).toString();
  } catch {
    return undefined;
  }
}

const nameOf = ({ resourceId, account }: SecretOwner): Buffer => Buffer.from(JSON.stringify([resourceId, account]));

/** It was made for the wholesalers' passwords, and opens what was sealed since. */
const keyOf = (accounts: Database): Buffer => keptKey(accounts, 'wholesaler_password_key');

/** Made when it is first needed, and kept for good. */
export function keptKey(accounts: Database, name: string): Buffer {
  const find = accounts.prepare<[string], string>('SELECT value FROM settings WHERE name = ?').pluck();
  let key = find.get(name);
  if (key === undefined) {
    key = randomBytes(32).toString('base64');
    accounts.prepare('INSERT INTO settings (name, value) VALUES (?, ?)').run(name, key);
  }
  return Buffer.from(key, 'base64');
}
