import { errorStatus } from '../../client/core/requests/error';
import { headers } from '../../contract/core';
import { databasePaths, type LanProbeReply } from '../../contract/database';
import { send } from '../send';
import { bodyForStoreComputer } from './sealing';

/** Whoever puts this script into a page says there where the store's computer answers. */
const storeComputer = document.currentScript?.dataset.storeComputer;
const platform = (): string => (/VarnoAndroid\//.test(navigator.userAgent) ? 'ANDROID' : 'WINDOWS');

const nearbyMs = 1000;
/** Looked for again after this long: people walk out of the shop's Wi-Fi, and in again. */
const foundForMs = 10_000;
let found: { at: number; isThere: Promise<boolean> } | undefined;

function isComputerNearby(): Promise<boolean> {
  if (!storeComputer) return Promise.resolve(false);
  if (!found || Date.now() - found.at > foundForMs) {
    const probe = send<LanProbeReply>(storeComputer + databasePaths.lanProbe, {
      headers: {},
      credentials: 'omit',
      limitMs: nearbyMs,
    });
    found = {
      at: Date.now(),
      isThere: probe.then(
        ({ ready }) => ready,
        () => false,
      ),
    };
  }
  return found.isThere;
}

/** No line, another store's computer, or one that can't answer now. One that takes long has begun to work on it. */
const isElsewhere = (error: unknown): boolean =>
  [0, 421, 502, 503, 504].includes(errorStatus(error)) && !(error instanceof Error && error.name === 'TimeoutError');

/**
 * Asks for the staff, without the cookies of an owner who may have signed in at this device. The store's own computer goes
 * first; all that is written carries a name of its own, so the server may be asked the same again.
 */
export async function askForStaff<Answer>(path: string, body: object, token = '', limitMs = 30_000): Promise<Answer> {
  const request = {
    method: 'POST',
    headers: { [headers.clientPlatform]: platform(), ...(token && { Authorization: `Bearer ${token}` }) },
    credentials: 'omit',
    body,
    limitMs,
  } as const;
  const bodyThere =
    storeComputer && (await isComputerNearby()) && (await bodyForStoreComputer(storeComputer, path, body));
  if (bodyThere) {
    try {
      return await send(storeComputer + path, { ...request, body: bodyThere });
    } catch (error) {
      if (!isElsewhere(error)) throw error;
      found = undefined;
    }
  }
  return send(path, request);
}
