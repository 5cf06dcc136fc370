import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { Database } from 'better-sqlite3';

/** Whose password it is: sealed for one shop's account at one wholesaler, it opens for no other. */
export interface PasswordOwner {
  resourceId: string;
  supplier: string;
}

const method = 'aes-256-gcm';
const [nonceLength, tagLength] = [12, 16];
const keyName = 'wholesaler_password_key';

/**
 * `accounts` is the server's own database, which has the key. What is sealed stands in the store's: a backup of the shop, or
 * its file on another computer, tells nobody a password.
 */
export function sealPassword(accounts: Database, owner: PasswordOwner, password: string): string {
  const nonce = randomBytes(nonceLength);
  const cipher = createCipheriv(method, keyOf(accounts), nonce).setAAD(nameOf(owner));
  const sealed = Buffer.concat([cipher.update(password), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64');
}

/** Nothing where it was sealed by another server, or for somebody else: then it has to be typed again. */
export function openPassword(accounts: Database, owner: PasswordOwner, sealed: string): string | undefined {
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

const nameOf = ({ resourceId, supplier }: PasswordOwner): Buffer => Buffer.from(JSON.stringify([resourceId, supplier]));

function keyOf(accounts: Database): Buffer {
  const find = accounts.prepare<[string], string>('SELECT value FROM settings WHERE name = ?').pluck();
  let key = find.get(keyName);
  if (key === undefined) {
    key = randomBytes(32).toString('base64');
    accounts.prepare('INSERT INTO settings (name, value) VALUES (?, ?)').run(keyName, key);
  }
  return Buffer.from(key, 'base64');
}
