/*
 * Answers what the newest client packages are and sends the packages themselves. Each route asks
 * one shared ReleasePackages for the newest package of a platform, then reshapes it for its kind
 * of caller or refuses with 404. The version of the web pages comes from the manifest in the
 * client folder instead, and that of the running server from package.json. Nothing about releases
 * is stored in a database: the answers follow the files on disk.
 */
import { readFileSync, statSync } from 'node:fs';
import { extname, join } from 'node:path';
import type { FastifyInstance, FastifyReply } from 'fastify';
import {
  type AndroidRelease,
  type ClientReleases,
  type DesktopUpdateStatus,
  type PublicReleases,
  type ReleaseManifest,
  releasePaths,
  type WindowsRelease,
} from '../../contract/release';
import packageRecord from '../../package.json' with { type: 'json' };
import { instant } from '../database/resources';
import { notFound } from '../requests/errors';
import type { Shop } from '../shop';
import { type PublishedPackage, ReleasePackages } from './packages';

/** Versions and packages of the client, for everybody: a device without a sign-in needs the newest one, too. */
export function releaseRoutes(app: FastifyInstance, shop: Shop): void {
  // One instance for all routes, since it remembers the digests: a package hashed for one route
  // need not be read again for another.
  const packages = new ReleasePackages(join(shop.dataDir, 'releases'));

  app.get(releasePaths.clientReleases, async (): Promise<ClientReleases> => {
    // Both at once, because a package that is new or changed is read whole for its digest before
    // the answer can go out.
    const [android, windows] = await Promise.all([packages.newest('android'), packages.newest('windows')]);
    const web = webRelease(shop.clientDir);
    return {
      ...(android && { android: androidRelease(android) }),
      ...(windows && { windows: { ...windowsRelease(windows), ...(app.servedBy === 'host' && installed(shop)) } }),
      ...(web && { web }),
    };
  });

  app.get(releasePaths.androidRelease, async (): Promise<AndroidRelease> => {
    const newest = await packages.newest('android');
    if (!newest) throw noAndroidPackage();
    return androidRelease(newest);
  });

  // Has the same shape with or without packages: a missing one gives an empty version, size 0 and
  // `available: false`.
  app.get(releasePaths.publicReleases, async (): Promise<PublicReleases> => {
    const [android, windows] = await Promise.all([packages.newest('android'), packages.newest('windows')]);
    return {
      windows: { version: windows?.version ?? '', size: windows?.size ?? 0, available: windows !== undefined },
      android: { version_name: android?.version ?? '', size: android?.size ?? 0, available: android !== undefined },
    };
  });

  app.get(releasePaths.desktopUpdate, async (): Promise<DesktopUpdateStatus> => {
    const newest = await packages.newest('windows');
    // Stays undefined without a Windows package, and `latest` is then left out while the installed
    // version is still told.
    const latest = newest && { version: newest.version, released_at: newest.releasedAt };
    return { ...installed(shop), ...(latest && { latest }) };
  });

  app.get(releasePaths.androidPackage, async (_, reply) => {
    const newest = await packages.newest('android');
    if (!newest) throw noAndroidPackage();
    return send(reply, newest);
  });

  app.get(releasePaths.windowsInstaller, async (_, reply) => {
    const newest = await packages.newest('windows');
    if (!newest) throw notFound('电脑版安装包还没有发布，请先在浏览器里使用。');
    return send(reply, newest);
  });

  /** Whoever was cut off goes on where he was, unless there is a newer package by now. */
  function send(reply: FastifyReply, { name, version }: PublishedPackage): FastifyReply {
    // `no-cache` lets a copy be kept but has it checked before use, as the address stays the same
    // from one version to the next. The name offered for saving is built from the version and the
    // file's ending: `a-1.10.0.apk` is saved as `baiyan-1.10.0.apk`. A version consists of digits
    // and dots only, so it can't break the quoted header.
    return reply
      .header('cache-control', 'no-cache')
      .header('content-disposition', `attachment; filename="baiyan-${version}${extname(name)}"`)
      .sendFile(name, packages.folder);
  }
}

/**
 * A function, so that each refused request gets an error of its own.
 */
const noAndroidPackage = () => notFound('安卓版本还没有发布安装包，请先在浏览器里使用。');

/**
 * Renames the fields to those of the contract. The address is the fixed route, not the file's
 * name, so it leads to whichever package is newest when the download begins.
 */
function androidRelease(newest: PublishedPackage): AndroidRelease {
  return {
    platform: 'android',
    version_name: newest.version,
    version_code: newest.versionCode,
    size: newest.size,
    sha256: newest.sha256,
    released_at: newest.releasedAt,
    download_url: releasePaths.androidPackage,
    release_notes: newest.notes,
    release_history: newest.earlier.map(({ version, notes }) => ({ version_name: version, release_notes: notes })),
  };
}

function windowsRelease({ version, releasedAt, size }: PublishedPackage): WindowsRelease {
  return { version, released_at: releasedAt, size, download_url: releasePaths.windowsInstaller };
}

/** The pages may have been published anew since the server started: their own list says which ones these are. */
function webRelease(clientDir: string): ClientReleases['web'] {
  const path = join(clientDir, releasePaths.manifest);
  const built = statSync(path, { throwIfNoEntry: false });
  // Without a manifest there is no web release: the list of clients omits it, and `installed` has
  // no time to give.
  if (!built) return undefined;
  const { version }: ReleaseManifest = JSON.parse(readFileSync(path, 'utf8'));
  // The manifest's time of change stands for the release time, so copying the pages without
  // keeping their times makes them look newly released.
  return { version, released_at: instant(built.mtimeMs) };
}

/**
 * The version is the one loaded with the server, while the time is read from the manifest at each
 * call; it is empty if there is none.
 */
function installed({ clientDir }: Shop): Pick<DesktopUpdateStatus, 'installed_version' | 'installed_released_at'> {
  const released_at = webRelease(clientDir)?.released_at ?? '';
  return { installed_version: packageRecord.version, installed_released_at: released_at };
}
