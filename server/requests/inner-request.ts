import { randomBytes } from 'node:crypto';
import { Socket } from 'node:net';
import type { FastifyReply, FastifyRequest } from 'fastify';
import type { PermissionCode } from '../../contract/database';
import type { StaffModule } from '../../contract/staff-page';
import type { Id } from '../../contract/values';
import { Refusal } from './errors';
import { sendJson } from './json-reply';

/** Somebody of the store's staff, as one request of hers is judged. She has no account, only a number in her store. */
export interface StaffCaller {
  readonly personId: Id;
  readonly resourceId: Id;
  readonly deviceId: string;
  readonly deviceName: string;
  readonly permissions: readonly PermissionCode[];
  /** The part of her page that asks. */
  readonly module: StaffModule | 'print_labels';
}

declare module 'fastify' {
  interface FastifyRequest {
    /** Set by the staff's own routes, and for what they ask from inside; `account` and `signIn` are null then. */
    staff: StaffCaller | null;
  }
}

interface InnerRequest {
  /** Of the address that is asked in the end; whoever takes it from outside has checked it. */
  path: string;
  /** A read when there is none. */
  body?: unknown;
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE';
}

/** Read it with `acceptedReply`, or hand it on as it is with `passOn`. */
interface InnerReply {
  status: number;
  type: string | undefined;
  bytes: Buffer;
}

/** Of the message that brought the outer request rather than of who asks. */
const ofTheMessage = new Set([
  'accept',
  'accept-encoding',
  'connection',
  'content-length',
  'content-type',
  'expect',
  'if-none-match',
  'transfer-encoding',
  'upgrade',
]);
const ticketHeader = 'x-staff-ticket';
/** Each is good for the one request that it was made for, and known to nobody outside this program. */
const tickets = new Map<string, StaffCaller>();

/**
 * Asks one of our own routes, through all its checks, as if whoever sent `request` had asked it himself: with his cookies and
 * headers, from his address. One of the staff is found in `request.staff` there, as here.
 */
export async function askOwnRoute(request: FastifyRequest, inner: InnerRequest): Promise<InnerReply> {
  const { body, method = body === undefined ? 'GET' : 'POST', path } = inner;
  const { remoteAddress } = request.socket;
  const ticket = request.staff && ticketFor(request.staff);
  try {
    const reply = await request.server.inject({
      method,
      url: path,
      headers: {
        ...headersOf(request),
        ...(ticket && { [ticketHeader]: ticket }),
        ...(body !== undefined && { 'content-type': 'application/json' }),
      },
      ...(body !== undefined && { payload: JSON.stringify(body) }),
      ...(remoteAddress && { remoteAddress }),
    });
    const type = reply.headers['content-type'];
    return { status: reply.statusCode, type: typeof type === 'string' ? type : undefined, bytes: reply.rawPayload };
  } finally {
    if (ticket) tickets.delete(ticket);
  }
}

/** Came from ourselves, through no connection. */
export const isInner = ({ raw }: FastifyRequest): boolean => !(raw.socket instanceof Socket);

function headersOf({ headers }: FastifyRequest): Record<string, string> {
  const passed = Object.entries(headers).flatMap(([name, value]) =>
    value === undefined || ofTheMessage.has(name) ? [] : [[name, String(value)] as const],
  );
  return Object.fromEntries(passed);
}

function ticketFor(staff: StaffCaller): string {
  const ticket = randomBytes(32).toString('base64url');
  tickets.set(ticket, staff);
  return ticket;
}

/** For the guard alone: whom the request's ticket stands for. The ticket is used up. */
export function staffOfTicket({ headers }: FastifyRequest): StaffCaller | null {
  const ticket = headers[ticketHeader];
  if (typeof ticket !== 'string') return null;
  const staff = tickets.get(ticket);
  tickets.delete(ticket);
  return staff ?? null;
}

/** What the route answered, null for nothing; its refusal is ours. */
export function acceptedReply<Reply>({ status, type, bytes }: InnerReply): Reply {
  const body = type?.includes('json') && bytes.length > 0 ? JSON.parse(bytes.toString()) : null;
  if (status < 400) return body;
  throw new Refusal(status, body ?? { detail: '请求没有完成，请稍后重试。' });
}

export function passOn(reply: FastifyReply, { status, type, bytes }: InnerReply): FastifyReply {
  if (status < 400 && type?.includes('json')) return sendJson(reply, bytes);
  if (type) reply.type(type);
  return reply.status(status).send(bytes);
}
