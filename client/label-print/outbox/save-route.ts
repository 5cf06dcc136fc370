/*
 * Lets the shop's computer know that the phone prints the label of a save. clearPrinted checks the
 * save, stores a pending record and then tries to send it; clearPending tries again with what is
 * still pending. Both go through process, which joins a request that is already running. send
 * changes the record only after an answer that repeats the request, and a record is sent only
 * while its own identity is signed in and online.
 */
import { type PrintedOnPhone, type PrintedOnPhoneReply, printedOnPhonePath } from '../../../contract/label-print';
import type { PosProductSaveReply } from '../../../contract/saving';
import { isRecord } from '../../core/json-record';
import { keepText } from '../../core/kept-texts';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { services } from '../../core/services';
import { readJson, storedKeys } from '../../core/storage';
import { isBarcode } from '../../core/values/barcode';
import type { LabelledSave } from '../services';
import { forgetOldPrints } from '../workbench-state/stored';

/** The phone takes care of a label: the shop's computer needn't keep it on its list. Told until the server confirms it. */

const prefix = 'varno-label-printed-on-phone-v1:';
const results: readonly PrintedOnPhoneReply['result'][] = ['removed', 'when_printed'];
const ownDatabase = 'own';
const texts = {
  incomplete: '已保存商品的身份或版本不完整，电脑待打印状态需核对',
  conflicting: '同一次保存有两个不同的商品版本，电脑待打印状态需核对',
  notKept: '手机未能保留电脑待打印状态，请核对后重试',
  noDatabase: '这个账号没有连接门店电脑，没有电脑待打印清单',
  unconfirmed: '电脑待打印状态尚未确认，原操作已保留',
  changed: '手机上的记录已变化，稍后会再核对',
};

/**
 * Stored as JSON. Only `pending` is ever sent; the other states are the server's answers and
 * final. `updated_at` is the phone's clock in milliseconds, not the product's version.
 */
interface Clearing {
  version: 1;
  identity: string;
  request: PrintedOnPhone;
  state: 'pending' | PrintedOnPhoneReply['result'];
  updated_at: number;
}

const isClearing = (value: unknown): value is Clearing => isRecord(value) && isRecord(value.request);

/**
 * Stored JSON of another shape counts as no record, and clearPrinted then writes over it.
 */
function read(key: string): Clearing | null {
  const stored = readJson(key);
  return isClearing(stored) ? stored : null;
}

function keep(key: string, clearing: Clearing): Clearing {
  if (!keepText(key, JSON.stringify(clearing))) throw new Error(texts.notKept);
  return clearing;
}

/**
 * Compares text, so the order of the fields counts: clearingOf builds them in a fixed order, and
 * JSON keeps it in storage.
 */
const isSameRequest = (one: Clearing, other: Clearing): boolean =>
  JSON.stringify(one.request) === JSON.stringify(other.request);

function isCurrent({ identity }: Clearing): boolean {
  const context = services.productSaveQueueContext();
  return context?.identity === identity && context.online;
}

/**
 * Throws unless the version has 1 to 200 characters, the id 1 to 160 letters, digits, `_` or `-`,
 * and the gid is a positive whole number. Barcodes are compared as text, so 7790001 and '7790001'
 * match. A reply without a product fails here too.
 */
function clearingOf({ id, identity, barcode }: LabelledSave, { product }: PosProductSaveReply): Clearing {
  const { gid, updated_at: version } = product ?? {};
  const isVersion = typeof version === 'string' && version.length > 0 && version.length <= 200;
  const isSave = Boolean(identity) && /^[\w-]{1,160}$/.test(id) && isBarcode(String(barcode));
  const isProduct = Number.isSafeInteger(gid) && gid > 0 && String(product?.barcode) === String(barcode);
  if (!isVersion || !isSave || !isProduct) throw new Error(texts.incomplete);
  return {
    ...{ version: 1, identity, state: 'pending', updated_at: Date.now() },
    request: { target: 'computer', barcode: String(barcode), gid, expected_version: version, save_request_id: id },
  };
}

/** Of the identity's account and database. */
function databaseOf({ identity }: Clearing): string {
  // '["ana","7"]' gives 7. A pair without a second part gives an empty text and is refused like
  // `own`.
  const database = String(JSON.parse(identity)[1] ?? '');
  if (!database || database === ownDatabase) throw new Error(texts.noDatabase);
  return database;
}

/**
 * An answer with gid 43 to a request for 42 confirms nothing.
 */
const echoed = ['barcode', 'gid', 'expected_version', 'save_request_id'] as const;

async function send(key: string, clearing: Clearing): Promise<Clearing> {
  if (!isCurrent(clearing)) return clearing;
  const { request } = clearing;
  const headers = { 'x-lumatra-database-resource': databaseOf(clearing) };
  const reply = await withinAnswerLimit((signal) =>
    services.api<PrintedOnPhoneReply | null>(printedOnPhonePath, {
      ...{ method: 'POST', headers, json: request, signal },
      preserveDatabaseSessionOnForbidden: true,
    }),
  );
  // Asked again, as the user or the line may have changed meanwhile. The record then stays
  // pending, so the server can get the same request twice.
  if (!isCurrent(clearing)) return clearing;
  const isConfirmed = reply && results.includes(reply.result) && echoed.every((name) => reply[name] === request[name]);
  if (!isConfirmed) throw new Error(texts.unconfirmed);
  // Read anew, because the answer confirms only the request that was sent, and storage may hold
  // another by now.
  const stored = read(key);
  if (!stored || !isSameRequest(stored, clearing)) throw new Error(texts.changed);
  return keep(key, { ...stored, state: reply.result, updated_at: Date.now() });
}

/**
 * By storage key. An entry goes when its request ends, also after a failure, so that a later try
 * can start.
 */
const underWay = new Map<string, Promise<Clearing>>();

/** One request at a time for each save. */
async function process(key: string): Promise<Clearing | null> {
  // Nothing is awaited between this look and the entry below, so two calls can't both start a
  // request.
  const running = underWay.get(key);
  if (running) return running;
  const clearing = read(key);
  if (clearing?.state !== 'pending' || !isCurrent(clearing)) return clearing;
  // `finally` runs its callback later, even if send returns at once, so the entry is made before
  // it is removed.
  const sending = send(key, clearing).finally(() => underWay.delete(key));
  underWay.set(key, sending);
  return sending;
}

/** Rejects with a message for the user; what is kept by then is sent again. */
export async function clearPrinted(save: LabelledSave, reply: PosProductSaveReply): Promise<Clearing | null> {
  if (save.action?.target !== 'bluetooth') return null;
  const clearing = clearingOf(save, reply);
  // With the identity in the key, the same save id under two accounts makes two records.
  const key = prefix + JSON.stringify([save.identity, save.id]);
  const stored = read(key);
  if (stored && !isSameRequest(stored, clearing)) throw new Error(texts.conflicting);
  // A record that is already confirmed isn't set back to pending, and process then sends nothing.
  if (!stored) keep(key, clearing);
  return process(key);
}

/** One that fails doesn't keep the others back. */
export async function clearPending(): Promise<void> {
  // Finds records of other identities too; process hands those back unsent.
  const outcomes = await Promise.allSettled(storedKeys(prefix).map(process));
  const failed = outcomes.find((outcome) => outcome.status === 'rejected');
  // Only the first failure is told, after all have ended.
  if (failed) throw failed.reason;
}

export const forgetCleared = (): void => forgetOldPrints(prefix, ({ state }) => state !== 'pending');
