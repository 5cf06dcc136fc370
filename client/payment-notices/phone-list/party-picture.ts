/**
 * Lets a data URL through unchanged if it is short enough and its first bytes fit the format it
 * names.
 */
const longest = 176_000;
const address = /^data:image\/(png|jpeg|webp);base64,([A-Za-z0-9+/]+={0,2})$/;

const beginnings: Readonly<Record<string, (bytes: string) => boolean>> = {
  png: (bytes) => bytes.startsWith('\x89PNG\r\n\x1a\n'),
  jpeg: (bytes) => bytes.startsWith('\xff\xd8\xff'),
  webp: (bytes) => bytes.startsWith('RIFF') && bytes.slice(8, 12) === 'WEBP',
};

/** The other party's picture; empty unless it is what it says it is. */
export function partyPicture(value: unknown): string {
  if (typeof value !== 'string' || value.length > longest) return '';
  const [, format = '', data = ''] = address.exec(value) ?? [];
  // The length comes first, as atob can throw on an incomplete group of four. 32 characters give
  // 24 bytes, and WebP needs 12.
  const isPicture = data.length % 4 === 0 && beginnings[format]?.(atob(data.slice(0, 32)));
  return isPicture ? value : '';
}
