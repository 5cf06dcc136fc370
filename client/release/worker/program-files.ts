import type { ProgramAsset } from '../../../contract/release';

/** Written by the build: each worker belongs to exactly one release. */
declare const __RELEASE_VERSION__: string;
declare const __RELEASE_ASSET_REVISION__: string;
declare const __SHELL__: readonly string[];
declare const __PAYMENT_ICON_ASSETS__: readonly ProgramAsset[];

export const RELEASE_VERSION = __RELEASE_VERSION__;
/** The manifest's SHA-256 begins with it. */
export const RELEASE_ASSET_REVISION = __RELEASE_ASSET_REVISION__;
export const CACHE_NAME = `lumatra-shell-web-${RELEASE_VERSION}`;
export const SHELL = __SHELL__;
/** The checkout asks for these without a tag. */
export const PAYMENT_ICON_ASSETS = __PAYMENT_ICON_ASSETS__;

export const RELEASE_READY_KEY = '/__varno_release_ready__';
export const RELEASE_MANIFEST_KEY = '/__varno_release_manifest__';
export const CACHE_CLEANUP_KEY = '/__varno_cache_cleanup__';

/** Pages that set a device up are never kept: an old one could set it up wrongly. */
export const NETWORK_ONLY_SETUP_PATHS = ['/admin', '/admin.html', '/device-setup', '/device-setup.html'];
export const PROGRAM_CACHE_NAME = /^lumatra-shell-(?:web-)?v?(\d+(?:[._-]\d+){0,3})$/;
const HISTORICAL_ANDROID_PROGRAM = /^lumatra-photo-preview-[0-9a-f]{16}$/;
/** In the phone app the pages come from the installed package, through a server on the phone itself. */
export const ANDROID_BUNDLED_PROGRAM = self.location.hostname === '127.0.0.1';

export const pageRoutes = ['/', '/app', '/login'];
const markerKeys = [RELEASE_READY_KEY, RELEASE_MANIFEST_KEY, CACHE_CLEANUP_KEY];
const employeeCardSummary = ['/employee-card-summary.css', '/employee-card-summary.js'];
const shellPaths = new Set(SHELL.map((entry) => entry.replace(/\?.*/s, '')));

export function resolveProgramUrl(url: string): URL {
  return new URL(url, self.location.origin);
}

export function isShellPath(path: string): boolean {
  return shellPaths.has(path);
}

/** Whether a file may belong to a release: of this one, or of an earlier one whose scripts and styles have gone. */
export function programResource({ origin, pathname }: URL): boolean {
  if (origin !== self.location.origin || NETWORK_ONLY_SETUP_PATHS.includes(pathname)) return false;
  if (pathname.startsWith('/api/') || pathname.startsWith('/developer')) return false;
  if (pathname.startsWith('/employee') && !employeeCardSummary.includes(pathname)) return false;
  return (
    pageRoutes.includes(pathname) ||
    markerKeys.includes(pathname) ||
    isShellPath(pathname) ||
    /^\/[A-Za-z0-9][\w.-]*\.(?:js|css)$/.test(pathname)
  );
}

export function earlierProgramCache(name: string): boolean {
  const version = PROGRAM_CACHE_NAME.exec(name)?.[1];
  if (!version) return false;
  const theirs = version.split(/[._-]/).map(Number);
  const ours = RELEASE_VERSION.split('.').map(Number);
  for (let place = 0; place < Math.max(theirs.length, ours.length); place += 1) {
    const difference = (theirs[place] ?? 0) - (ours[place] ?? 0);
    if (difference !== 0) return difference < 0;
  }
  return false;
}

/** Caches that a cleanup may consider. */
export function earlierProgram(name: string): boolean {
  return earlierProgramCache(name) || (ANDROID_BUNDLED_PROGRAM && HISTORICAL_ANDROID_PROGRAM.test(name));
}
