/*
 * Runs the routes for report and deletion against a started shop with a real data folder, and
 * compares their replies with what lies on the disk. One real backup is made at the start, and two
 * copies under older names are put beside it before each test, so a test begins with three. The
 * shop, the folder and what earlier tests left there are shared, so the order of the tests
 * matters: the one that gives a backup a second name stands last, since copying over that backup
 * again would leave both names on it.
 */
import { copyFileSync, linkSync, lstatSync, mkdirSync, readdirSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import {
  localStoragePaths,
  type StorageDeletionReply,
  type StorageItem,
  type StorageReport,
} from '../../contract/local-storage';
import { type SetupStatus, setupTokenHeader, storeHostPaths } from '../../contract/store-host';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
let newest: string;

/** The shops' own. */
const backups = (): string[] =>
  readdirSync(join(shop.dataDir, 'backups'))
    .filter((name) => name.endsWith('.varnobackup'))
    .sort();
const inBackups = (name: string): string => join(shop.dataDir, 'backups', name);
/**
 * The number stands where a real backup has its time: 1000 and 2000 lie so far back that the
 * copies count as older than the real one.
 */
const older = (time: number): string => `${demoResource}.${time}.varnobackup`;

beforeAll(async () => {
  shop = await startTestShop();
  owner = (await shop.signedIn()).at(shop.hostUrl);
  const setup = storeHostPaths.setup;
  const { setup_token } = (await owner.get<SetupStatus>(`${setup}status`)).body;
  await owner.post(`${setup}backup/run`, {}, { [setupTokenHeader]: setup_token });
  // The folder was filled by one run just now, so the first name is the real backup. The empty
  // default is there for the type.
  [newest = ''] = backups();
});
afterAll(() => shop.close());

beforeEach(() => {
  // Full copies, so they can be restored like the real one. Copying overwrites, which also mends a
  // copy that the test before has changed.
  for (const time of [1000, 2000]) copyFileSync(inBackups(newest), inBackups(older(time)));
});

const read = async (): Promise<StorageReport> => (await owner.get<StorageReport>(localStoragePaths.report)).body;
const itemsOf = ({ categories }: StorageReport): StorageItem[] => categories.flatMap(({ items }) => items);
const deletableOf = (report: StorageReport): StorageItem[] => itemsOf(report).filter((item) => item.deletable);
/**
 * Confirmed and as the owner unless a test says otherwise, so that a refusal comes from the ids,
 * the scan or the visitor.
 */
const remove = (scan_id: string, ids: string[], visitor = owner) =>
  visitor.post<StorageDeletionReply>(localStoragePaths.deletion, { scan_id, ids, confirmed: true });

/**
 * Adds up names, not inodes: a file with two names would count twice here but once in the report.
 * The two agree as long as no file has a second name.
 */
function onDisk(): number {
  const files = readdirSync(shop.dataDir, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return files.reduce((sum, { parentPath, name }) => sum + lstatSync(join(parentPath, name)).size, 0);
}

test('the report agrees with the disk to the byte, and a deletion frees what it said', async () => {
  mkdirSync(join(shop.dataDir, 'paper'), { recursive: true });
  // 1000, 2000 and 3000 bytes, written together: they become one item of 6000 bytes for the day.
  for (const place of [1, 2, 3]) writeFileSync(join(shop.dataDir, `paper/hoja-${place}.png`), 'x'.repeat(place * 1000));
  // As long as it says, however little of it was ever written
  writeFileSync(join(shop.dataDir, 'hueco'), '');
  truncateSync(join(shop.dataDir, 'hueco'), 5_000_000);
  const report = await read();
  const before = onDisk();
  expect(report).toMatchObject({ total_bytes: before, complete: true });

  const chosen = deletableOf(report);
  // Two older backups and one day of pictures: three items, but five files.
  expect(chosen).toHaveLength(3);
  const expected = chosen.reduce((sum, { bytes }) => sum + bytes, 0);
  const ids = chosen.map(({ id }) => id);
  // Sending the ids twice must change neither the count nor the bytes.
  const { body } = await remove(report.scan_id, [...ids, ...ids]);
  expect(body).toEqual({ deleted_count: 3, deleted_bytes: expected, errors: [] });
  expect(backups()).toEqual([newest]);
  const next = await read();
  expect(next.last_cleanup.deleted_bytes).toBe(expected);
  expect(next.total_bytes).toBe(onDisk());
  expect(deletableOf(next)).toEqual([]);
});

test('nobody but the owner at this computer sees or deletes anything', async () => {
  // The owner's own scan and its real ids are used below, so a 403 is due to who asks or where,
  // not to an outdated scan. The last of the others is the owner too, but at the shop's address
  // instead of the host's.
  const { scan_id, ...report } = await read();
  const ids = deletableOf({ scan_id, ...report }).map(({ id }) => id);
  const others = [
    (await shop.signedIn('HONGYUN')).at(shop.hostUrl),
    (await shop.signedIn('LINMEI')).at(shop.hostUrl),
    owner.at(shop.url),
  ];
  for (const visitor of others) {
    expect((await visitor.get(localStoragePaths.report)).status).toBe(403);
    expect((await remove(scan_id, ids, visitor)).status).toBe(403);
  }
  expect((await shop.stranger().at(shop.hostUrl).get(localStoragePaths.report)).status).toBe(401);
  expect(backups()).toHaveLength(3);
});

test('what the last scan has not offered can’t be asked for by hand', async () => {
  // The second scan replaces the first, whose id is refused further down although the chosen item
  // is still there.
  const earlier = await read();
  const report = await read();
  const [chosen] = deletableOf(report);
  const kept = itemsOf(report).filter((item) => !item.deletable);
  const asked = [...kept.map(({ id }) => id), `backups/${newest}`, '../accounts.db', '99', '__proto__'];
  // Every attempt also names one item that may be deleted: a single wrong id refuses the whole
  // request. A refusal doesn't use up the scan, so the same scan id serves for all of them.
  for (const id of asked) expect((await remove(report.scan_id, [chosen?.id ?? '', id])).status).toBe(409);
  expect((await remove(earlier.scan_id, [chosen?.id ?? ''])).status).toBe(409);
  // The text 'true' isn't the value true, and that is found out before the scan is looked at.
  const unconfirmed = { scan_id: report.scan_id, ids: [chosen?.id], confirmed: 'true' };
  expect((await owner.post(localStoragePaths.deletion, unconfirmed)).status).toBe(400);
  expect(backups()).toHaveLength(3);
});

test('a file that has changed since the scan stays, and the others go', async () => {
  const report = await read();
  // Other length and other time give another stamp, so this copy no longer is the file that was
  // offered.
  writeFileSync(inBackups(older(1000)), 'otra cosa');
  const { body } = await remove(
    report.scan_id,
    deletableOf(report).map(({ id }) => id),
  );
  expect(body).toMatchObject({ deleted_count: 1, errors: [expect.stringContaining('已变化')] });
  expect(backups()).toEqual([older(1000), newest].sort());
});

test('a backup with a second name is counted once and stays: deleting it would free nothing', async () => {
  const before = (await read()).total_bytes;
  // A hard link inside the data folder: the report finds the same inode twice and counts it once,
  // and the link count of 2 makes the backup held.
  linkSync(inBackups(older(2000)), join(shop.dataDir, 'copia'));
  const report = await read();
  expect(report.total_bytes).toBe(before);
  // What remains on offer is the copy with 1000.
  expect(deletableOf(report)).toHaveLength(1);
});
