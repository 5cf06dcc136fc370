/*
 * Pins down when the repeat guard lets a check be skipped, and which network reports are too vague
 * to identify a network.
 */
import { expect, it } from 'vitest';
import { createDatabaseConnectionRepeatGuard, identifyNetwork } from './repeat-guard';

it('spares a check on the network on which the last one succeeded, for as long as the connection is healthy', () => {
  let network: object = { transport: 'wifi', ssid: 'Tienda', wifi_ip: '192.168.1.9', internet: true };
  const guard = createDatabaseConnectionRepeatGuard({ network: () => network });
  expect(guard.canReuse({ healthy: true })).toBe(false);
  guard.markSuccess();
  expect(guard.canReuse({ healthy: true })).toBe(true);
  expect(guard.canReuse({ healthy: false })).toBe(false);
  // Only the name differs, the address stays: that alone must make the earlier success worthless.
  network = { ...network, ssid: 'Casa' };
  expect(guard.canReuse({ healthy: true })).toBe(false);
});

it('never takes two unknown networks for the same', () => {
  expect(identifyNetwork({ transport: 'unknown', online: true })).toBe('');
  // A name of nothing but spaces counts as no name.
  expect(identifyNetwork({ transport: 'wifi', ssid: ' ' })).toBe('');
  expect(identifyNetwork({ transport: 'cellular' })).not.toBe('');
});
