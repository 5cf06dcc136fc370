import { ed25519 } from '@noble/curves/ed25519.js';

type Bytes = Uint8Array<ArrayBuffer>;

/** As strict as the browsers' own check. */
export function verifySignature(signature: Bytes, text: Bytes, key: Bytes): boolean {
  return ed25519.verify(signature, text, key, { zip215: false });
}
