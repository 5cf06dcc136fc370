import { isRecord } from '../../core/json-record';
import { nextTurn } from '../../core/next-turn';
import { kindLabel, type ResourceKind, resource } from './resource';

interface AuditedFile {
  label: string;
  path: string;
  bytes: number;
}

export interface AuditGroup {
  label: string;
  count: number;
  bytes: number;
  /** The size of some of them could not be read. */
  unknownSize: boolean;
  /** Largest first. */
  largest: AuditedFile[];
}

/** `active` runs or is about to, `rollback` is the way back from it; only a `candidate` could go. */
export type CacheCleanup = 'active' | 'rollback' | 'candidate' | 'protected';

export interface CacheAuditEntry {
  name: string;
  version: string;
  count: number;
  /** Null when the cache is not complete. */
  bytes: number | null;
  /** Every entry was recognised, and its size read. */
  complete: boolean;
  /** A release, with nothing but program files in it. */
  programOnly: boolean;
  groups: AuditGroup[];
  cleanup: CacheCleanup;
}

interface AuditConditions {
  /** The present release is whole. */
  provenCurrent: boolean;
  workersVerified: boolean;
  /** No other page of the product is open. */
  singleClient: boolean;
}

export interface CacheAuditReport extends AuditConditions {
  /** In the order in which they were made. */
  caches: CacheAuditEntry[];
  examined: number;
  verifiedRollback: boolean;
  scope: string;
}

export interface CacheAuditOptions extends Partial<AuditConditions> {
  cacheStorage: Pick<CacheStorage, 'keys' | 'open'>;
  origin: string;
  /** Caches that workers use now. */
  protectedNames?: readonly string[];
  /** Earlier releases that a worker has proven able to run. */
  verifiedRollbackNames?: readonly string[];
  onProgress?(examined: number): void;
}

const programCache = /^lumatra-shell-(?:web-)?v?(\d+(?:[._-]\d+){0,3})$/;
const manifestAddress = '/__varno_release_manifest__';
const unknownVersion = '未知';
const largestShown = 5;
const examinedAtOnce = 20;
const scope = '只核对本机保存的界面程序，不读取商品、账号和其他业务资料，也不会删除任何内容。';

const versionOf = (name: string): string | undefined => programCache.exec(name)?.[1];

/** Below 0 when the first is the older one; a part that is missing counts as 0. */
export function compareVersionParts(one: string, other: string): number {
  const [ours, theirs] = [one, other].map((version) => version.split(/[._-]/).map(Number));
  for (let place = 0; place < Math.max(ours?.length ?? 0, theirs?.length ?? 0); place += 1) {
    const difference = (ours?.[place] ?? 0) - (theirs?.[place] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

/** Looks through the releases that the device keeps. Nothing is changed. */
export async function audit(options: CacheAuditOptions): Promise<CacheAuditReport> {
  const { cacheStorage, onProgress, provenCurrent = false, workersVerified = false, singleClient = false } = options;
  let examined = 0;
  const countOne = async (): Promise<void> => {
    examined += 1;
    if (examined % examinedAtOnce !== 0) return;
    onProgress?.(examined);
    await nextTurn();
  };
  const caches: CacheAuditEntry[] = [];
  for (const name of await cacheStorage.keys()) {
    caches.push(await auditCache(name, options, countOne));
    onProgress?.(examined);
  }
  const conditions = { provenCurrent, workersVerified, singleClient };
  const verifiedRollback = markCleanup(caches, options, Object.values(conditions).every(Boolean));
  return { caches, examined, ...conditions, verifiedRollback, scope };
}

async function auditCache(
  name: string,
  { cacheStorage, origin }: CacheAuditOptions,
  countOne: () => Promise<void>,
): Promise<CacheAuditEntry> {
  const version = versionOf(name);
  const groups = new Map<ResourceKind, AuditGroup>();
  let count = 0;
  let isWhole = true;
  try {
    const cache = await cacheStorage.open(name);
    const requests = await cache.keys();
    const releasePaths = await readReleasePaths(cache, origin);
    count = requests.length;
    for (const request of requests) {
      const { kind, safe, label, path } = resource(request, origin, releasePaths);
      const bytes = safe ? await sizeOf(cache, request) : null;
      if (bytes === null) isWhole = false;
      addToGroup(groups, kind, { label, path, bytes });
      await countOne();
    }
  } catch {
    // One that can't be read stays, and the others are still looked through.
    isWhole = false;
  }
  const sum = [...groups.values()].reduce((bytes, group) => bytes + group.bytes, 0);
  return {
    name,
    version: version ?? unknownVersion,
    count,
    bytes: isWhole ? sum : null,
    complete: isWhole,
    programOnly: isWhole && version !== undefined,
    groups: [...groups.values()],
    cleanup: 'protected',
  };
}

/** Paths of the files that the release lists; none when its list can't be read. */
async function readReleasePaths(cache: Cache, origin: string): Promise<Set<string>> {
  const paths = new Set<string>();
  try {
    const release: unknown = await (await cache.match(manifestAddress))?.json();
    const assets = isRecord(release) && Array.isArray(release.assets) ? release.assets : [];
    for (const asset of assets) {
      if (!isRecord(asset) || !/^[0-9a-f]{64}$/.test(String(asset.sha256))) continue;
      const url = new URL(String(asset.url), origin);
      if (url.origin === origin) paths.add(url.pathname);
    }
  } catch {
    return new Set();
  }
  return paths;
}

async function sizeOf(cache: Cache, request: Request): Promise<number | null> {
  try {
    const kept = await cache.match(request);
    return kept ? (await kept.blob()).size : null;
  } catch {
    return null;
  }
}

function addToGroup(
  groups: Map<ResourceKind, AuditGroup>,
  kind: ResourceKind,
  { label, path, bytes }: Omit<AuditedFile, 'bytes'> & { bytes: number | null },
): void {
  const group = groups.get(kind) ?? { label: kindLabel(kind), count: 0, bytes: 0, unknownSize: false, largest: [] };
  groups.set(kind, group);
  group.count += 1;
  if (bytes === null) {
    group.unknownSize = true;
    return;
  }
  group.bytes += bytes;
  group.largest.push({ label, path, bytes });
  group.largest.sort((one, other) => other.bytes - one.bytes).splice(largestShown);
}

/** Says of each cache whether it is needed; answers whether a way back is proven. */
function markCleanup(
  caches: readonly CacheAuditEntry[],
  { protectedNames = [], verifiedRollbackNames = [] }: CacheAuditOptions,
  areConditionsMet: boolean,
): boolean {
  const isInUse = ({ name }: CacheAuditEntry): boolean => protectedNames.includes(name);
  const eligible = eligibleCaches(caches, isInUse);
  const verified = eligible.find(({ name, count }) => verifiedRollbackNames.includes(name) && count > 0);
  const rollback = verified ?? eligible.at(-1);
  for (const cache of caches) {
    if (isInUse(cache)) cache.cleanup = 'active';
    else if (cache === rollback) cache.cleanup = 'rollback';
    else if (verified && areConditionsMet && eligible.includes(cache)) cache.cleanup = 'candidate';
  }
  return verified !== undefined;
}

/** Whole releases that were made before every one in use, and are older than each of them. */
function eligibleCaches(
  caches: readonly CacheAuditEntry[],
  isInUse: (cache: CacheAuditEntry) => boolean,
): CacheAuditEntry[] {
  const [baseline] = caches
    .filter(isInUse)
    .flatMap(({ name }) => versionOf(name) ?? [])
    .sort(compareVersionParts);
  if (baseline === undefined) return [];
  return caches
    .slice(0, caches.findIndex(isInUse))
    .filter(
      ({ programOnly, complete, version }) => programOnly && complete && compareVersionParts(version, baseline) < 0,
    );
}
