/*
 * Decides whether a program cache holds a whole release that could run without the network. A
 * cache must carry a ready mark with its version, and its files must match the SHA-256 values in
 * the stored manifest. The current release is also held to the revision built into the worker; an
 * older one may lack a manifest and is then measured another way. The checks only read, and a
 * failure while checking a release counts as incomplete.
 */
import type { ProgramAsset, ReleaseManifest } from '../../../contract/release';
import {
  PAYMENT_ICON_ASSETS,
  PROGRAM_CACHE_NAME,
  programResource,
  RELEASE_ASSET_REVISION,
  RELEASE_MANIFEST_KEY,
  RELEASE_READY_KEY,
  RELEASE_VERSION,
  resolveProgramUrl,
} from './program-files';

/** A file's own "?v=", the beginning of its SHA-256. */
export const versionTag = /^[0-9a-f]{16}$/;

/** SHA-256 of the body, which it uses up. */
export async function digest(response: Response): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', await response.arrayBuffer());
  return Array.from(new Uint8Array(hash), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Files are read, fetched and deleted four at a time: more would hold up the page that is open. */
export function groupsOfFour<T>(items: readonly T[]): T[][] {
  // Ten items give groups of 4, 4 and 2; an empty list gives no groups.
  return Array.from({ length: Math.ceil(items.length / 4) }, (_, group) => items.slice(group * 4, group * 4 + 4));
}

/**
 * Works on unknown data from a stored manifest, so it checks the types before it looks at the
 * hash, which must be 64 lowercase hex digits.
 */
export function validProgramAsset(asset: unknown): asset is ProgramAsset {
  if (typeof asset !== 'object' || asset === null) return false;
  const { url, sha256 }: Partial<Record<keyof ProgramAsset, unknown>> = asset;
  if (typeof url !== 'string' || typeof sha256 !== 'string') return false;
  return /^[0-9a-f]{64}$/.test(sha256) && namesProgramFile(url);
}

function namesProgramFile(url: string): boolean {
  // An address that can't be resolved throws; here that means it names no program file.
  try {
    return programResource(resolveProgramUrl(url));
  } catch {
    return false;
  }
}

function validProgramManifest(release: unknown, version: string): release is ReleaseManifest {
  if (typeof release !== 'object' || release === null) return false;
  const { version: named, assets }: Partial<Record<keyof ReleaseManifest, unknown>> = release;
  // An empty list is refused, since a check over no files would succeed and pass an empty release
  // as complete.
  return named === version && Array.isArray(assets) && assets.length > 0 && assets.every(validProgramAsset);
}

async function completeProgramAssets(cache: Cache, assets: readonly ProgramAsset[]): Promise<boolean> {
  return everyInGroups(assets, async (asset) => {
    if (!validProgramAsset(asset)) return false;
    // Looks up the full address, query included, so a copy kept under another "?v=" doesn't count.
    const kept = await cache.match(resolveProgramUrl(asset.url).href);
    return isIntact(kept) && (await digest(kept)) === asset.sha256;
  });
}

/** The stored manifest when every file of this release is there and unchanged. */
export async function completeCurrentProgram(cache: Cache): Promise<ReleaseManifest | false> {
  try {
    const ready = await cache.match(RELEASE_READY_KEY);
    const stored = await cache.match(RELEASE_MANIFEST_KEY);
    if (!ready || !stored || (await ready.text()) !== RELEASE_VERSION) return false;
    // Reading uses up a body, so the digest gets a clone and the original is left for the JSON
    // below. The built-in revision is compared with the beginning of the hash.
    if (!(await digest(stored.clone())).startsWith(RELEASE_ASSET_REVISION)) return false;
    const release: unknown = await stored.json();
    if (!validProgramManifest(release, RELEASE_VERSION)) return false;
    // The payment icons are not taken from the manifest but are required all the same.
    return (await completeProgramAssets(cache, [...release.assets, ...PAYMENT_ICON_ASSETS])) && release;
  } catch {
    return false;
  }
}

/** Whether an older release could still run from its cache. */
export async function completeRollbackProgram(cache: Cache, name: string, current: ReleaseManifest): Promise<boolean> {
  try {
    // The version is taken from the cache's name and must agree with the ready mark and, if there
    // is one, the manifest.
    const version = PROGRAM_CACHE_NAME.exec(name)?.[1];
    const ready = await cache.match(RELEASE_READY_KEY);
    if (!version || !ready || (await ready.text()) !== version) return false;
    const stored = await cache.match(RELEASE_MANIFEST_KEY);
    if (!stored) {
      return (await coversProgram(cache, current)) && (await completeProgramAssets(cache, PAYMENT_ICON_ASSETS));
    }
    const release: unknown = await stored.json();
    if (!validProgramManifest(release, version)) return false;
    // The await keeps a rejection inside this try; returned bare, the promise would carry it past
    // the catch.
    return await completeProgramAssets(cache, [...release.assets, ...PAYMENT_ICON_ASSETS]);
  } catch {
    return false;
  }
}

/**
 * One entry of another kind is enough to refuse the cache. An empty cache passes.
 */
export async function programOnlyCache(cache: Cache): Promise<boolean> {
  const requests = await cache.keys();
  return requests.every(({ method, url }) => method === 'GET' && programResource(new URL(url)));
}

/** Older workers kept no manifest: their files are measured by their own tags, and their paths by today's release. */
async function coversProgram(cache: Cache, current: ReleaseManifest): Promise<boolean> {
  const entries = (await cache.keys()).map((request) => ({ request, url: new URL(request.url) }));
  // Each path of today's release must be found, so an older cache that lacks a newly added file
  // doesn't qualify.
  return everyInGroups(current.assets, async (asset) => {
    const { pathname } = resolveProgramUrl(asset.url);
    for (const { request, url } of entries) {
      // Several entries can share a path under different tags; one intact copy is enough, and a
      // bad one just moves the search on.
      if (url.pathname !== pathname || !programResource(url)) continue;
      const kept = await cache.match(request);
      if (!isIntact(kept)) continue;
      const tag = url.searchParams.get('v') ?? '';
      const found = await digest(kept);
      // With a tag of 16 hex digits the file must hash to that beginning, so its content may
      // differ from today's. Without such a tag it must be the very file of the current release.
      if (versionTag.test(tag) ? found.startsWith(tag) : found === asset.sha256) return true;
    }
    return false;
  });
}

/**
 * Refuses a missing entry, an error status and a response reached through a redirect.
 */
export function isIntact(response: Response | undefined): response is Response {
  return response?.ok === true && !response.redirected;
}

async function everyInGroups<T>(items: readonly T[], test: (item: T) => Promise<boolean>): Promise<boolean> {
  for (const group of groupsOfFour(items)) {
    const results = await Promise.all(group.map(test));
    // Ends after the first group with a failure, so the remaining files aren't read.
    if (results.includes(false)) return false;
  }
  return true;
}
