/*
 * Drives readWholeBackup with scripted pages and checks that it yields either the whole backup or
 * no rows at all. The read helper hands out pages by the number of the call, not by the offset
 * asked for, and records the offsets, so that the way through the pages can be checked separately.
 */
import { expect, test } from 'vitest';
import type { DatabaseBackupPage } from '../../../contract/backup';
import { backupSnapshot as backup } from '../snapshot-under-test';
import { readWholeBackup } from './whole-backup';

const page = (barcodes: string[], change: Partial<DatabaseBackupPage> = {}): DatabaseBackupPage => ({
  snapshotId: 'a',
  item_count: 3,
  items: barcodes.map((barcode) => ({ barcode })),
  has_more: false,
  next_offset: 3,
  ...change,
});
const first = page(['1', '2'], { has_more: true, next_offset: 2 });

function read(pages: DatabaseBackupPage[], isCurrent = () => true) {
  const offsets: number[] = [];
  const rows = readWholeBackup(
    backup,
    async (offset) => {
      offsets.push(offset);
      return pages[offsets.length - 1] ?? page([]);
    },
    isCurrent,
  );
  return { rows, offsets };
}

test('all pages together are the backup', async () => {
  const { rows, offsets } = read([first, page(['3'])]);
  expect((await rows)?.map(({ barcode }) => barcode)).toEqual(['1', '2', '3']);
  expect(offsets).toEqual([0, 2]);
});

test('nobody gets a backup that is no longer wanted', async () => {
  expect(await read([first], () => false).rows).toBeNull();
});

test.each([
  ['was renewed meanwhile', [first, page(['3'], { snapshotId: 'b' })]],
  ['has another number of products by now', [first, page(['3'], { item_count: 4 })]],
  ['has a product twice', [first, page(['2'])]],
  ['has a product without a barcode', [first, page([''])]],
  ['ends too early', [page(['1', '2'])]],
  ['goes on for ever', [first, page(['3'], { has_more: true, next_offset: 2 })]],
  ['has an empty page before its end', [first, page([], { has_more: true })]],
])('a backup that %s is refused as a whole', async (_name, pages) => {
  // The first two cases fail in belongsTo as a changed backup, the other five as a damaged one;
  // both messages contain this word.
  await expect(read(pages).rows).rejects.toThrow('备份');
});
