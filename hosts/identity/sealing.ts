import { canonicalJson } from '../../client/core/offline/lease-signature';
import { sealSecrets } from '../../client/core/sealed-secrets';
import { type StaffPasswordKey, staffPaths, staffSecrets } from '../../contract/staff-page';
import { readText, writeText } from '../records';
import { send } from '../send';
import { verifySigned } from '../signatures';

/** Names, for good, whose signature a key needs: what the product's server has said over TLS. */
const signerName = 'staff-signer';

/** Their answers hold a code that lets somebody in. */
const onlyByServer: readonly string[] = [staffPaths.teamResetCode];

const limitMs = 5000;
const askForKey = (place = ''): Promise<StaffPasswordKey> =>
  send(place + staffPaths.passwordKey, { method: 'POST', headers: {}, credentials: 'omit', body: {}, limitMs });

/**
 * The request as it may cross the shop's network, where others listen; null for one that must not, or when the computer that
 * answers there can't show that it is the store's.
 */
export async function bodyForStoreComputer(computer: string, path: string, body: object): Promise<object | null> {
  if (onlyByServer.includes(path)) return null;
  const fields = Object.entries(body);
  const isSecret = ([name]: [string, unknown]): boolean => staffSecrets.includes(name);
  if (!fields.some(isSecret)) return body;
  const key = await trustedKey(computer).catch(() => null);
  if (!key) return null;
  const open = { ...Object.fromEntries(fields.filter((field) => !isSecret(field))), ticket: key.ticket };
  const secrets = Object.fromEntries(fields.filter(isSecret));
  return { ...open, envelope: await sealSecrets(secrets, key, [path, canonicalJson(open)]) };
}

async function trustedKey(computer: string): Promise<StaffPasswordKey | null> {
  const key = await askForKey(computer);
  if (isSigned(key)) return key;
  // The first time at this phone, or the server has begun anew; else it is somebody else's computer.
  writeText(signerName, (await askForKey()).public_key);
  return isSigned(key) ? key : null;
}

function isSigned(key: StaffPasswordKey): boolean {
  const signer = readText(signerName);
  try {
    return signer !== null && verifySigned(JSON.stringify(key), signer);
  } catch {
    return false;
  }
}
