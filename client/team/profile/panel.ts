import type { PersonProfileRecord, profileActions, TeamPersonRecord } from '../../../contract/people';
import type { TeamButtonKind, TeamButtonPlace } from '../fields/button';
import type { Unsaved } from './unsaved';

/** What the parts of one person's editor share. */
export interface ProfilePanel extends TeamButtonPlace {
  readonly person: TeamPersonRecord;
  readonly unsaved: Unsaved;
  ask<Reply>(action: keyof typeof profileActions, body: object): Promise<Reply>;
  button(label: string, action: () => unknown, kind?: TeamButtonKind): HTMLButtonElement;
  draw(profile: PersonProfileRecord): void;
  /** Reads and draws the profile; what the user has typed stays. */
  reload(): Promise<void>;
  /** The list of people may look different now. */
  afterChange(): Promise<void>;
}

export const isCashierDevice = (person: TeamPersonRecord, profile: PersonProfileRecord): boolean =>
  [person.object_type, profile.object_type].includes('cashier_device');

export const isOwner = (person: TeamPersonRecord, profile: PersonProfileRecord): boolean =>
  [person.kind, person.role, person.job_key, profile.role, profile.job_key].includes('owner');

export function part<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className: string,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  element.className = className;
  element.append(...content);
  return element;
}
