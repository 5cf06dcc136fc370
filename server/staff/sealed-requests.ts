import { randomUUID } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import type { StaffPasswordKey } from '../../contract/staff-page';
import { openEnvelope, passwordKey } from '../cashier/password-key';
import type { SigningKey } from '../database/signing-key';
import { conflict } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import { type Fields, fieldsOf } from '../requests/input';
import { routeOf } from '../rights/guard';

/** What was sealed once opens nothing when somebody who has listened sends it again. */
const tickets = new Map<string, number>();
const ticketMs = 5 * 60_000;
/** A flood of questions pushes out the oldest; whoever held it asks again. */
const mostTickets = 10_000;

export async function keyForSecrets(signer: SigningKey, now: number): Promise<StaffPasswordKey> {
  const ticket = randomUUID();
  tickets.set(ticket, now + ticketMs);
  const [oldest] = tickets.keys();
  if (tickets.size > mostTickets && oldest !== undefined) tickets.delete(oldest);
  return signer.sign({ ...(await passwordKey(now)), ticket });
}

/** The request's fields, with those that came sealed. Older phones, and those that ask over TLS, send them as they are. */
export async function openedFields(request: FastifyRequest): Promise<Fields> {
  const fields = fieldsOf(request.body);
  if (!fields.has('envelope')) return fields;
  const now = request.server.shop.now();
  const open = fields.without(['envelope']);
  useUp(open.text('ticket', { max: 100 }), now);
  const sealedFor = [routeOf(request), canonicalJson(open.values)];
  const secrets = await openEnvelope(fields.record('envelope'), sealedFor, now);
  return fieldsOf({ ...open.values, ...secrets.values });
}

function useUp(ticket: string, now: number): void {
  const until = tickets.get(ticket) ?? 0;
  tickets.delete(ticket);
  if (until <= now) throw conflict('登录请求已经失效，请再试一次。', 'TICKET_USED');
}
