export type Bytes = Uint8Array<ArrayBuffer>;

/** Of keys, signatures and the like: the longest texts would be too many arguments. */
export const toBase64 = (bytes: ArrayBuffer | Bytes): string => btoa(String.fromCharCode(...new Uint8Array(bytes)));

/** Fails for a text that isn't Base64. */
export const fromBase64 = (text: string): Bytes => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));

export const toHex = (bytes: ArrayBuffer | Bytes): string =>
  Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('');

export const utf8 = (text: string): Bytes => new TextEncoder().encode(text);

/** 32 digits that nobody can guess. */
export const randomHex = (): string => toHex(crypto.getRandomValues(new Uint8Array(16)));
