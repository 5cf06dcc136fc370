import { isIPv4 } from 'node:net';

/** Addresses that only a device in the same building can have. */
export function isPrivateAddress(address: string): boolean {
  const plain = address.replace(/^::ffff:/, '');
  if (!isIPv4(plain)) return plain === '::1' || /^f[cd]/i.test(plain) || /^fe[89ab]/i.test(plain);
  const [first = 0, second = 0] = plain.split('.').map(Number);
  return (
    first === 10 ||
    first === 127 ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31)
  );
}
