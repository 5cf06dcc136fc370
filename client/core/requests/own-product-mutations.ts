import { isRecord } from '../json-record';

/** More writes than this are never on their way at once; older ones have long been announced. */
const limit = 256;
const ownRequests = new Set<string>();

export function rememberProductMutationRequest(requestId: string): void {
  ownRequests.add(requestId);
  const [oldest] = ownRequests;
  if (ownRequests.size > limit && oldest !== undefined) ownRequests.delete(oldest);
}

/** Whether a product change event tells of this page's own write. */
export function isOwnProductMutation(detail: unknown): boolean {
  const mutation = isRecord(detail) ? detail.mutation : null;
  return isRecord(mutation) && ownRequests.has(String(mutation.request_id));
}
