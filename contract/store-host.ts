import type { Hash, Id, Instant } from './values';

/** What the set-up page reads before it offers its choices. */
export interface SetupStatus {
  active_job?: SetupJob;
  /** Comes back in `X-Setup-Token` with every write. */
  setup_token: string;
  backup_available: boolean;
  /** The computer keeps a shop that belongs to somebody else: nothing can be set up here. */
  of_other_account?: true;
  /** The computer's database can't be read; this is known of its copies. */
  damage?: BackupStatus;
  /** Whoever sits at this computer may take them over. */
  earlier_shops?: EarlierShop[];
}

/** Its data lie on the computer, and whose it was is lost. */
export interface EarlierShop {
  resource_id: Id;
  product_count: number;
  changed_at: Instant;
}

export type SetupMode = 'native' | 'import' | 'legacy' | 'migration';

export interface SetupJob {
  id: Id;
  mode: SetupMode;
  /** "ready" waits for the page's finish. */
  state: 'running' | 'ready' | 'completed' | 'failed' | 'cancelled';
  message: string;
  processed: number;
  total?: number;
  error?: string;
  /** Tills go on selling for a database that nobody will serve any more: whoever imports hears so before it counts. */
  tills_left?: TillsLeft;
}

export interface TillsLeft {
  /** The shop that the computer serves until then, when it is another one. */
  present_shop?: string;
  /** The file's shop becomes a new one, which its own tills don't know. */
  as_new_shop: boolean;
}

export interface SetupFinish {
  /** The page takes the database as its chosen one. */
  adopt: boolean;
  resource_id: Id;
  next_url?: string;
}

/** A database of another program on this computer. */
export interface SetupCandidate {
  candidate_id: Id;
  database_fingerprint: Hash;
  name: string;
  product_count: number;
  usable: boolean;
}

export interface BackupStatus {
  last_backup_at?: Instant;
  folder: string;
  error?: string;
}

/** The store's computer as its own page shows it. */
export interface HostStatus {
  update: { state: 'current' | 'available' | 'downloading' | 'installing' | 'failed'; error: string };
  verified: boolean;
  ready: boolean;
  database_configured: boolean;
  pairing_pending: boolean;
  bound: boolean;
  prepared: boolean;
  database_online: boolean;
  product_count: number;
  checked_at: Instant;
  device_name: string;
  database_name: string;
  account_name: string;
  /** Shown for an account without a name. */
  account_username: string;
  version: string;
  note: string;
}

export interface HostPairingRequest {
  central_url: string;
  device_name: string;
  rebind: boolean;
}

export interface HostPairingReply {
  /** Eight digits. */
  pairing_code: string;
  expires_at: Instant;
}

export const setupTokenHeader = 'X-Setup-Token';
/** In lower case; the file of a backup ends with it. */
export const backupFileExtension = '.varnobackup';

export const storeHostPaths = {
  status: '/api/local-pos-node/status',
  configure: '/api/local-pos-node/configure',
  pairingCode: '/api/local-pos-node/pairing-code',
  /** Below it: status, jobs, import, candidates, earlier-shop, legacy/confirm, backup. */
  setup: '/api/local-pos-node/setup/',
} as const;
