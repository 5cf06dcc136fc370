import { expect, test } from 'vitest';
import { safeAvatarUrl } from './avatar';

const data = (length: number): string => 'data:image/png;base64,'.padEnd(length, 'A');

test.each(['https://http2.mlstatic.com/storage/ana.PNG', data(180_000), 'data:image/webp;base64,AA=='])(
  'loads %.60s',
  (address) => {
    expect(safeAvatarUrl(address)).toBe(address);
  },
);

test.each([
  ['too long', data(180_001)],
  ['a drawing that may run scripts', 'data:image/svg+xml;base64,AAAA'],
  ['not encrypted', 'http://http2.mlstatic.com/ana.png'],
  ['another host', 'https://mlstatic.com.example.org/ana.png'],
  ['a host that only ends alike', 'https://evilmlstatic.com/ana.png'],
  ['with a query', 'https://http2.mlstatic.com/ana.png?user=7'],
  ['with a name', 'https://ana@http2.mlstatic.com/ana.png'],
  ['no picture', 'https://http2.mlstatic.com/ana.svg'],
  ['nothing', null],
])('refuses an address that is %s', (_what, address) => {
  expect(safeAvatarUrl(address)).toBe('');
});
