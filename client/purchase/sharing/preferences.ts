/*
 * Keeps the choices about other shops in `state.referenceUserPreferences` and turns them into the
 * body of a save. An entry starts from what the server sent, is replaced when the user changes
 * something, and is read together with the known users when saving. Throughout, the rights to
 * prices count only for somebody who is a contact.
 */
import { mostContacts, mostSources, type ReferenceSettings, type ReferenceUser } from '../../../contract/price-sharing';
import type { Id } from '../../../contract/values';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { ReferencePreference } from '../services';

/** What the owner has chosen about other shops; nothing of it counts before it is saved. */

const nothing: ReferencePreference = { contact: false, reference: false, share: false };

export const preferenceOf = (userId: Id): ReferencePreference => state.referenceUserPreferences.get(userId) ?? nothing;

/** What is stored, unless something has been chosen already. */
export function rememberReferenceUserPreference(user: ReferenceUser): void {
  if (state.referenceUserPreferences.has(user.id)) return;
  // Only a missing `is_contact` is derived: with `selected` false and `allow_user_view_my_price`
  // true the user becomes a contact. A stored false stays false.
  state.referenceUserPreferences.set(user.id, {
    contact: user.is_contact ?? (user.selected || user.allow_user_view_my_price),
    reference: user.is_reference ?? user.selected,
    share: user.is_shared ?? false,
  });
}

export interface SharingCounts {
  contacts: number;
  selected: number;
}

export function referenceSharingCounts(): SharingCounts {
  // Sources are counted among the contacts, so a reference without a contact takes up no place.
  const contacts = [...state.referenceUserPreferences.values()].filter(({ contact }) => contact);
  return { contacts: contacts.length, selected: contacts.filter(({ reference }) => reference).length };
}

const tooManyContacts = `最多添加 ${mostContacts} 位用户，请先移出一位`;
const tooManySources = `最多查看 ${mostSources} 位用户的价格，请先取消一位`;

/**
 * Asked only when something is switched on. What is on already passes at the limit too: with 20
 * contacts, choosing one of them again is no refusal. Sharing needs a contact but has no limit of
 * its own.
 */
function refusal(before: ReferencePreference, key: keyof ReferencePreference): string | null {
  const { contacts, selected } = referenceSharingCounts();
  if (key === 'contact') return !before.contact && contacts >= mostContacts ? tooManyContacts : null;
  if (!before.contact) return '请先把对方加入名单，再设置价格权限';
  return key === 'reference' && !before.reference && selected >= mostSources ? tooManySources : null;
}

/** False, and the reason is told, when it goes beyond a limit. */
export function changeReferencePreference(userId: Id, key: keyof ReferencePreference, value: boolean): boolean {
  const before = preferenceOf(userId);
  const reason = value ? refusal(before, key) : null;
  if (reason) {
    services.notice(reason, true);
    return false;
  }
  const isRemoved = key === 'contact' && !value;
  // Leaving the list clears the other two choices as well, so whoever is added again starts
  // without them. `nothing` is shared between entries, so an entry is replaced, never changed in
  // place.
  state.referenceUserPreferences.set(userId, isRemoved ? nothing : { ...before, [key]: value });
  return true;
}

/** All choices, as they are saved. Whoever was found by his number may be on no list yet. */
export function collectReferenceSettings(): ReferenceSettings {
  const { contacts, selected } = referenceSharingCounts();
  // Remembered preferences were stored without a check, so the limits are tested once more here.
  if (contacts > mostContacts) throw new Error(tooManyContacts);
  if (selected > mostSources) throw new Error(tooManySources);
  const known = [
    ...(state.referenceUsers ?? []),
    ...(state.referenceSearchResult ? [state.referenceSearchResult] : []),
  ];
  // Somebody who is both listed and found is sent once; the entry from the search wins.
  const users = [...new Map(known.map((user) => [user.id, user])).values()];
  const chosen = (key: keyof ReferencePreference): ReferenceUser[] =>
    users.filter(({ id }) => preferenceOf(id).contact && preferenceOf(id)[key]);
  return {
    contact_user_ids: chosen('contact').map(({ id }) => id),
    source_user_ids: chosen('reference').map(({ id }) => id),
    identifiers: chosen('share').map(({ identifier }) => String(identifier)),
  };
}
