/*
 * Turns the list of files into the report for the page and into the offers that a deletion may
 * carry out. The files are split by folder; one function for each category draws its items and
 * decides, with a reason in words, whether they are kept or offered. reportOn then numbers the
 * items and notes the offers under the same ids. Nothing here reads or deletes a file itself:
 * whether a backup can be restored is asked through isSound.
 */
import type { StorageCategory, StorageItem, StoragePart, StorageReport } from '../../contract/local-storage';
import type { Id } from '../../contract/values';
import { setAsideFrom } from '../database/files/set-aside';
import { type KeptCopy, readCopyName } from '../host/kept-copies';
import { storeDay, storeTime } from '../store/store-time';
import type { KeptFile, KeptFiles } from './files';

/** A database that this computer keeps. */
interface KeptDatabase {
  /**
   * Ties files to their database: stores/shop.db belongs to the one with the id shop.
   */
  id: Id;
  name: string;
  /** The computer serves it now. */
  isServed: boolean;
  /** It belongs to the account that asks. */
  isOwn: boolean;
}

/**
 * What has to be known beside the files. The scan thread receives the plain values and adds
 * isSound itself, because a function can't be cloned into a worker.
 */
export interface Computer {
  device: string;
  databases: readonly KeptDatabase[];
  /** What was being written before that never became whole. */
  startedAt: number;
  /** Whether this backup can be restored. */
  isSound(file: KeptFile): boolean;
}

/**
 * One item to delete, possibly of several files that go one after another. Their stamps are those
 * of the scan, so a later change can be noticed; the name appears in the message when it fails.
 */
export interface Offer {
  name: string;
  files: KeptFile[];
  /** The backup that makes this one needless: it must still be there. */
  instead?: KeptFile;
}

/** What the report offers for deletion, by the id that it has there. */
export type Choosable = Map<Id, Offer>;

/**
 * The two halves go different ways: the report to the page, the offers to the server's memory, so
 * that a request can name ids but no paths.
 */
export interface Measured {
  report: Omit<StorageReport, 'scan_id' | 'last_cleanup'>;
  choosable: Choosable;
}

/**
 * An item before it has its id. An offer makes it deletable even when it is empty; without one it
 * is kept.
 */
interface Drawn {
  item: Omit<StorageItem, 'id' | 'bytes' | 'deletable'>;
  files: KeptFile[];
  /** Absent for what is kept. */
  offer?: Pick<Offer, 'instead'>;
}

/** What lies on the computer, and what of it the owner may delete. Whatever isn't known for sure is kept. */
export function reportOn({ files, isComplete }: KeptFiles, computer: Computer): Measured {
  // What no category has taken yet. Taking removes, so a file lands in exactly one category and
  // the sums of the categories add up to the total.
  const rest = new Set(files);
  const take = (folder: string): KeptFile[] => {
    const taken = [...rest].filter(({ path }) => path.startsWith(folder));
    for (const file of taken) rest.delete(file);
    return taken;
  };
  const choosable: Choosable = new Map();
  // Counts on across all categories, so ids are unique in one report. In the next report the same
  // number may mean another item, which is why a deletion must name its scan too.
  let items = 0;
  const itemOf = ({ item, files, offer }: Drawn): StorageItem => {
    items += 1;
    const id = String(items);
    // An empty offer is an object and so counts as one: the item is deletable without depending on
    // another backup.
    if (offer) choosable.set(id, { name: item.name, files, ...offer });
    return { ...item, id, bytes: bytesOf(files), deletable: offer !== undefined };
  };
  const category = (title: string, drawn: readonly Drawn[]): StorageCategory => ({
    title,
    file_count: drawn.reduce((sum, each) => sum + each.files.length, 0),
    bytes: drawn.reduce((sum, each) => sum + bytesOf(each.files), 0),
    items: drawn.map(itemOf),
  });
  // Taken ahead of the list, because its category appears only when there are such files.
  const paper = take('paper/');
  // The order counts: the last category gets what the others have left, so it must come after
  // them.
  const categories = [
    category('商品数据库', databaseItems([...take('accounts.'), ...take('stores/')], computer)),
    category('商品数据库备份', backupItems(take('backups/'), computer)),
    // A printer leaves paper, only the demonstration's leaves files.
    ...(paper.length > 0 ? [category('演示打印机打出的标签', paperItems(paper))] : []),
    category('其他资料', otherItems([...rest])),
  ];
  const total_bytes = bytesOf(files);
  return { report: { device: computer.device, total_bytes, complete: isComplete, categories }, choosable };
}

const bytesOf = (files: readonly KeptFile[]): number => files.reduce((sum, { bytes }) => sum + bytes, 0);

/**
 * Groups keep the order in which their first file came, and none is ever empty, which latest
 * relies on.
 */
function groupBy(files: readonly KeptFile[], keyOf: (file: KeptFile) => string): [string, KeptFile[]][] {
  const groups = new Map<string, KeptFile[]>();
  for (const file of files) {
    const key = keyOf(file);
    const group = groups.get(key);
    if (group) group.push(file);
    else groups.set(key, [file]);
  }
  return [...groups];
}

const latest = (files: readonly KeptFile[]): string =>
  new Date(files.reduce((newest, { modifiedAt }) => Math.max(newest, modifiedAt), 0)).toISOString();

/** A live database keeps two more files beside itself. */
function databaseItems(files: readonly KeptFile[], { databases }: Computer): Drawn[] {
  // The key under which files in use are put together. Somebody else's database is named by itself
  // only if it is the one being served; the others share one item that doesn't tell whose they
  // are.
  const ownerOf = ({ path }: KeptFile): string => {
    if (path.startsWith('accounts.db')) return 'accounts';
    // stores/shop.db, stores/shop.db-wal and stores/shop.db-shm all give shop. Any other ending
    // gives no id, and the file counts as unknown and is kept.
    const id = /^stores\/([\w-]+)\.db(?:-wal|-shm)?$/.exec(path)?.[1];
    const database = databases.find((each) => each.id === id);
    if (!database) return 'unknown';
    return database.isOwn || database.isServed ? `database ${database.id}` : 'others';
  };
  // The id of the database that a file was set aside from, or an empty text for one that wasn't.
  // That makes it usable as a filter as well: a file goes either to those in use or to those set
  // aside.
  const asideOf = ({ path }: Pick<KeptFile, 'path'>): Id => setAsideFrom(path.replace('stores/', '')) ?? '';
  const inUse = groupBy(
    files.filter((file) => !asideOf(file)),
    ownerOf,
  ).map(([owner, group]): Drawn => {
    const database = databases.find(({ id }) => owner === `database ${id}`);
    // The other keys of ownerOf are those of otherDatabases, so the empty name and reason below
    // are always replaced. A new key needs its words there.
    const words = database ? wordsFor(database) : otherDatabases[owner];
    return { item: { name: '', reason: '', ...words, modified_at: latest(group) }, files: group };
  });
  // shop.damaged-1.db and shop.damaged-1.db-wal get the same key and go together; damaged-2 would
  // be an item of its own.
  const aside = groupBy(files.filter(asideOf), ({ path }) => path.replace(/-(?:wal|shm)$/, '')).map(
    ([path, group]): Drawn => {
      // Being served isn't enough here: what was set aside is offered to the owner of the database
      // alone.
      const database = databases.find(({ id, isOwn }) => isOwn && id === asideOf({ path }));
      const modified_at = latest(group);
      // It has the password hashes and rights of everybody here: nothing for one owner to delete.
      if (path.startsWith('accounts.')) return { item: { ...damagedAccounts, modified_at }, files: group };
      if (!database) return { item: { ...ofOthers, modified_at }, files: group };
      const name = `${database.name} 损坏的原文件`;
      const reason = '已有新的文件代替它。不需要再找回其中的资料时，可以删除。';
      return { item: { name, reason, modified_at }, files: group, offer: {} };
    },
  );
  return [...inUse, ...aside];
}

type Words = Pick<StorageItem, 'name' | 'reason'>;

const wordsFor = ({ name, isServed }: KeptDatabase): Words => ({
  name,
  reason: isServed ? '正在使用的商品数据库，不能删除。' : '您的另一个商品数据库，先保留。',
});

const ofOthers: Words = { name: '其他账号的商品数据库', reason: '属于其他账号，不能删除。' };
const damagedAccounts: Words = { name: '账号与权限 损坏的原文件', reason: '已有新的文件代替它，先保留。' };
const otherDatabases: Partial<Record<string, Words>> = {
  accounts: { name: '账号与权限', reason: '正在使用，不能删除。' },
  others: ofOthers,
  unknown: { name: '未核实的数据库文件', reason: '不清楚属于哪个商品数据库，先保留。' },
};

/**
 * A backup with what its name tells. Without a known database it is kept, whatever else is true of
 * it.
 */
interface Backup extends Omit<KeptCopy, 'resourceId'> {
  file: KeptFile;
  database: KeptDatabase | undefined;
}

/** Of each database the newest backup stays, and the newest that can be restored, should that be an older one. */
function backupItems(files: readonly KeptFile[], { databases, isSound, startedAt }: Computer): Drawn[] {
  const backups = files
    .map((file): Backup => {
      // An unfinished backup has the name of the finished one with .part behind it; without the
      // ending it can be assigned to its database too.
      const name = file.path.slice('backups/'.length).replace(/\.part$/, '');
      // A name that can't be read gets place 0 and no database: it is kept as unknown.
      const { resourceId, place, time } = readCopyName(name) ?? { place: 0, time: 0 };
      return { file, database: databases.find(({ id }) => id === resourceId), place, time };
    })
    .sort((one, other) => other.place - one.place);
  // The backups now run from the highest place down, and the loop below depends on it: the first
  // one it meets of a database is the newest. Both collections fill up on the way, so the order
  // must not change after this.
  const known = new Set<Id>();
  const restorable = new Map<Id, KeptFile>();
  return backups.map(({ file, database, time }): Drawn => {
    const item = {
      kind_label: database?.isOwn ? database.name : '',
      location_label: 'backups',
    };
    const named = `${storeTime(time)} 的备份`;
    const kept = (name: string, reason: string): Drawn => ({ item: { ...item, name, reason }, files: [file] });
    if (file.path.startsWith('backups/accounts.'))
      return kept('账号与权限的备份', '账号资料丢失时自动用它恢复，不能删除。');
    if (!database) return kept('未核实的文件', '不清楚是哪个商品数据库的备份，先保留。');
    // Decided before isSound is asked, so backups of others aren't opened for this report.
    if (!database.isOwn) return kept('其他账号的备份', '属于其他账号，不能删除。');
    // Unfinished backups leave the loop before the newest is noted. Otherwise one could pass for
    // the newest and change what is said of the whole one after it.
    if (file.path.endsWith('.part')) {
      // Changed since the server started, it may still be growing. One from before that can't be
      // finished by this run.
      if (file.isHeld || file.modifiedAt >= startedAt) return kept(named, '正在写入，不能删除。');
      const reason = '写到一半时中断，不能用来恢复，可以删除。';
      return { item: { ...item, name: `${named}（没有写完）`, reason }, files: [file], offer: {} };
    }
    // Noted before the check, so a damaged newest one still counts as the newest. With 30007
    // damaged, 20000 is then described as the last that can be restored, not as the newest.
    const isNewest = !known.has(database.id);
    known.add(database.id);
    // May have to open the file, so it comes after everything that the name and times can settle.
    if (!isSound(file)) return kept(named, '没有通过核实，先保留。');
    const instead = restorable.get(database.id);
    // The first sound one of a database stays, and becomes the backup that the older sound ones
    // are offered for.
    if (!instead) {
      restorable.set(database.id, file);
      return kept(named, isNewest ? '最新的备份，需要时用它恢复，不能删除。' : '最近一份能恢复的备份，不能删除。');
    }
    if (file.isHeld) return kept(named, '正在使用，不能删除。');
    const reason = '已有更新的备份，可以删除。';
    return { item: { ...item, name: named, reason }, files: [file], offer: { instead } };
  });
}

/** Nobody chooses among a thousand pictures: those of a day go together. */
function paperItems(files: readonly KeptFile[]): Drawn[] {
  // The empty key gathers what isn't a plain picture directly in the folder, or is held:
  // paper/lista.pdf, for example. That group is kept.
  const days = groupBy(files, ({ path, isHeld, modifiedAt }) =>
    /^paper\/[\w-]+\.png$/.test(path) && !isHeld ? storeDay(modifiedAt) : '',
  );
  // Latest day first. The empty key is smaller than any day, so the unknown files come last.
  return days
    .sort(([one], [other]) => (one < other ? 1 : -1))
    .map(([day, group]): Drawn => {
      const item = { modified_at: latest(group), kind_label: `${group.length} 张`, location_label: 'paper' };
      if (!day) return { item: { ...item, name: '未核实的文件', reason: '用途没有核实，先保留。' }, files: group };
      const reason = '打印后留下的图片，删除不影响打印。';
      return { item: { ...item, name: `${day} 打印的标签`, reason }, files: group, offer: {} };
    });
}

/**
 * Words for the folders whose use is known, by the first part of the path. A folder that isn't
 * listed falls under the other files; either way nothing in it is offered.
 */
const folders: Partial<Record<string, Words>> = {
  'product-copies': { name: '断网查价用的商品副本', reason: '数据库没有响应时用它查价。' },
  uploads: { name: '正在导入的备份', reason: '配置商品数据库时使用，用完会自动删除。' },
  'supplier-catalogs': { name: '供应商编码表', reason: '补全供应商编码时使用。' },
  releases: { name: '安装包', reason: '手机和电脑从这里更新。' },
  feedback: { name: '问题反馈', reason: '用户提交的文字、照片和视频。' },
};
const unknownFolder = { name: '其他文件', reason: '用途没有核实，先保留。' };
const largestShown = 5;

function otherItems(files: readonly KeptFile[]): Drawn[] {
  // The category itself stays in the report, with no items and 0 bytes.
  if (files.length === 0) return [];
  const folderOf = ({ path }: KeptFile): string => {
    // uploads/b gives uploads. A file directly in the data folder gives its own name, which isn't
    // in the table, and so ends up with the other files.
    const [folder = ''] = path.split('/');
    return folders[folder] ? folder : '';
  };
  // Each group is copied before sorting by size, as sort would reorder the group itself.
  const parts = groupBy(files, folderOf).map(
    ([folder, group]): StoragePart => ({
      ...(folders[folder] ?? unknownFolder),
      kind: folder || 'other',
      file_count: group.length,
      bytes: bytesOf(group),
      largest_files: [...group]
        .sort((one, other) => other.bytes - one.bytes)
        .slice(0, largestShown)
        .map(({ path, bytes }) => ({ path, bytes })),
    }),
  );
  // A single item with the folders as its parts. It has no offer, so no part can be deleted
  // either.
  const item = {
    name: '柏砚运行时使用的资料',
    reason: '正在使用，不能删除。',
    file_count: files.length,
    breakdown_basis: '按数据文件夹里的用途划分。',
    parts,
  };
  return [{ item, files: [...files] }];
}
