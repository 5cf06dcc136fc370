/*
 * Checks which addresses count as outside, with hosts written as numbers, with this machine's own
 * interfaces and with a resolver passed in place of the real lookup.
 */
import { networkInterfaces } from 'node:os';
import { expect, test } from 'vitest';
import { isOutside, outsideAddresses } from './outside';

// URL itself turns 2130706433, 0x7f.1, 0177.0.0.1 and the full-width digits into 127.0.0.1. Of the
// IPv6 hosts, 2002:7f00:1:: is caught by 2002::/16, the others because they lie outside 2000::/3.
test.each([
  ...['http://localhost/', 'http://127.0.0.1/', 'http://2130706433/', 'http://0x7f.1/', 'http://0177.0.0.1/'],
  ...['http://0.0.0.0/', 'http://0/', 'http://10.1.2.3/', 'http://172.31.0.1/', 'http://192.168.1.1/'],
  ...['http://169.254.169.254/latest/', 'http://100.64.0.1/', 'http://255.255.255.255/', 'http://１２７.0.0.1/'],
  ...['http://[::1]/', 'http://[::]/', 'http://[::ffff:127.0.0.1]/', 'http://[::ffff:c0a8:101]/', 'http://[::7f00:1]/'],
  ...['http://[fe80::1]/', 'http://[fd12::1]/', 'http://[2002:7f00:1::]/', 'http://[64:ff9b::7f00:1]/'],
])('%s leads to this computer or its network', async (address) => {
  await expect(outsideAddresses(new URL(address))).rejects.toThrow('本机或局域网');
});

test('the rest of the world is outside', () => {
  // The filter keeps what is wrongly held to be inside, so a failure names the address.
  expect(['200.45.12.9', '2800:3f0:4002:80c::200e'].filter((address) => !isOutside(address))).toEqual([]);
});

test('this computer’s own addresses are inside, public ones too', () => {
  const own = Object.values(networkInterfaces()).flatMap((known) => (known ?? []).map(({ address }) => address));
  expect(own.filter(isOutside)).toEqual([]);
});

test('a name with one address inside is refused as a whole', async () => {
  const addresses = ['200.45.12.9', '192.168.1.1'].map((address) => ({ address, family: 4 }));
  const of = (some: typeof addresses) => outsideAddresses(new URL('https://mayorista.test/'), async () => some);
  // One inside address is enough to refuse, since the connection may use any address of the list.
  await expect(of(addresses)).rejects.toThrow('本机或局域网');
  await expect(of(addresses.slice(0, 1))).resolves.toEqual(addresses.slice(0, 1));
  await expect(of([])).rejects.toThrow('找不到网站“mayorista.test”');
});
