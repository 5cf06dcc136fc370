import { lookup } from 'node:dns/promises';
import { BlockList, isIP } from 'node:net';
import { networkInterfaces } from 'node:os';
import { UnreadablePage } from './unreadable-page';

export interface Address {
  address: string;
  family: number;
}

type Resolve = (name: string) => Promise<Address[]>;

/** Blocks of addresses that lead nowhere, to this computer or into its network, or stand for another address. */
const neverOutside = [
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12', '192.0.0.0/24'],
  ...['192.0.2.0/24', '192.88.99.0/24', '192.168.0.0/16', '198.18.0.0/15', '198.51.100.0/24', '203.0.113.0/24'],
  ...['224.0.0.0/3', '2001::/23', '2001:db8::/32', '2002::/16', '3fff::/20'],
];
/** Beyond this, IPv6 has no addresses in the world. */
const world = blocksOf(['2000::/3']);

function blocksOf(ranges: readonly string[]): BlockList {
  const blocks = new BlockList();
  for (const range of ranges) {
    const [start = '', length] = range.split('/');
    blocks.addSubnet(start, Number(length), isIP(start) === 6 ? 'ipv6' : 'ipv4');
  }
  return blocks;
}

export function isOutside(address: string): boolean {
  const version = isIP(address);
  // One with a zone belongs to a network of this computer.
  if (version === 0 || address.includes('%')) return false;
  const type = version === 6 ? 'ipv6' : 'ipv4';
  if (type === 'ipv6' && !world.check(address, type)) return false;
  return !blocksOf([...neverOutside, ...ownNetworks()]).check(address, type);
}

/** Read each time: on a network that gives out addresses they change. One with public addresses has neighbours, too. */
const ownNetworks = (): string[] =>
  Object.values(networkInterfaces()).flatMap((known) => (known ?? []).flatMap(({ cidr }) => cidr ?? []));

const resolveByName: Resolve = (name) => lookup(name, { all: true });

/**
 * Where to connect for a page. Nobody may ask for the name again afterwards: it could lead elsewhere by then. The address
 * of the page is read as browsers read it, so that 2130706433 is 127.0.0.1 by now.
 */
export async function outsideAddresses({ hostname }: URL, resolve: Resolve = resolveByName): Promise<Address[]> {
  const host = hostname.replace(/^\[|\]$/g, '');
  const family = isIP(host);
  const addresses = family ? [{ address: host, family }] : await resolve(host).catch(() => []);
  if (addresses.length === 0) throw new UnreadablePage(`找不到网站“${host}”，请检查网址`);
  if (!addresses.every(({ address }) => isOutside(address)))
    throw new UnreadablePage('这个网址指向本机或局域网，不能采集');
  return addresses;
}
