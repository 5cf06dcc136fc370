import type { Id } from '../../contract/values';

/** For a save that no editor has given its id. Pages that aren't served over a secure connection have no UUIDs. */
export function newSaveId(): Id {
  if (crypto.randomUUID) return `single-${crypto.randomUUID()}`;
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0'));
  return `single-${digits.join('')}`;
}
