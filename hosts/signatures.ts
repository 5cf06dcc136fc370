import { ed25519 } from '@noble/curves/ed25519.js';
import { canonicalJson } from '../client/core/offline/lease-signature';

/** What was verified last, for the reloads of this page. The app itself does it in no time; a page takes a frame or more. */
const lastGenuine = 'stand-in:genuine';

/** The app verifies by itself, whatever the web view can do: a lease, or another record that the server signs. */
export function verifySigned(text: string, publicKey: string): boolean {
  const asked = `${publicKey} ${text}`;
  if (sessionStorage.getItem(lastGenuine) === asked) return true;
  const { signature, ...signed } = JSON.parse(text);
  const message = new TextEncoder().encode(canonicalJson(signed));
  const isGenuine = ed25519.verify(fromBase64(signature), message, fromBase64(publicKey), { zip215: false });
  if (isGenuine) sessionStorage.setItem(lastGenuine, asked);
  return isGenuine;
}

const fromBase64 = (text: string): Uint8Array => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
