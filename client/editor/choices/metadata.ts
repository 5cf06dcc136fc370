/*
 * Serves the store's categories and units from memory, then from session storage, and then from
 * the server. Copies are tied to a scope key made from database, connection and account, and they
 * expire after five minutes. Reads under way are shared by key. A change event clears the copies
 * and raises a generation number, so an answer requested before the event is rejected instead of
 * being kept.
 */
import { editorPaths, type PosProductMetadata } from '../../../contract/editor';
import { isRecord } from '../../core/json-record';
import type { ApiOptions } from '../../core/requests/options';
import { currentUser } from '../../core/rights/scoped-identity';
import { provide, services } from '../../core/services';
import { isPresentPlace, productScopeKey } from '../../core/sessions/product-place';
import { siteOrigin } from '../../core/site-origin';
import { state } from '../../core/state';
import { readJson, removeStored, writeJson } from '../../core/storage';
import { isProductMetadata } from '../../core/values/product-metadata';
import { keepForOfflineCreation, offlineNewProductMetadata, sessionKey } from './kept-metadata';

/** Categories and units of the chosen database: read at most once in five minutes, and never twice at a time. */

const keptMs = 300_000;

/** What other pages of the settings say when they have changed the store's categories or units. */
const changeEvents = ['varno:units-changed', 'varno:category-order-changed', 'varno:category-list-changed'];

interface MetadataReadOptions {
  /** Leaves out what is at hand. */
  force?: boolean;
  onBackupResponseBytes?: ApiOptions['onBackupResponseBytes'];
}

/**
 * Empty while nobody is signed in; the cache is then neither consulted nor written to session
 * storage.
 */
const accountId = (): string => String(currentUser()?.id ?? '');

export function posProductMetadataCacheKey(): string {
  const { databaseAccessSession: session, databaseConnection: connection } = state;
  const resourceId = String(session?.resource_id || connection?.resource_id || '');
  return productScopeKey(resourceId, connection?.mode || 'server', connection?.base_url || siteOrigin(), accountId());
}

function isFresh(savedAt: unknown): savedAt is number {
  // A missing time becomes NaN, which fails both comparisons. A negative age, after the clock was
  // set back, doesn't count as fresh either.
  const age = typeof savedAt === 'number' ? Date.now() - savedAt : Number.NaN;
  return age >= 0 && age < keptMs;
}

function keep(metadata: PosProductMetadata | null, key: string, savedAt: number): void {
  state.posProductMetadata = metadata;
  state.posProductMetadataKey = key;
  state.posProductMetadataSavedAt = savedAt;
}

/** What is at hand for the present scope; never asks the server. */
export function cachedPosProductMetadata(): PosProductMetadata | null {
  if (!accountId()) return null;
  const key = posProductMetadataCacheKey();
  const { posProductMetadata: held, posProductMetadataKey, posProductMetadataSavedAt } = state;
  if (posProductMetadataKey === key && isProductMetadata(held) && isFresh(posProductMetadataSavedAt)) return held;
  const saved = readJson(sessionKey, 'session');
  if (!isRecord(saved) || saved.key !== key || !isProductMetadata(saved.metadata) || !isFresh(saved.savedAt))
    return null;
  // The original time is carried over, so moving a copy into memory doesn't prolong its five
  // minutes.
  keep(saved.metadata, key, saved.savedAt);
  return saved.metadata;
}

let readsUnderWay = new Map<string, Promise<PosProductMetadata>>();

async function readMetadata(begun: string, options: ApiOptions): Promise<PosProductMetadata> {
  // Noted before the request goes out; compared afterwards, it shows whether a change event came
  // in between.
  const generation = state.posProductMetadataGeneration ?? 0;
  const metadata = await services.api<PosProductMetadata>(editorPaths.metadata, options);
  if (generation !== (state.posProductMetadataGeneration ?? 0) || !isPresentPlace(begun)) {
    throw new Error('账号或商品数据库已经切换，请重新打开');
  }
  // The way there may have changed under the read: what it brought is kept for the present one.
  const key = posProductMetadataCacheKey();
  const savedAt = Date.now();
  keep(metadata, key, savedAt);
  if (accountId()) writeJson(sessionKey, { key, savedAt, metadata }, 'session');
  keepForOfflineCreation(metadata, key);
  return metadata;
}

/** Fails when the account or the database changed while it was read. */
export async function loadPosProductMetadata({
  force = false,
  onBackupResponseBytes,
}: MetadataReadOptions = {}): Promise<PosProductMetadata> {
  const cached = force ? null : cachedPosProductMetadata();
  if (cached) return cached;
  const key = posProductMetadataCacheKey();
  // Held locally because forgetting swaps in a new map: this read must later clean up the map that
  // it was entered in.
  const reads = readsUnderWay;
  const running = reads.get(key);
  // Even a forced call joins a read that is running. A caller with a byte callback starts its own,
  // since the running request doesn't know that callback.
  if (running && !onBackupResponseBytes) return running;
  const read = readMetadata(key, onBackupResponseBytes ? { onBackupResponseBytes } : {}).finally(() => {
    // A later read may have taken over this key, and its entry must stay.
    if (reads.get(key) === read) reads.delete(key);
  });
  reads.set(key, read);
  return read;
}

function forgetMetadata(): void {
  keep(null, '', 0);
  state.posProductMetadataGeneration = (state.posProductMetadataGeneration ?? 0) + 1;
  // A fresh map keeps the next caller from joining a read whose answer will be refused.
  readsUnderWay = new Map();
  removeStored(sessionKey, 'session');
}

export function startProductMetadata(): void {
  provide({
    posProductMetadataCacheKey,
    cachedPosProductMetadata,
    loadPosProductMetadata,
    offlineNewProductMetadata,
  });
  // Starting twice on the same window adds no second listener, as the same function is registered
  // once per event.
  for (const event of changeEvents) window.addEventListener(event, forgetMetadata);
}
