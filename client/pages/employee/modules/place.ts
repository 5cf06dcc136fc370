import type { TeamButtonPlace } from '../../../team/fields/button';

/** The list of people, as those who change something in it see it. */
export interface TeamPlace extends TeamButtonPlace {
  /** After every change: each person is read anew. */
  reopen(): Promise<void>;
}
