import type { Hash, Instant } from './values';

export interface ClientReleases {
  web?: { version: string; released_at: Instant };
}

export interface ProgramAsset {
  /** Path with "?v=" and the beginning of the file's digest. */
  url: string;
  sha256: Hash;
}

export interface ReleaseManifest {
  version: string;
  assets: ProgramAsset[];
}

/** What pages ask the service worker, each with a reply port of its own. */
export type ProgramCacheMessage =
  | { type: 'VARNO_CACHE_AUDIT_STATUS_V1' }
  /** Answered in the phone app only. */
  | { type: 'VARNO_PRUNE_PROGRAM_CACHE' }
  /** `version` as the manifest names it; `repair` fetches every file anew. */
  | { type: 'USER_APPLY_UPDATE'; version: string; repair: boolean }
  | { type: 'DEVELOPER_PORTAL_NETWORK_ONLY_V1' };

export interface CacheAuditStatus {
  type: 'VARNO_CACHE_AUDIT_STATUS_V1';
  cacheName: string;
  version: string;
  /** Every file of the release is on the device and unchanged. */
  complete: boolean;
  /** The newest earlier release that could still run; empty when there is none. */
  rollbackCache: string;
  /** Open pages of the product, whether the worker serves them or not. */
  clientCount: number;
}

export type ProgramCacheCleanup =
  | {
      ok: true;
      version: string;
      deleted_caches: number;
      /** Empty when none is kept. */
      retained_rollback: string;
      /** Recognised, but unreadable or with more than program files in them. */
      protected_caches: number;
      /** In milliseconds. */
      at: number;
    }
  | { ok: false; reason: string };

export type UpdateReply = { ok: true } | { ok: false; error: string };

export const releasePaths = {
  clientReleases: '/api/client-releases',
  /** Lists every program file of a release; the service worker installs from it. */
  manifest: '/web-release.json',
} as const;
