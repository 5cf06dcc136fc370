import type { Id } from '../../../contract/values';

/**
 * The one id of a save. It stays while the same product is saved with the same input, so that a save that is repeated
 * after a failure counts once; any change makes another save of it.
 */

export interface SaveContent {
  /** The database and the account. */
  place: string;
  mode: string;
  barcode: string;
  /** Everything that is sent, without the id. */
  body: object;
  details: object | null;
}

interface SaveMark {
  requestId: Id;
  fingerprint: string;
}

export function markOfSave(content: SaveContent, before: Partial<SaveMark>, newId: () => Id): SaveMark {
  const fingerprint = JSON.stringify(content);
  const isSame = Boolean(before.requestId) && before.fingerprint === fingerprint;
  return { requestId: isSame && before.requestId ? before.requestId : newId(), fingerprint };
}
