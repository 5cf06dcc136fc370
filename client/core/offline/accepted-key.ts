import type { LeaseSigningKey } from '../../../contract/core';
import { readText, removeStored, writeText } from '../storage';
import { randomUuid } from '../values/random-uuid';
import { always } from './device';
import { keepRecord, LocalDatabase } from './local-database';

/**
 * A device keeps to the signing key that it has met first, so that nobody else can let it sell. A shop that has lost its
 * accounts signs with a new one: whoever gives his password to this server accepts the key that it signs with now.
 * Nothing else that the device keeps is touched.
 */
export async function acceptSigningKey({ signing_key_id, public_key }: NamedKey): Promise<void> {
  const enrolled_at = new Date().toISOString();
  await new LocalDatabase().write(['meta'], always, async (transaction) => {
    keepRecord(transaction, 'offline_authorization_public_key', { signing_key_id, public_key, enrolled_at });
  });
}

type NamedKey = Pick<LeaseSigningKey, 'signing_key_id' | 'public_key'>;

const [ticketName, keyName] = ['sign-in', 'signing-key'];

/**
 * The pages of the store's computer send people to the product's address to sign in. The key comes back from there in the
 * fragment, with the ticket that only the page that sent them knows: no link from elsewhere can bring a key.
 */
export function fragmentWithTicket(): string {
  const ticket = randomUuid();
  const fragment = new URLSearchParams(location.hash.slice(1));
  fragment.set(ticketName, ticket);
  return writeText(ticketName, ticket, 'session') ? `#${fragment}` : location.hash;
}

/** The way back, with the key that this address has accepted. */
export async function fragmentWithKey(): Promise<string> {
  const fragment = new URLSearchParams(location.hash.slice(1));
  if (!fragment.has(ticketName)) return location.hash;
  const key = await new LocalDatabase().read('offline_authorization_public_key').catch(() => undefined);
  if (key) fragment.set(keyName, JSON.stringify([key.signing_key_id, key.public_key]));
  return `#${fragment}`;
}

/** Before the page asks for its authorization. */
export async function acceptReturnedKey(): Promise<void> {
  const fragment = new URLSearchParams(location.hash.slice(1));
  const [ticket, key] = [fragment.get(ticketName), fragment.get(keyName)];
  if (!ticket) return;
  const isOwn = ticket === readText(ticketName, 'session');
  removeStored(ticketName, 'session');
  for (const name of [ticketName, keyName]) fragment.delete(name);
  history.replaceState(history.state, '', location.pathname + location.search + (fragment.size ? `#${fragment}` : ''));
  if (!isOwn || !key) return;
  const [signing_key_id, public_key] = JSON.parse(key);
  await acceptSigningKey({ signing_key_id, public_key });
}
