import { ApiError, errorStatus } from '../../core/requests/error';
import type { ApiOptions } from '../../core/services';
import { services } from '../../core/services';

const preserving = { preserveDatabaseSessionOnForbidden: true };

export const read = <Reply>(path: string): Promise<Reply> => services.api(path, { ...preserving, cache: 'no-store' });

export const write = <Reply>(method: 'POST' | 'PUT', path: string, body: object): Promise<Reply> => {
  const headers = { 'Content-Type': 'application/json' };
  return services.api(path, { ...preserving, method, headers, body: JSON.stringify(body) } satisfies ApiOptions);
};

/** Somebody else has changed it since it was read. */
export const isOutdated = (error: unknown): boolean => error instanceof ApiError && error.code === 'VERSION_CONFLICT';

/** Names a change, so that one whose answer was lost isn't made twice. Another content is another change. */
export class ChangeName {
  #content = '';
  #id = '';

  for(body: object): string {
    const content = JSON.stringify(body);
    if (content !== this.#content) [this.#content, this.#id] = [content, crypto.randomUUID()];
    return this.#id;
  }

  /** The shop has decided: the same again would be a new change. */
  settle(error?: unknown): void {
    if (!error || errorStatus(error) >= 400) this.#content = '';
  }
}
