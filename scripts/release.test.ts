/*
 * Checks `makeRelease` on files that exist only in memory: which of them the manifest lists, and
 * that a missing payment picture stops the release. The manifest's hash must also appear in the
 * worker, so a changed list gives a changed worker.
 */
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import type { ReleaseManifest } from '../contract/release.ts';
import { makeRelease, type ProgramFiles, sha256 } from './release.ts';

const options = { absWorkingDir: dirname(dirname(fileURLToPath(import.meta.url))), bundle: true };
/**
 * The content of each file is its own name, so the expected hash can be worked out from the name
 * alone.
 */
const files = (...names: string[]): ProgramFiles => new Map(names.map((name) => [name, Buffer.from(name)]));
const pictures = ['coupon', 'fiado', 'methods'].map((kind) => `icons/payment-${kind}-user.png`);

test('a release lists its program files, and none of the pages that must be fresh', async () => {
  // In the order the manifest must have. They are handed over reversed, so that a list left in the
  // order of its input would fail.
  const kept = ['app.html', 'app.js', 'employee-card-summary.css', 'employee-card-summary.js', ...pictures];
  const fresh = ['admin.css', 'developer.js', 'device-setup.js', 'employee.js', 'employee-card-summary.json.js'];
  const { manifest, worker } = await makeRelease('1.2.3', files(...fresh, ...kept.toReversed()), options);
  const { version, assets }: ReleaseManifest = JSON.parse(String(manifest));
  expect(version).toBe('1.2.3');
  expect(assets).toEqual(
    kept.map((name) => ({ url: `/${name}?v=${sha256(name).slice(0, 16)}`, sha256: sha256(name) })),
  );
  expect(String(worker)).toContain(sha256(manifest).slice(0, 16));
});

test('there is no release without the payment pictures', async () => {
  await expect(makeRelease('1.2.3', files('app.js'), options)).rejects.toThrow('icons/payment-methods-user.png');
});
