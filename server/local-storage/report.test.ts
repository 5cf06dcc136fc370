/*
 * Gives made-up lists of files to reportOn and looks at what it offers and how it adds up, without
 * touching a disk. The computer is the same for all cases: one database in use, a second one of
 * the same owner and one of somebody else. The table lists files and the paths that may be
 * deleted; the last test follows sizes through the categories.
 */
import { describe, expect, test } from 'vitest';
import type { KeptFile } from './files';
import { type Computer, reportOn } from './report';

const startedAt = Date.parse('2026-12-31T12:00:00Z');
const computer: Computer = {
  device: 'CAJA 1',
  databases: [
    { id: 'shop', name: '永兴超市', isServed: true, isOwn: true },
    { id: 'old', name: '旧店', isServed: false, isOwn: true },
    { id: 'other', name: '鸿运杂货', isServed: false, isOwn: false },
  ],
  startedAt,
  // Stands in for opening the backup: shop.30007 is damaged because its path contains '0007.'.
  isSound: ({ path }) => !path.includes('0007.'),
};

/**
 * By default a file is from one second before the start and nobody holds it, so a case names just
 * what makes it differ.
 */
const file = (path: string, changes: Partial<KeptFile> = {}): KeptFile => ({
  path,
  bytes: 10,
  modifiedAt: startedAt - 1000,
  stamp: path,
  isHeld: false,
  ...changes,
});

/**
 * Reads the offers themselves rather than the marks on the items, because a deletion works from
 * the offers. Paths are sorted as text, so shop.1000 comes before shop.900 in the expected lists.
 */
const deletable = (files: KeptFile[]): string[] => {
  const { choosable } = reportOn({ files, isComplete: true }, computer);
  return [...choosable.values()].flatMap((offer) => offer.files.map(({ path }) => path)).sort();
};

describe('what may be deleted', () => {
  // Place goes before time in a name with both: shop.2001.1000 has place 2001 and beats shop.2000
  // although its time is earlier. In the case with damage, 30007 is kept as damaged, 20000 is the
  // first that can be restored and stays, and 10000 is offered because of it.
  test.each<[string, KeptFile[], string[]]>([
    [
      'databases never, whoever they belong to',
      ['accounts.db', 'stores/shop.db', 'stores/shop.db-wal', 'stores/old.db', 'stores/other.db', 'stores/x.db'].map(
        (path) => file(path),
      ),
      [],
    ],
    [
      'all backups of a database but the newest, by the time of the backup and not of its file',
      [
        file('backups/shop.1000.varnobackup', { modifiedAt: startedAt + 9 }),
        file('backups/shop.2000.varnobackup'),
        file('backups/shop.900.varnobackup'),
        file('backups/old.10.varnobackup'),
      ],
      ['backups/shop.1000.varnobackup', 'backups/shop.900.varnobackup'],
    ],
    [
      'by their places, where the clock was a year behind for the newest',
      [file('backups/shop.2001.1000.varnobackup'), file('backups/shop.2000.varnobackup')],
      ['backups/shop.2000.varnobackup'],
    ],
    [
      'a damaged database that was set aside, with all that belongs to it, of whoever asks',
      ['shop.db', 'shop.damaged-1.db', 'shop.damaged-1.db-wal', 'other.damaged-1.db', 'x.damaged-1.db'].map((name) =>
        file(`stores/${name}`),
      ),
      ['stores/shop.damaged-1.db', 'stores/shop.damaged-1.db-wal'],
    ],
    [
      'not the newest that can be restored where newer ones are damaged, nor the damaged ones',
      [
        file('backups/shop.30007.varnobackup'),
        file('backups/shop.20000.varnobackup'),
        file('backups/shop.10000.varnobackup'),
      ],
      ['backups/shop.10000.varnobackup'],
    ],
    [
      'no backup that somebody reads, that others own, or of which nobody knows what it is',
      [
        file('backups/shop.3000.varnobackup'),
        file('backups/shop.2000.varnobackup', { isHeld: true }),
        file('backups/other.2000.varnobackup'),
        file('backups/other.1000.varnobackup'),
        file('backups/gone.1000.varnobackup'),
        file('backups/notas.txt'),
      ],
      [],
    ],
    [
      'a backup that broke off before this start, not one that is being written',
      [
        file('backups/shop.1000.varnobackup.part'),
        file('backups/shop.2000.varnobackup.part', { modifiedAt: startedAt + 1 }),
      ],
      ['backups/shop.1000.varnobackup.part'],
    ],
    [
      'printed pictures, and nothing else that lies around',
      [file('paper/20261231T1-001-x1.png'), file('paper/lista.pdf'), file('releases/a.apk'), file('fotos/a.png')],
      ['paper/20261231T1-001-x1.png'],
    ],
  ])('%s', (_title, files, expected) => {
    expect(deletable(files)).toEqual(expected);
  });
});

test('each file is counted once, in its category and in the sum', () => {
  const paths = [
    'accounts.db',
    'stores/shop.db',
    'backups/shop.1.varnobackup',
    'paper/a.png',
    'uploads/b',
    'c',
    'd/e/f',
  ];
  // Sizes are 1, 10, 100 and so on, so each digit of a sum stands for one file: one left out would
  // show as 0, one counted twice as 2. Accounts and shop database give 1 + 10 = 11, the last three
  // 10000 + 100000 + 1000000.
  const files = paths.map((path, place) => file(path, { bytes: 10 ** place }));
  const { report } = reportOn({ files, isComplete: true }, computer);
  expect(report.total_bytes).toBe(1_111_111);
  expect(report.categories.map(({ bytes, file_count }) => [bytes, file_count])).toEqual([
    [11, 2],
    [100, 1],
    [1000, 1],
    [1_110_000, 3],
  ]);
  // Ids must differ across categories too, as a deletion names nothing but the id.
  const ids = report.categories.flatMap(({ items }) => items.map(({ id }) => id));
  expect(new Set(ids).size).toBe(ids.length);
});
