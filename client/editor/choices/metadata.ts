import { editorPaths, type PosProductMetadata } from '../../../contract/editor';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { isRecord } from '../../core/json-record';
import { currentUser } from '../../core/rights/scoped-identity';
import type { ApiOptions } from '../../core/services';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { readJson, removeStored, writeJson } from '../../core/storage';

/** Categories and units of the chosen database: read at most once in five minutes, and never twice at a time. */

const keptMs = 300_000;
const sessionKey = 'varno-product-metadata-v1';
const offlineCopyPrefix = 'varno-offline-create-metadata-v1:';

/** What other pages of the settings say when they have changed the store's categories or units. */
const changeEvents = ['varno:units-changed', 'varno:category-order-changed', 'varno:category-list-changed'];

export interface MetadataReadOptions {
  /** Leaves out what is at hand. */
  force?: boolean;
  onBackupResponseBytes?: ApiOptions['onBackupResponseBytes'];
}

const accountId = (): string => String(currentUser()?.id ?? '');

/** Database, way and account in one text. Feature scripts split it at the bars: the database stands first. */
export function posProductMetadataCacheKey(): string {
  const { databaseAccessSession: session, databaseConnection: connection } = state;
  return [
    session?.resource_id || connection?.resource_id || 'default',
    connection?.mode || 'server',
    connection?.base_url || location.origin,
    accountId(),
  ].join('|');
}

function isComplete(value: unknown): value is PosProductMetadata {
  return isRecord(value) && [value.categories, value.units, value.subcategories].every(Array.isArray);
}

function isFresh(savedAt: unknown): savedAt is number {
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
  if (posProductMetadataKey === key && isComplete(held) && isFresh(posProductMetadataSavedAt)) return held;
  const saved = readJson(sessionKey, 'session');
  if (!isRecord(saved) || saved.key !== key || !isComplete(saved.metadata) || !isFresh(saved.savedAt)) return null;
  keep(saved.metadata, key, saved.savedAt);
  return saved.metadata;
}

function readsUnderWay(): Map<string, Promise<PosProductMetadata>> {
  state.posProductMetadataReads ??= new Map();
  return state.posProductMetadataReads;
}

/** On the phone new products are created without the database too, and need the categories then. */
function keepForOfflineCreation(metadata: PosProductMetadata, key: string): void {
  if (!isAndroidInquiryClient() || !window.VarnoOfflineCreate) return;
  const scope = services.offlineNewProductScope();
  if (scope?.accountId === accountId() && scope.resourceId === key.split('|')[0]) {
    writeJson(offlineCopyPrefix + scope.key, metadata);
  }
}

async function readMetadata(key: string, options: ApiOptions): Promise<PosProductMetadata> {
  const generation = state.posProductMetadataGeneration ?? 0;
  const metadata = await services.api<PosProductMetadata>(editorPaths.metadata, options);
  if (generation !== (state.posProductMetadataGeneration ?? 0) || key !== posProductMetadataCacheKey()) {
    throw new Error('账号或商品数据库已经切换，请重新打开');
  }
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
  const reads = readsUnderWay();
  const running = reads.get(key);
  if (running && !onBackupResponseBytes) return running;
  const read = readMetadata(key, onBackupResponseBytes ? { onBackupResponseBytes } : {}).finally(() => {
    if (reads.get(key) === read) reads.delete(key);
  });
  reads.set(key, read);
  return read;
}

function forgetMetadata(): void {
  keep(null, '', 0);
  state.posProductMetadataGeneration = (state.posProductMetadataGeneration ?? 0) + 1;
  state.posProductMetadataReads = new Map();
  removeStored(sessionKey, 'session');
}

export function startProductMetadata(): void {
  provide({ posProductMetadataCacheKey, cachedPosProductMetadata, loadPosProductMetadata });
  for (const event of changeEvents) window.addEventListener(event, forgetMetadata);
}
