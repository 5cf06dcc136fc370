/*
 * Makes one person's card: a summary line and, below it, either an editor or, for a fixed device,
 * the links to payment terminals. The card object holds the newest person and list, and the
 * summary is drawn again from it after a newer list or a saved profile. What is mounted below
 * comes from window objects that may be absent; the card then still shows its summary.
 */
import type { PersonProfileRecord, TeamPeopleList, TeamPersonRecord } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { isOriginalDevice } from '../people-card/account-kind';
import { render } from '../people-card/card';
import type { PeopleListOptions, TeamRequest } from '../services';
import { identityOf } from './replies';

/** What the cards need of the list in which they stand. */
export interface CardPlace {
  readonly storeId: Id;
  readonly request: TeamRequest;
  isLive(): boolean;
  isChecking(): boolean;
  connectionMode(): string;
  renderActions: PeopleListOptions['renderActions'];
  reload(options?: { isBackground?: boolean }): Promise<void>;
}

export interface PersonCard {
  readonly element: HTMLElement;
  readonly person: TeamPersonRecord;
  /** Says what a newer list says of the person; what is open below stays as it is. */
  tell(person: TeamPersonRecord, list: TeamPeopleList): void;
  dispose(): void;
}

/** What the editor has read or saved, as the card shows it. */
const withProfile = (person: TeamPersonRecord, profile: PersonProfileRecord): TeamPersonRecord => ({
  ...person,
  device_name: profile.device_name,
  display_name: profile.display_name,
  job_key: profile.job_key,
  status: profile.status,
  staff_number: profile.staff_number,
  login_account: profile.login_account,
  feature_permissions: profile.permissions,
});

/** A card that opens on what can be changed; a device of the shop's older program is there to be seen. */
export function createPersonCard(person: TeamPersonRecord, list: TeamPeopleList, place: CardPlace): PersonCard {
  // Fixed cards are built from div elements, so they can't be opened and get no editor.
  const isFixed = isOriginalDevice(person) || person.read_only_device;
  const element = document.createElement(isFixed ? 'div' : 'details');
  const summary = document.createElement(isFixed ? 'div' : 'summary');
  element.className = 'team-person-card';
  element.dataset.personId = identityOf(person);
  summary.className = 'team-person-summary';
  element.append(summary);
  // The object exists before its dispose is known, because the editor's callback below writes to
  // card.person; the empty function only holds the place until mounting returns the real one.
  const card = { element, person, list, dispose: () => {} };
  const show = (): void => render(summary, card.person, card.list, place.connectionMode());
  show();
  card.dispose = isFixed
    ? addCardReader(element, person, list, place)
    : addEditor(element, person, place, (profile) => {
        // The profile is laid over the current person, not the one the card was made with, so
        // changes brought by tell survive. The record is updated even when the list is no longer
        // live; only the drawing is skipped.
        card.person = withProfile(card.person, profile);
        if (place.isLive()) show();
      });
  // Object.assign returns the same card object, so whoever holds the card reads the person that
  // tell set last.
  return Object.assign(card, {
    tell(newer: TeamPersonRecord, newerList: TeamPeopleList): void {
      card.person = newer;
      card.list = newerList;
      show();
    },
  });
}

function addCardReader(
  element: HTMLElement,
  person: TeamPersonRecord,
  list: TeamPeopleList,
  place: CardPlace,
): () => void {
  if (person.source_device_id) element.dataset.sourceDeviceId = person.source_device_id;
  // isCurrent and canInteract are functions and can be asked again at any time, while canManage
  // and sourceVerified keep the values of the list the card was made from.
  const dispose = window.VarnoPaymentTerminalLinks?.mount(element, person, {
    storeId: place.storeId,
    api: place.request,
    isCurrent: place.isLive,
    canInteract: () => !place.isChecking(),
    canManage: list.can_manage_payment_terminals,
    sourceVerified: list.original_devices_sync === 'verified',
    afterSave: () => place.reload({ isBackground: true }),
  });
  return dispose ?? (() => {});
}

function addEditor(
  element: HTMLElement,
  person: TeamPersonRecord,
  place: CardPlace,
  showProfile: (profile: PersonProfileRecord) => void,
): () => void {
  const body = document.createElement('div');
  body.className = 'team-person-body';
  element.append(body);
  // The editor and the actions get the same identity as the card's data-person-id, in place of the
  // record's own id.
  const named = { ...person, id: identityOf(person) };
  const editor = window.VarnoPersonProfiles?.mount(
    body,
    { ...named, sharedEnable: true },
    place.request,
    () => place.reload(),
    showProfile,
  );
  // The editor is asked to load when the card itself opens, not when it is mounted, so a long list
  // doesn't start a load for each closed card. The target check leaves out folds inside the card.
  element.addEventListener('toggle', ({ target }) => {
    if (target === element && element instanceof HTMLDetailsElement && element.open) void editor?.ensureLoaded();
  });
  if (person.can_edit) place.renderActions?.(body, named, place.request);
  // The editor is itself the function that takes it down, besides carrying ensureLoaded.
  return editor ?? (() => {});
}
