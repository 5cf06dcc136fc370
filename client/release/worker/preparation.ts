/*
 * Fills this release's cache in a fixed order. The manifest must match the revision built into the
 * worker; after that the files it lists and the payment pictures are fetched, compared with their
 * SHA-256 and stored. The ready mark is written last, so it stands for a finished run. A failure
 * rejects the returned promise, on which the worker's install event waits.
 */
import { type ProgramAsset, releasePaths } from '../../../contract/release';
import { fetchWholeFile } from '../../core/requests/whole-file';
import { digest, groupsOfFour, isIntact, validProgramAsset } from './completeness';
import {
  ANDROID_BUNDLED_PROGRAM,
  CACHE_NAME,
  PAYMENT_ICON_ASSETS,
  RELEASE_ASSET_REVISION,
  RELEASE_MANIFEST_KEY,
  RELEASE_READY_KEY,
  RELEASE_VERSION,
  resolveProgramUrl,
} from './program-files';

let preparing = false;

export function isPreparingRelease(): boolean {
  return preparing;
}

/** Downloads and checks every file of this worker's release. It counts as ready only when all of them are good. */
export async function prepareRelease(): Promise<void> {
  // Thrown before the try, so a refused second call does not reach the finally and clear the flag
  // of the run in progress.
  if (preparing) throw new Error('新版资源正在下载，当前页面保持原样');
  preparing = true;
  try {
    await downloadRelease();
  } finally {
    preparing = false;
  }
}

async function downloadRelease(): Promise<void> {
  const manifest = await fetchWholeFile(releasePaths.manifest, { cache: 'no-store' });
  if (!isIntact(manifest)) throw new Error('release manifest unavailable');
  // A body can be read once. The digest and the JSON therefore take clones, and the manifest
  // itself stays unread for the cache.
  if (!(await digest(manifest.clone())).startsWith(RELEASE_ASSET_REVISION)) {
    throw new Error('release manifest hash mismatch');
  }
  const assets = readAssets(await manifest.clone().json());

  const cache = await caches.open(CACHE_NAME);
  // A download that fails must not leave a mark that claims completeness.
  await cache.delete(RELEASE_READY_KEY);
  await cache.delete(RELEASE_MANIFEST_KEY);
  // A group starts after the one before has settled, so a failure stops the later groups.
  for (const group of groupsOfFour(assets)) await allOrFirstFailure(group, (asset) => keepAsset(cache, asset));
  await allOrFirstFailure(PAYMENT_ICON_ASSETS, (picture) => keepPaymentPicture(cache, picture));
  await cache.put(RELEASE_MANIFEST_KEY, manifest);
  await cache.put(RELEASE_READY_KEY, new Response(RELEASE_VERSION));
}

function readAssets(release: unknown): unknown[] {
  // Object() turns null into an empty object: the version is then undefined and the check below
  // refuses it.
  const { version, assets }: { version?: unknown; assets?: unknown } = Object(release);
  if (version !== RELEASE_VERSION || !Array.isArray(assets) || assets.length === 0) {
    throw new Error('release version mismatch');
  }
  return assets;
}

async function keepAsset(cache: Cache, asset: unknown): Promise<void> {
  if (!validProgramAsset(asset)) throw new Error('invalid release asset');
  const { href } = resolveProgramUrl(asset.url);
  // This looks through all caches of the origin, so a file unchanged since another release need
  // not be downloaded again.
  const known = ANDROID_BUNDLED_PROGRAM ? await caches.match(href) : undefined;
  if (isIntact(known) && (await digest(known.clone())) === asset.sha256) {
    await cache.put(href, known);
    return;
  }
  const fetched = await fetchWholeFile(href, { cache: 'reload', redirect: 'error' });
  if (!fetched.ok) throw new Error('incomplete release');
  if ((await digest(fetched.clone())) !== asset.sha256) throw new Error('corrupt release asset');
  await cache.put(href, fetched);
}

async function keepPaymentPicture(cache: Cache, { url, sha256 }: ProgramAsset): Promise<void> {
  const fetched = await fetchWholeFile(url, { cache: 'reload', redirect: 'error' });
  if (!fetched.ok) throw new Error('payment image unavailable');
  if ((await digest(fetched.clone())) !== sha256) throw new Error('corrupt payment image');
  await cache.put(url, fetched);
}

/** Waits for all of them, then fails as the first failed one did. */
async function allOrFirstFailure<T>(items: readonly T[], work: (item: T) => Promise<void>): Promise<void> {
  // Waiting for all means that no download of the group still writes to the cache after the error
  // is thrown. The order is that of the list, not of time: if the second and the fourth fail, the
  // second's reason is thrown.
  const outcomes = await Promise.allSettled(items.map(work));
  for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason;
}
