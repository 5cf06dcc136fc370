import type { LeaseSigningKey, OfflineAuthorizationLease } from '../../../contract/core';
import { type Bytes, fromBase64, utf8 } from '../bytes';
import { loadOnDemand } from '../on-demand';

/** The signed text: JSON without white space, the keys of every record in order. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const members = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1));
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`).join(',')}}`;
}

/** Never fails: whatever is wrong with the lease, its key or its signature makes it false. */
export async function verifyOfflineLeaseSignature(
  lease: OfflineAuthorizationLease | null | undefined,
  publicKey: string,
): Promise<boolean> {
  try {
    if (!lease || !namesKey(lease, publicKey)) return false;
    const app = window.VarnoAndroid;
    if (app?.verifyOfflineAuthorizationLease) {
      const answer = app.verifyOfflineAuthorizationLease(JSON.stringify(lease), String(publicKey));
      return answer === true || answer === 'true';
    }
    return await isSignedWith(lease, publicKey);
  } catch {
    return false;
  }
}

type Signed = LeaseSigningKey & { signature: string };

const namesKey = (record: Signed, publicKey: string): boolean =>
  record.signature_algorithm === 'Ed25519' && String(record.public_key) === String(publicKey);

/** Whether the owner of this key has signed the record as it stands; fails where it can't be read. */
export async function isSignedWith(record: Signed, publicKey: string): Promise<boolean> {
  const { signature: signatureText, ...signed } = record;
  const key = fromBase64(publicKey);
  const signature = fromBase64(signatureText);
  if (!namesKey(record, publicKey) || key.length !== 32 || signature.length !== 64) return false;
  return verify(signature, utf8(canonicalJson(signed)), key);
}

async function verify(signature: Bytes, text: Bytes, key: Bytes): Promise<boolean> {
  try {
    const imported = await crypto.subtle.importKey('raw', key, 'Ed25519', false, ['verify']);
    return await crypto.subtle.verify('Ed25519', imported, signature, text);
  } catch {
    // Older browsers lack the algorithm, and pages over plain http the whole interface.
    const { verifySignature } = await loadOnDemand<typeof import('./ed25519')>('ed25519');
    return verifySignature(signature, text, key);
  }
}
