/*
 * Runs the release routes of a test shop against real files in its `releases` folder. Each test
 * puts packages and their descriptions there with `publish`, then asks as a visitor who has not
 * signed in. Because the folder is read anew for each request, files can be added, replaced or
 * removed while the shop runs, and the next answer must show it.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AndroidRelease, type ClientReleases, type PublicReleases, releasePaths } from '../../contract/release';
import { startTestShop, type TestShop } from '../shop-under-test';

let shop: TestShop;
beforeEach(async () => {
  shop = await startTestShop();
});
afterEach(() => shop.close());

/**
 * Given with an offset on purpose: the server answers in UTC, so 12:00 at -03:00 comes back as
 * 15:00Z.
 */
const released_at = '2026-09-07T12:00:00-03:00';

/**
 * Writes the package and, beside it, its description under the same name plus `.json`. Publishing
 * a name again overwrites both, and a `released_at` in `about` would replace the common one.
 */
function publish(name: string, bytes: string, about: object): void {
  const folder = join(shop.dataDir, 'releases');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), bytes);
  writeFileSync(join(folder, `${name}.json`), JSON.stringify({ released_at, ...about }));
}

const download = (path: string, range?: string): Promise<Response> =>
  fetch(shop.url + path, range ? { headers: { range } } : {});

test('without packages nothing is offered, and the server says so', async () => {
  const visitor = shop.stranger();
  expect((await visitor.get<PublicReleases>(releasePaths.publicReleases)).body).toEqual({
    windows: { version: '', size: 0, available: false },
    android: { version_name: '', size: 0, available: false },
  });
  // A platform without a package is left out here, whereas the public list above keeps both with
  // empty values.
  expect((await visitor.get<ClientReleases>(releasePaths.clientReleases)).body).toEqual({});
  for (const path of [releasePaths.androidRelease, releasePaths.androidPackage, releasePaths.windowsInstaller]) {
    const { status, body } = await visitor.get<{ detail: string }>(path);
    expect([status, body.detail]).toEqual([404, expect.stringContaining('还没有发布')]);
  }
});

test('the newest package is offered with its own size and digest, which the download has, too', async () => {
  // As texts, '1.9.0' would sort after '1.10.0', and the file names run the other way round as
  // well. Only comparing the versions number by number puts 1.10.0 first.
  publish('b-1.9.0.apk', 'old', { version: '1.9.0', version_code: 9, notes: ['扫码更快'] });
  publish('a-1.10.0.apk', 'newest', { version: '1.10.0', version_code: 10, notes: ['离线收银'] });
  publish('setup.exe', 'installer', { version: '1.4.0' });
  const visitor = shop.stranger();
  const read = async () => (await visitor.get<AndroidRelease>(releasePaths.androidRelease)).body;

  const release = await read();
  expect(release).toMatchObject({
    platform: 'android',
    version_name: '1.10.0',
    version_code: 10,
    size: 6,
    released_at: '2026-09-07T15:00:00.000Z',
    release_notes: ['离线收银'],
    release_history: [{ version_name: '1.9.0', release_notes: ['扫码更快'] }],
  });
  const file = Buffer.from(await (await download(release.download_url)).arrayBuffer());
  expect(createHash('sha256').update(file).digest('hex')).toBe(release.sha256);
  // Bytes count from 0, so of the six in 'newest' those from 3 on are 'est'; 206 marks the answer
  // as a part.
  const rest = await download(release.download_url, 'bytes=3-');
  expect([rest.status, await rest.text()]).toEqual([206, 'est']);
  expect(await (await download(releasePaths.windowsInstaller)).text()).toBe('installer');

  // Same name and version, but eight bytes instead of six: the changed size alone makes the
  // remembered digest stale, even if both writes bore the same time.
  publish('a-1.10.0.apk', 'replaced', { version: '1.10.0', version_code: 10 });
  expect((await read()).sha256).toBe(createHash('sha256').update('replaced').digest('hex'));
  // The description stays behind; without its package it is passed over, and the next older
  // version is offered.
  rmSync(join(shop.dataDir, 'releases', 'a-1.10.0.apk'));
  expect((await read()).version_name).toBe('1.9.0');
});

test('a package that nobody has described properly stays hidden, and the log says why', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  publish('whole.apk', 'package', { version: '1.2.3', version_code: 1 });
  // Refused because a version needs three numbers.
  publish('short.apk', 'package', { version: '1.9', version_code: 2 });
  // Refused for want of a `version_code`, which an Android package must have and a Windows one may
  // omit.
  publish('uncounted.apk', 'package', { version: '1.9.0' });
  const { body } = await shop.stranger().get<AndroidRelease>(releasePaths.androidRelease);
  // The two refused ones are missing from the history as well, though their versions would be
  // higher.
  expect([body.version_name, body.release_history]).toEqual(['1.2.3', []]);
  expect(log).toHaveBeenCalledTimes(2);
  log.mockRestore();
});
