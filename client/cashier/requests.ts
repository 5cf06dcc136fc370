import { areaReady } from '../core/later-areas';
import { errorStatus, isUnanswered } from '../core/requests/error';
import { services } from '../core/services';
import { randomUuid } from '../core/values/random-uuid';
import type { TeamBackup } from '../team/services';

/** Whose cashiers these are. The rights and the way to the shop may change while somebody works with them. */
export function shownShop(): string {
  const { account_key, resource_id } = services.currentScopedIdentity();
  return JSON.stringify([account_key, resource_id]);
}

const preserving = { preserveDatabaseSessionOnForbidden: true };

export const read = <Reply>(path: string, signal?: AbortSignal): Promise<Reply> =>
  services.api(path, { ...preserving, cache: 'no-store', signal });

/** What the phone has kept is older than what was written, and nobody's any more once the right to it is gone. */
export async function write<Reply>(method: 'POST' | 'PUT', path: string, body: object): Promise<Reply> {
  try {
    const reply = await services.api<Reply>(path, { ...preserving, method, json: body });
    window.VarnoTeamBackup?.invalidate();
    return reply;
  } catch (error) {
    if ([401, 403].includes(errorStatus(error))) window.VarnoTeamBackup?.forget();
    throw error;
  }
}

/** Whoever keeps copies loads after the page; it must be there before anything is read. */
export async function copiesReady(): Promise<TeamBackup | undefined> {
  await areaReady('roster-copy').catch(() => {
    // Without copies the pages read from the store alone.
  });
  return window.VarnoTeamBackup;
}

/** What was just saved is what the shop has; when it can't be kept, the copy is older. */
export function keepCopy(keep: (copies: TeamBackup) => unknown): void {
  try {
    if (window.VarnoTeamBackup) keep(window.VarnoTeamBackup);
  } catch {
    // The next read tries again.
  }
}

/** Names a change, so that one whose answer was lost isn't made twice. Another content is another change. */
export class ChangeName {
  #content = '';
  #id = '';

  for(body: object): string {
    const content = JSON.stringify(body);
    if (content !== this.#content) [this.#content, this.#id] = [content, randomUuid()];
    return this.#id;
  }

  /** Once the shop has decided, the same again is a new change. */
  settle(error?: unknown): void {
    if (!error || !isUnanswered(error)) this.#content = '';
  }
}
