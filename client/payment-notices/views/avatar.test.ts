/*
 * Checks which picture addresses `safeAvatarUrl` hands back unchanged and which it turns into an
 * empty string.
 */
import { expect, test } from 'vitest';
import { safeAvatarUrl } from './avatar';

/**
 * The prefix counts towards `length`, so 180_000 is exactly the longest that passes and 180_001 is
 * one too many.
 */
const data = (length: number): string => 'data:image/png;base64,'.padEnd(length, 'A');

test.each(['https://a.pictures.example/storage/ana.PNG', data(180_000), 'data:image/webp;base64,AA=='])(
  'loads %.60s',
  (address) => {
    expect(safeAvatarUrl(address, 'pictures.example')).toBe(address);
  },
);

// `evilpictures.example` ends in the provider's domain, but not in a dot followed by it.
test.each([
  ['too long', data(180_001)],
  ['a drawing that may run scripts', 'data:image/svg+xml;base64,AAAA'],
  ['not encrypted', 'http://a.pictures.example/ana.png'],
  ['another host', 'https://pictures.example.example.org/ana.png'],
  ['a host that only ends alike', 'https://evilpictures.example/ana.png'],
  ['with a query', 'https://a.pictures.example/ana.png?user=7'],
  ['with a name', 'https://ana@a.pictures.example/ana.png'],
  ['no picture', 'https://a.pictures.example/ana.svg'],
  ['nothing', null],
])('refuses an address that is %s', (_what, address) => {
  expect(safeAvatarUrl(address, 'pictures.example')).toBe('');
});

test('fetches nothing from outside while nobody has named the provider’s host', () => {
  expect(safeAvatarUrl('https://a.pictures.example/ana.png')).toBe('');
});
