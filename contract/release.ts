import type { Hash, Id, Instant, Uuid } from './values';

/** The newest package for phones. */
export interface AndroidRelease {
  platform: 'android';
  /** Three numbers with points between them. */
  version_name: string;
  version_code: number;
  /** In bytes, as `sha256` of the very file that is offered. */
  size: number;
  sha256: Hash;
  released_at: Instant;
  download_url: string;
  release_notes: string[];
  /** Earlier ones, newest first. */
  release_history: { version_name: string; release_notes: string[] }[];
}

export interface WindowsRelease {
  version: string;
  released_at: Instant;
  size: number;
  download_url: string;
  /** Of the store's computer, where that is who answers. */
  installed_version?: string;
  installed_released_at?: Instant;
}

/** A platform without a package is absent. */
export interface ClientReleases {
  android?: AndroidRelease;
  windows?: WindowsRelease;
  web?: { version: string; released_at: Instant };
}

/** For the public pages. Without a package `available` is false, the version empty and the size 0. */
export interface PublicReleases {
  windows: { version: string; size: number; available: boolean };
  android: { version_name: string; size: number; available: boolean };
}

/** How the desktop client on this computer stands; `latest` is absent while no installer is published. */
export interface DesktopUpdateStatus {
  installed_version: string;
  installed_released_at: Instant;
  latest?: { version: string; released_at: Instant };
}

/** What somebody reports. The same `request_id` is the same feedback, however often it is sent. */
export interface FeedbackMessage {
  contact: string;
  content: string;
  /** Base64. */
  images: string[];
  /** Base64. */
  video?: string;
  client: { platform: string; version: string };
  request_id: Uuid;
}

/** Texts in characters; the contact begins with the name of its method. */
export const feedbackLimits = { photos: 5, contact: 200, content: 5000 } as const;

export interface FeedbackReceipt {
  id: Id;
  status: 'received';
}

export type FeedbackLookup = ({ found: true } & FeedbackReceipt) | { found: false };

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
  /** `?now=` and the time in milliseconds keep caches from answering; so it is with `androidRelease`. */
  clientReleases: '/api/client-releases',
  androidRelease: '/api/mobile-app/release',
  publicReleases: '/api/public/releases/summary',
  desktopUpdate: '/api/local-client/update',
  androidPackage: '/api/mobile-app/android',
  windowsInstaller: '/api/public/releases/windows-installer',
  feedback: '/api/feedback',
  /** Followed by the request id. */
  feedbackByRequest: '/api/feedback/by-request/',
  /** Lists every program file of a release; the service worker installs from it. */
  manifest: '/web-release.json',
} as const;
