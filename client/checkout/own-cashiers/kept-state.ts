import type { OfflineCashierGrant, OfflineEntryProof } from '../../../contract/offline-cashiers';
import { type Bytes, utf8 } from '../../core/bytes';
import { answerOf, inDatabase } from '../../core/database-request';
import type { CashierEntry } from '../services';

/** What this device knows of a till's cashiers. On the disk it is encrypted with a key that no page can read out. */

export interface OfflineShiftOpening {
  /** Under which the password was checked. */
  grant: OfflineCashierGrant;
  proof: OfflineEntryProof;
  result: CashierEntry;
  /** The server has it. */
  acked: boolean;
}

export interface OfflineCashierState {
  grant: OfflineCashierGrant | null;
  /** Who signed in last, with or without a network. */
  current: CashierEntry | null;
  pending: OfflineShiftOpening[];
  attempts: { id: string; at: number }[];
  /** Nobody signs in until there is a new grant. */
  revoked: boolean;
  /** Never sold anything, and the server wouldn't have them. */
  rejectedOpenings?: OfflineShiftOpening[];
}

interface SealedState {
  revision: number;
  iv: Bytes;
  cipher: ArrayBuffer;
}

interface StoredKey {
  revision: 1;
  key: CryptoKey;
}

const keyName = 'key';
const mostRaces = 30;

function openRecords(): Promise<IDBDatabase> {
  const request = indexedDB.open('varno-offline-cashiers-v1', 1);
  request.onupgradeneeded = () => void request.result.createObjectStore('records');
  return answerOf(request);
}

const readStored = <Kept>(name: string): Promise<Kept | undefined> =>
  inDatabase(openRecords, ['records'], 'readonly', (transaction) =>
    answerOf<Kept | undefined>(transaction.objectStore('records').get(name)),
  );

/** Answers whether nobody else has written meanwhile. */
const replaceStored = (name: string, expected: number, record: SealedState | StoredKey): Promise<boolean> =>
  inDatabase(openRecords, ['records'], 'readwrite', async (transaction) => {
    const records = transaction.objectStore('records');
    const present = await answerOf<{ revision: number } | undefined>(records.get(name));
    if ((present?.revision ?? 0) !== expected) return false;
    records.put(record, name);
    return true;
  });

/** Two windows that make one at once both end with the first. */
async function storageKey(): Promise<CryptoKey> {
  const known = await readStored<StoredKey>(keyName);
  if (known) return known.key;
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  await replaceStored(keyName, 0, { revision: 1, key });
  return (await readStored<StoredKey>(keyName))?.key ?? key;
}

async function open(scopeKey: string, sealed: SealedState | undefined): Promise<OfflineCashierState> {
  if (!sealed) return { grant: null, current: null, pending: [], attempts: [], revoked: false };
  try {
    const use = { name: 'AES-GCM', iv: sealed.iv, additionalData: utf8(scopeKey) };
    const text = await crypto.subtle.decrypt(use, await storageKey(), sealed.cipher);
    return JSON.parse(new TextDecoder().decode(text));
  } catch (cause) {
    throw new Error('本机保存的收银员资料无法读取，请联网登录收银', { cause });
  }
}

export const readState = async (scopeKey: string): Promise<OfflineCashierState> =>
  open(scopeKey, await readStored<SealedState>(scopeKey));

/** Whatever `change` throws leaves everything as it was. It runs again when another window was quicker. */
export async function updateState<Answer>(
  scopeKey: string,
  change: (state: OfflineCashierState) => Answer | Promise<Answer>,
): Promise<Answer> {
  for (let race = 0; race < mostRaces; race += 1) {
    const stored = await readStored<SealedState>(scopeKey);
    const state = await open(scopeKey, stored);
    const result = await change(state);
    const revision = stored?.revision ?? 0;
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const use = { name: 'AES-GCM', iv, additionalData: utf8(scopeKey) };
    const cipher = await crypto.subtle.encrypt(use, await storageKey(), utf8(JSON.stringify(state)));
    if (await replaceStored(scopeKey, revision, { revision: revision + 1, iv, cipher })) return result;
  }
  throw new Error('另一窗口正在更新收银记录，请重试');
}

export const currentShift = ({ current, grant }: OfflineCashierState) =>
  current ? current.shift : (grant?.current_shift ?? null);

export const currentCashierId = ({ current, grant }: OfflineCashierState): number | null =>
  current ? current.cashier.id : (grant?.current_cashier_id ?? null);

/** What lets somebody sign in now. */
export function grantInForce({ grant, revoked }: OfflineCashierState): OfflineCashierGrant {
  if (revoked || !grant) throw new Error('尚未准备当前设备的本地收银员资料，请联网读取一次');
  return grant;
}
