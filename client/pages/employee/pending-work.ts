import { toBase64, utf8 } from '../../core/bytes';
import { answerOf, inDatabase } from '../../core/database-request';
import { isRecord } from '../../core/json-record';

/** Requests of the staff whose outcome the device doesn't know yet. */
interface PendingWorkRecord {
  /** `owner`, a colon and `operation`. */
  key: string;
  /** Store, device and person, joined by colons. */
  owner: string;
  operation: string;
  /** Sent again with the same id. */
  request_id: string;
  /** Of the request without its id. */
  digest: string;
}

/** Until now the whole request lay in the record. */
interface WholeRequest extends Omit<PendingWorkRecord, 'request_id' | 'digest'> {
  request_id?: string;
  body: Record<string, unknown>;
}

const databaseName = 'varno-staff-pending-v1';
const notOpened = '未能保存待核对工作，请先检查本机存储';
const notKept = '待核对工作没有保存成功，请重试';

async function openDatabase(): Promise<IDBDatabase> {
  try {
    const request = indexedDB.open(databaseName, 1);
    request.onupgradeneeded = () => request.result.createObjectStore('pending');
    return await answerOf(request);
  } catch (cause) {
    throw new Error(notOpened, { cause });
  }
}

type Operation = 'get' | 'all' | 'delete' | 'put';

const requests: Readonly<Record<Operation, (store: IDBObjectStore, key: string, value: unknown) => IDBRequest>> = {
  get: (store, key) => store.get(key),
  all: (store) => store.getAll(),
  delete: (store, key) => store.delete(key),
  put: (store, key, value) => store.put(value, key),
};

/** Each operation is a transaction of its own. */
export async function openPendingWorkStore(operation: Operation, key = '', value?: unknown): Promise<unknown> {
  const mode = operation === 'get' || operation === 'all' ? 'readonly' : 'readwrite';
  const database = await openDatabase();
  try {
    return await inDatabase(
      async () => database,
      ['pending'],
      mode,
      (transaction) => answerOf<unknown>(requests[operation](transaction.objectStore('pending'), key, value)),
    );
  } catch (cause) {
    throw new Error(notKept, { cause });
  }
}

export async function payloadDigest(value: unknown): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', utf8(JSON.stringify(value)));
  return toBase64(digest).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}

const holdsRequest = (record: unknown): record is WholeRequest => isRecord(record) && isRecord(record.body);

/** What somebody once sent need not lie on the device: its digest is enough to know it again. */
export async function migratePendingWork(): Promise<void> {
  const records = await openPendingWorkStore('all');
  for (const record of Array.isArray(records) ? records.filter(holdsRequest) : []) {
    const { key, owner, operation, body } = record;
    const { request_id: sentId, ...request } = body;
    const digest = await payloadDigest(request);
    const kept: PendingWorkRecord = { key, owner, operation, request_id: record.request_id ?? String(sentId), digest };
    await openPendingWorkStore('put', key, kept);
  }
}
