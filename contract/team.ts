import type { User } from './core';
import type { DatabaseHost } from './database';
import type { Instant } from './values';

/** The signed-in account as its own page shows it. */
export interface Account extends User {
  has_avatar: boolean;
  avatar_url: string | null;
  can_change_username: boolean;
  username_change_available_at: Instant | null;
  host_pairing: boolean;
  host_detected: boolean;
  host_bound: boolean;
  own_database_host: DatabaseHost | null;
  /** Whose account the computer's database belongs to. */
  host_owner: { username: string; user_number: string; is_other_account: boolean } | null;
}

export const teamPaths = {
  /** Every page says here which device it runs on. */
  currentTerminal: '/api/account/terminals/current',
  /** Followed by what names the picture. */
  avatars: '/api/account/avatars/',
} as const;
