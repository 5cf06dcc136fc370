import { ed25519 } from '@noble/curves/ed25519.js';
import { canonicalJson } from '../client/core/offline/lease-signature';

/** The app verifies by itself, whatever the web view can do: a lease, or another record that the server signs. */
export function verifySigned(text: string, publicKey: string): boolean {
  const { signature, ...signed } = JSON.parse(text);
  const message = new TextEncoder().encode(canonicalJson(signed));
  return ed25519.verify(fromBase64(signature), message, fromBase64(publicKey), { zip215: false });
}

const fromBase64 = (text: string): Uint8Array => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
