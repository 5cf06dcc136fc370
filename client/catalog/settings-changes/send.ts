import { errorStatus } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';

/** A refusal here says nothing about the connection to the shop. */
export const sendChange = <Reply>(
  method: 'POST' | 'PUT',
  path: string,
  body: object,
  options: Pick<ApiOptions, 'changesNothing'> = {},
): Promise<Reply> =>
  services.api<Reply>(path, {
    ...options,
    method,
    json: body,
    preserveDatabaseSessionOnForbidden: true,
  });

/** The shop has looked at it and won't do it: the same again would be refused again. */
export const isRefusal = (error: unknown): boolean => [400, 403, 404, 409, 422].includes(errorStatus(error));
