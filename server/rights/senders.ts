import type { FastifyRequest } from 'fastify';
import { headers } from '../../contract/core';
import { findSignIn } from '../core/sign-ins';
import { networkOf } from '../core/stranger-limits';
import { findAccessSession } from '../database/access-sessions';
import type { Sender } from '../requests/turns';
import { personOfToken } from '../staff/sessions';
import { header } from './store-access';

/**
 * Whom a request names, if that is true: anybody could make up a thousand names. The address tells only strangers apart, for
 * all tills of a shop have the same.
 */
export function senderOf(request: FastifyRequest): Sender {
  const signIn = findSignIn(request);
  if (signIn) return { account: signIn.account_id, device: signIn.device_key };
  const token = header(request, headers.databaseAccess);
  const session = token && findAccessSession(request.server.shop, token);
  if (session) return { account: session.account_id, device: session.device_id };
  const person = personOfToken(request);
  if (person) return { account: person, device: '' };
  return { account: 'strangers', device: networkOf(request.ip) };
}
