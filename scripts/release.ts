import { createHash } from 'node:crypto';
import { type BuildOptions, build as bundle } from 'esbuild';

/** Program files by their name at the site's root. */
export type ProgramFiles = Map<string, Buffer>;

export const sha256 = (bytes: Buffer | string): string => createHash('sha256').update(bytes).digest('hex');

/** The file's address with its version tag. */
export const tagged = (name: string, bytes: Buffer): string => `/${name}?v=${sha256(bytes).slice(0, 16)}`;

export interface Release {
  /** web-release.json: every file of the release with its digest. */
  manifest: Buffer;
  /** sw.js: the worker that accepts this manifest and no other. */
  worker: Buffer;
}

export async function makeRelease(version: string, program: ProgramFiles, options: BuildOptions): Promise<Release> {
  const assets = [...program]
    .filter(([name]) => isReleased(name))
    .map(([name, bytes]) => ({ url: tagged(name, bytes), sha256: sha256(bytes) }))
    .sort((a, b) => (a.url < b.url ? -1 : 1));
  const manifest = Buffer.from(JSON.stringify({ version, assets }));
  const worker = await bundle({
    ...options,
    write: false,
    entryPoints: ['client/release/worker/sw.ts'],
    outfile: 'sw.js',
    define: {
      ...options.define,
      __RELEASE_VERSION__: JSON.stringify(version),
      __RELEASE_ASSET_REVISION__: JSON.stringify(sha256(manifest).slice(0, 16)),
      __SHELL__: JSON.stringify(['/', '/login', '/app', ...assets.map(({ url }) => url)]),
      __PAYMENT_ICON_ASSETS__: JSON.stringify(paymentPictures(program)),
    },
  });
  return { manifest, worker: Buffer.from(worker.outputFiles?.[0]?.contents ?? []) };
}

/**
 * What belongs to pages that are always asked for anew. One such file in the manifest, and no worker installs. Nobody
 * opens the public pages without a network either: a till need not keep them.
 */
export function isReleased(name: string): boolean {
  if (/^(official-preview|android-download|layout-preview|retired-web|lumatra-logo|site\/)/.test(name)) return false;
  return !/^(employee(?!-card-summary\.(?:css|js)$)|developer|admin|device-setup|api\/)/.test(name);
}

/** The checkout asks for these by their plain address. */
function paymentPictures(program: ProgramFiles): { url: string; sha256: string }[] {
  return ['methods', 'fiado', 'coupon'].map((kind) => {
    const name = `icons/payment-${kind}-user.png`;
    const bytes = program.get(name);
    if (!bytes) throw new Error(`The release needs ${name}.`);
    return { url: `/${name}`, sha256: sha256(bytes) };
  });
}
