/*
 * Checks setupPageAddress row by row: a local host gets a relative path, Windows a port from the
 * user agent or 3001, a port out of range '', and other platforms null.
 */
import { expect, it } from 'vitest';
import { setupPageAddress } from './setup-guide';

it.each([
  ['localhost', 'WEB', '', '/database-setup'],
  ['varno.test', 'WINDOWS', 'VarnoWindows/1 VarnoLocalPort/3005', 'http://127.0.0.1:3005/database-setup'],
  ['varno.test', 'WINDOWS', 'VarnoWindows/1', 'http://127.0.0.1:3001/database-setup'],
  ['varno.test', 'WINDOWS', 'VarnoLocalPort/8080', ''],
  ['varno.test', 'ANDROID', 'VarnoLocalPort/3001', null],
])('from %s as %s (%s) the set-up page is at %s', (host, platform, userAgent, address) => {
  expect(setupPageAddress(host, platform, userAgent)).toBe(address);
});
