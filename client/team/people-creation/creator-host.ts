import type { TeamPeopleList, TeamPersonRecord } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import type { TeamRequest } from '../services';

/** What the forms for new people need of the list that they stand beside. */
export interface CreatorHost {
  readonly storeId: Id;
  readonly scopeKey: string;
  /** No store is chosen yet: nothing can be saved. */
  readonly isDraft: boolean;
  list(): TeamPeopleList | null;
  /** False once the page belongs to another account or store. */
  isLive(): boolean;
  /** While the list is read anew nothing may be written. */
  isChecking(): boolean;
  mayCreate(): boolean;
  request: TeamRequest;
  /** Into the line that both share. */
  tell(text: string): void;
  reload(): Promise<void>;
  clearFilters(): void;
  /** Opens the card of whoever was just made, once the list has her and `allowReveal` has been called. */
  revealLater(person: TeamPersonRecord): void;
  allowReveal(): void;
  closeAddCard(): void;
}

/** The forms, in an element of their own that the list puts where it belongs. */
export interface Creator {
  /** Disabled by the list while it is read anew. */
  readonly area: HTMLFieldSetElement;
  /** After each new list. A form that somebody is filling in stays as it is. */
  update(): void;
  /** Offers the kinds of people and devices, unless something is being made already. */
  offerChoice(): void;
  dispose(): void;
}
