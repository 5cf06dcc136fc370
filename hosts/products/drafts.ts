import type { OfflineProductDraft } from '../../client/core/host/bridges';
import type { ProductOfCopy } from '../../contract/editor';
import { readRecord, writeRecord } from '../records';

/** Changes made while the store's database was out of reach: one draft for each product, user and device. */
type Drafts = Record<string, OfflineProductDraft>;
type Scope = [resourceId: string, userId: string, deviceId: string];

const nameOf = (scope: Scope): string => `drafts:${scope.join('|')}`;
const draftsOf = (scope: Scope): Drafts => readRecord<Drafts>(nameOf(scope), {});

function store(scope: Scope, draft: Omit<OfflineProductDraft, 'resource_id' | 'marked_at'>): OfflineProductDraft {
  const stored = { ...draft, resource_id: scope[0], marked_at: new Date().toISOString() };
  writeRecord(nameOf(scope), { ...draftsOf(scope), [draft.barcode]: stored });
  return stored;
}

/** `copied` is the product as the phone has it. */
export function saveDraft(
  copied: ProductOfCopy | undefined,
  ...[resource, user, device, barcode, changes]: [...Scope, string, string]
): object {
  const scope: Scope = [resource, user, device];
  const earlier = draftsOf(scope)[barcode];
  const base = earlier?.status === 'pending' ? earlier.base : copied;
  if (!base) throw new Error('手机备份里没有这个商品');
  const request_id = crypto.randomUUID();
  return store(scope, { barcode, request_id, status: 'pending', base, changes: JSON.parse(changes) });
}

/** An online save whose outcome isn't known keeps its own request id, under which the database may know it. */
export function keepFailedSave(
  ...[resource, user, device, barcode, changes, request_id, base]: [...Scope, string, string, string, string]
): object {
  const draft = {
    barcode,
    request_id,
    status: 'unknown',
    base: JSON.parse(base),
    changes: JSON.parse(changes),
  } as const;
  return store([resource, user, device], draft);
}

export function readDraft(...[resource, user, device, barcode]: [...Scope, string]): object {
  return draftsOf([resource, user, device])[barcode] ?? {};
}

export function listDrafts(...scope: Scope): object {
  return { drafts: Object.values(draftsOf(scope)) };
}

export function markDraft(
  ...[resource, user, device, barcode, requestId, status]: [...Scope, string, string, string]
): object {
  const scope: Scope = [resource, user, device];
  if (!isStatus(status)) throw new Error('未知的暂存状态');
  return store(scope, { ...theDraft(scope, barcode, requestId), status });
}

export function deleteDraft(...[resource, user, device, barcode, requestId]: [...Scope, string, string]): object {
  const scope: Scope = [resource, user, device];
  theDraft(scope, barcode, requestId);
  const { [barcode]: _, ...others } = draftsOf(scope);
  writeRecord(nameOf(scope), others);
  return {};
}

/** A draft that was written anew since then has another request id and stays. */
function theDraft(scope: Scope, barcode: string, requestId: string): OfflineProductDraft {
  const draft = draftsOf(scope)[barcode];
  if (draft?.request_id !== requestId) throw new Error('暂存的修改已变化，请重新核对');
  return draft;
}

const isStatus = (text: string): text is OfflineProductDraft['status'] =>
  ['pending', 'unknown', 'conflict', 'synced'].includes(text);
