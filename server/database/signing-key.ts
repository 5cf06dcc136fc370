/*
 * Keeps one Ed25519 key pair for each name in the settings table, signs records with it and checks
 * them again. The constructor loads the private key or has a new one made and stored, and derives
 * the public half from it. Signing and checking both turn the record into bytes with
 * canonicalJson, so they agree only while it gives the same text for the same content.
 */
import { createPrivateKey, createPublicKey, generateKeyPairSync, type KeyObject, sign, verify } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { LeaseSigningKey } from '../../contract/core';
import { canonicalJson } from '../requests/idempotency';

type Signed<Content> = Content & LeaseSigningKey & { signature: string };

/**
 * Signs what devices must be able to check without a network. They accept only the key that they met first or with a
 * password, so the server keeps it for good, under its name in the settings.
 */
export class SigningKey {
  private readonly privateKey: KeyObject;
  readonly key: LeaseSigningKey;

  constructor(db: Database, name: 'lease_signing_key' | 'cashier_signing_key' | 'staff_signing_key') {
    const known = db.prepare<[string], { value: string }>('SELECT value FROM settings WHERE name = ?').get(name);
    const pem = known?.value ?? newKey(db, name);
    this.privateKey = createPrivateKey(pem);
    const { x } = createPublicKey(this.privateKey).export({ format: 'jwk' });
    const publicKey = Buffer.from(x ?? '', 'base64url');
    // The id is the first 16 hex digits of the public key, which are its first 8 bytes.
    this.key = {
      signature_algorithm: 'Ed25519',
      signing_key_id: publicKey.toString('hex').slice(0, 16),
      public_key: publicKey.toString('base64'),
    };
  }

  sign<Content extends object>(unsigned: Content): Signed<Content> {
    // The key's fields come last, so they win over fields of the same name, and the signature
    // covers them too.
    const content = { ...unsigned, ...this.key };
    const signature = sign(null, Buffer.from(canonicalJson(content)), this.privateKey).toString('base64');
    return { ...content, signature };
  }

  isGenuine(record: Readonly<Record<string, unknown>>): boolean {
    // All but the signature must be as it was signed: one field more or less makes the check fail.
    const { signature, ...content } = record;
    if (typeof signature !== 'string') return false;
    const bytes = Buffer.from(canonicalJson(content));
    return verify(null, bytes, createPublicKey(this.privateKey), Buffer.from(signature, 'base64'));
  }
}

function newKey(db: Database, name: string): string {
  const pem = generateKeyPairSync('ed25519').privateKey.export({ format: 'pem', type: 'pkcs8' }).toString();
  db.prepare('INSERT INTO settings (name, value) VALUES (?, ?)').run(name, pem);
  return pem;
}
