import type { Instant } from '../../contract/values';
import type { Account } from '../core/accounts';

/** The file that holds the request as it came. */
export const sentBody = 'request.json';

/** For the thread that unpacks it. */
export interface SentFeedback {
  /** The folder with the request, where its parts go too. */
  place: string;
  about: { received_at: Instant; account: Pick<Account, 'id' | 'username' | 'user_number'> };
}
