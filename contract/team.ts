import type { User } from './core';
import type { DatabaseHost } from './database';
import type { Hash, Id, Instant, KnownRefusal } from './values';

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

export interface PasswordChange {
  current_password: string;
  new_password: string;
}

/** A device at which the account has signed in, whether it is signed in there now or not. */
export interface AccountTerminal {
  device_name: string;
  device_type: '手机' | '平板' | '电脑';
  device_info: string;
  device_model: string;
  operating_system: string;
  client_name: string;
  device_id: Hash;
  last_signed_in_at: Instant;
  ip_address: string;
  is_current: boolean;
  is_online: boolean;
  is_signed_out: boolean;
  is_disabled: boolean;
  is_new: boolean;
}

export interface AccountTerminals {
  terminals: AccountTerminal[];
  terminal_count: number;
  terminal_limit: number;
  active_session_count: number;
  is_unlimited: boolean;
}

/** Photos may have this many bytes. */
export const largestPhoto = 10 * 1024 * 1024;

export const deviceDisabled: KnownRefusal = { code: 'DEVICE_DISABLED', texts: ['禁用'] };

export const teamPaths = {
  password: '/api/account/password',
  /** Taken: a 409 with `usernameTaken`. */
  username: '/api/account/username',
  /** POST, DELETE. */
  avatar: '/api/account/avatar',
  /** Answers the photo as a picture that every browser shows. */
  convertAvatar: '/api/account/avatar/convert',
  defaultAvatar: '/api/account/avatar/default',
  /** Followed by what names the picture. */
  avatars: '/api/account/avatars/',
  terminals: '/api/account/terminals',
  /** Every page says here which device it runs on. */
  currentTerminal: '/api/account/terminals/current',
  signOutOthers: '/api/account/terminals/sign-out-others',
  /** Passes a question about the team on from a phone. */
  relay: '/api/team/relay',
} as const;

export const usernameTaken = '用户名已被占用';

export interface TeamRelayRequest {
  resource_id: Id;
  path: string;
  /** Null reads. */
  data: object | null;
}
