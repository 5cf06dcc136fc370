import { isIPv4 } from 'node:net';
import { networkInterfaces } from 'node:os';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { Refusal } from '../requests/errors';

/**
 * Answers only who asks for this computer by one of its own names. Any other site can have its name lead here; its pages
 * would then read and write as ours do.
 */
export function refuseOtherNames(app: FastifyInstance): void {
  app.addHook('onRequest', async (request) => {
    if (!isOwnName(request))
      throw new Refusal(421, { detail: '柏砚没有使用这个网址。请检查服务器的 PUBLIC_URL 设置。' });
  });
}

function isOwnName({ headers: { host = '' }, server: { shop, servedBy } }: FastifyRequest): boolean {
  const name = /^(\[[\da-f:]+\]|[\w.-]+)(?::\d{1,5})?$/i.exec(host)?.[1]?.toLowerCase();
  if (name === undefined) return false;
  if (name === 'localhost' || name === '[::1]' || (isIPv4(name) && name.startsWith('127.'))) return true;
  return (servedBy === 'server' && name === new URL(shop.url).hostname) || isOwnAddress(name.replace(/[[\]]/g, ''));
}

/** Read each time: on a network that gives out addresses they change. */
const isOwnAddress = (address: string): boolean =>
  Object.values(networkInterfaces()).some((known) => known?.some((entry) => entry.address === address));

/** Whoever sits at this computer. A proxy on it names those for whom it asks. */
export const isFromThisComputer = ({ ip, headers }: FastifyRequest): boolean =>
  /^(::1|(::ffff:)?127\..*)$/.test(ip) && headers['x-forwarded-for'] === undefined;

/** Browsers name the page that sent a write. A proxy may ask for this computer by another name than its user did. */
export function isOwnPage({ headers: { origin, host }, server: { shop, servedBy } }: FastifyRequest): boolean {
  if (origin === undefined) return true;
  return (servedBy === 'server' && origin === shop.url) || (URL.canParse(origin) && new URL(origin).host === host);
}
