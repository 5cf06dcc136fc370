import type { PersonCreation, TeamPersonRecord } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { forgetText, keepText } from '../../core/kept-texts';
import { readText } from '../../core/storage';
import { randomUuid } from '../../core/values/random-uuid';

/** What a form says of somebody new. */
export type PersonDraft = Omit<PersonCreation, 'request_id'>;

/** A creation whose answer isn't known for certain. The server makes one person for each `requestId`, however often it comes. */
export interface PendingPersonCreation {
  readonly requestId: string;
  /** As first sent: the same goes out again. Null once it may be filled in anew, or when an earlier page sent it. */
  payload: PersonCreation | null;
  saved: boolean;
  /** An attempt ended without a definite answer. */
  hadUnknown: boolean;
  /** Its list was taken away meanwhile. */
  quarantined: boolean;
  /** The server knew nothing of it when it was asked, so that the form is open again under the same number. */
  reopened: boolean;
}

export const newCreation = (requestId = randomUuid()): PendingPersonCreation => ({
  requestId,
  payload: null,
  saved: false,
  hadUnknown: false,
  quarantined: false,
  reopened: false,
});

export function draftOf({ request_id: _, ...draft }: PersonCreation): PersonDraft {
  return draft;
}

/** An earlier creation under the same number may have arrived late: then the server answers with its person. */
export const isPersonOf = (person: TeamPersonRecord, { job_key, device_name, display_name }: PersonDraft): boolean =>
  person.job_key === job_key &&
  person.device_name === device_name &&
  person.display_name.trim() === display_name.trim();

interface Place {
  readonly scopeKey: string;
  readonly storeId: Id;
}

/** Creations that have outlived their list, until the page is left. */
const quarantined = new Map<string, PendingPersonCreation>();
const keyOf = ({ scopeKey, storeId }: Place): string => JSON.stringify([scopeKey, storeId]);

/** The request's number alone: what was written of the person is for nobody who finds the device. */
const storedName = (storeId: Id): string => `varno:team-creation:${storeId}`;

/** From before it is sent, so that a phone that dies in the middle still knows what to ask for. */
export const noteSent = ({ storeId }: Place, { requestId }: PendingPersonCreation): void => {
  keepText(storedName(storeId), requestId);
};

export function quarantine(place: Place, creation: PendingPersonCreation): void {
  quarantined.set(keyOf(place), { ...creation, hadUnknown: true, quarantined: true });
}

/** The creation that this store still waits for: whole when this page sent it for the same scope, else its number. */
export function unsettledCreation(place: Place): PendingPersonCreation | null {
  const kept = quarantined.get(keyOf(place));
  if (kept) return kept;
  const requestId = readText(storedName(place.storeId));
  return requestId ? { ...newCreation(requestId), hadUnknown: true, quarantined: true } : null;
}

export function forgetCreation({ storeId }: Place, { requestId }: PendingPersonCreation): void {
  for (const [key, creation] of quarantined) if (creation.requestId === requestId) quarantined.delete(key);
  if (readText(storedName(storeId)) === requestId) forgetText(storedName(storeId));
}
