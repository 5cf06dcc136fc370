import { errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';

/** A refusal here says nothing about the connection to the shop. */
export const sendChange = <Reply>(method: 'POST' | 'PUT', path: string, body: object): Promise<Reply> =>
  services.api<Reply>(path, {
    method,
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    preserveDatabaseSessionOnForbidden: true,
  });

/** The shop has looked at it and won't do it: the same again would be refused again. */
export const isRefusal = (error: unknown): boolean => [400, 403, 404, 409, 422].includes(errorStatus(error));

/** Why it failed, to be followed by what to do. */
export const reasonOf = (error: unknown): string => errorMessage(error).replace(/[。.]+$/, '');
