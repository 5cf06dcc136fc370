/*
 * Reports how much room the records and the pages' own data take, and deletes copies of products
 * on request. A report sorts the records by the beginning of their names and offers the copies
 * that are not in use. Deletion works only from the latest report: it needs that report's scan id
 * and the item ids offered in it. Each copy is then checked once more, because it may have changed
 * in between.
 */
import type { AndroidBridge } from '../client/core/host/bridges';
import type {
  StorageCategory,
  StorageDeletionReply,
  StorageItem,
  StoragePart,
  StorageReport,
} from '../contract/local-storage';
import { answering, readRecord, readText, recordNames, removeRecord, writeRecord } from './records';

/** The app's report of what it keeps on the phone, and of what its pages keep there. */

interface Copies {
  isInUse(resourceId: string): boolean;
}

/**
 * The stamp is the copy's state at the time of the scan, to be compared before deleting.
 */
interface OfferedCopy {
  resourceId: string;
  stamp: string;
}

const cleanupName = 'storage-cleanup';
const unsent = /^(drafts|jobs|sale):/;
/**
 * Finds the id up to the next colon: copy:shop-1:page-0 belongs to shop-1.
 */
const copyOf = /^copy:([^:]+)/;

/**
 * Counts bytes in UTF-8, not letters: a Chinese one usually takes three. A record that is missing
 * counts as nothing.
 */
const lengthOf = (text: string | null): number => new TextEncoder().encode(text ?? '').length;
const sizeOf = (names: readonly string[]): number => names.reduce((sum, name) => sum + lengthOf(readText(name)), 0);
/**
 * The id is compared in full, or the records of shop-10 would pass for those of shop-1.
 */
const recordsOf = (resourceId: string): string[] =>
  recordNames(`copy:${resourceId}`).filter((name) => copyOf.exec(name)?.[1] === resourceId);

/** Changes with every change of the copy: its first record says how far it has come. */
const stampOf = (resourceId: string): string =>
  JSON.stringify([readText(`copy:${resourceId}`), recordsOf(resourceId).map((name) => readText(name)?.length)]);

export function openStorageReports(copies: Copies): AndroidBridge {
  let scanId = '';
  const offered = new Map<string, OfferedCopy>();

  function copyItem(resourceId: string, place: number): StorageItem {
    // These ids are numbered afresh in each scan, so they mean something only together with the
    // scan id.
    const id = `copy-${place + 1}`;
    const { lastSuccess = '', itemCount = 0 } = readRecord<{ lastSuccess?: string; itemCount?: number }>(
      `copy:${resourceId}`,
      {},
    );
    const deletable = !copies.isInUse(resourceId);
    // A copy in use never gets into this map, and deleteItems finds nothing under its id.
    if (deletable) offered.set(id, { resourceId, stamp: stampOf(resourceId) });
    return {
      id,
      name: deletable ? '其他商品数据库的备份' : '正在使用的商品备份',
      bytes: sizeOf(recordsOf(resourceId)),
      deletable,
      reason: deletable ? '再次使用那个商品数据库时会重新下载。' : '查价和断网收银时使用，不能删除。',
      kind_label: `${itemCount} 种商品`,
      ...(lastSuccess && { modified_at: lastSuccess }),
    };
  }

  /** Each scan takes the place of the one before. */
  function report(pages: readonly StoragePart[], complete: boolean): StorageReport {
    scanId = crypto.randomUUID();
    offered.clear();
    const names = recordNames('');
    // One copy has several records, such as whole, later and pages; the set makes a single item of
    // them.
    const copied = [...new Set(names.flatMap((name) => copyOf.exec(name)?.[1] ?? []))];
    const waiting = names.filter((name) => unsent.test(name));
    const others = names.filter((name) => !unsent.test(name) && !copyOf.test(name));
    // What is neither waiting nor among the others belongs to a copy, as no name can begin both
    // ways. Of 12 records with 3 waiting and 4 others, 5 are counted here.
    const categories = [
      category('商品备份', names.length - waiting.length - others.length, copied.map(copyItem)),
      category('等待同步的资料', waiting.length, [kept('unsent', '商品修改和销售记录', waiting)]),
      category('应用资料', others.length + filesOf(pages), [kept('settings', '应用设置', others), pageData(pages)]),
    ];
    return {
      device: '这部手机',
      total_bytes: categories.reduce((sum, { bytes }) => sum + bytes, 0),
      scan_id: scanId,
      complete,
      categories,
      last_cleanup: { deleted_bytes: readRecord(cleanupName, 0) },
    };
  }

  function deleteItems(scan: string, idList: string, confirmed: boolean): StorageDeletionReply {
    // An id that is named twice is deleted and counted once.
    const ids = new Set<string>(JSON.parse(idList));
    if (confirmed !== true) throw new Error('请先确认要删除的文件');
    if (scan !== scanId) throw new Error('存储明细已经更新');
    const chosen = [...ids].map((id) => offered.get(id));
    // One id that was not offered stops the whole request before anything is removed.
    if (!chosen.every((copy) => copy !== undefined)) throw new Error('所选文件不能删除');
    // The report is used up from here on, even if some copies are skipped below; the page has to
    // ask for a new one.
    scanId = '';
    const reply: StorageDeletionReply = { deleted_count: 0, deleted_bytes: 0, errors: [] };
    for (const { resourceId, stamp } of chosen) {
      // A copy that was taken into use or renewed since the scan is skipped with an error, and the
      // rest go on.
      if (copies.isInUse(resourceId) || stampOf(resourceId) !== stamp) {
        reply.errors.push('商品备份已变化或正在使用，没有删除');
        continue;
      }
      const names = recordsOf(resourceId);
      // Measured before the records are removed, since afterwards their size would be zero.
      reply.deleted_bytes += sizeOf(names);
      reply.deleted_count += 1;
      for (const name of names) removeRecord(name);
    }
    // Takes the place of the figure from the last cleanup, also when it is zero.
    writeRecord(cleanupName, reply.deleted_bytes);
    return reply;
  }

  return {
    // Returns at once; the report follows through the window's callback, under the same request
    // id.
    requestStorageReport(requestId) {
      void measurePages().then((pages) => {
        window.VarnoStorageReport?.complete(requestId, answering(() => report(pages, true))());
      });
      return true;
    },
    /** What the pages keep can't be measured at once. */
    getStorageReport: answering(() => report([], false)),
    deleteStorageItems: answering(deleteItems),
  };
}

/**
 * The count is passed in because one item can stand for many records. Items of zero bytes are not
 * listed.
 */
const category = (title: string, file_count: number, items: readonly StorageItem[]): StorageCategory => ({
  title,
  file_count,
  bytes: items.reduce((sum, { bytes }) => sum + bytes, 0),
  items: items.filter(({ bytes }) => bytes > 0),
});

const kept = (id: string, name: string, names: readonly string[]): StorageItem => ({
  id,
  name,
  bytes: sizeOf(names),
  deletable: false,
  reason: '正在使用，不能删除。',
});

const filesOf = (parts: readonly StoragePart[]): number => parts.reduce((sum, { file_count }) => sum + file_count, 0);

const pageFolder = 'app_webview/Default';

const pageData = (parts: readonly StoragePart[]): StorageItem => ({
  id: 'pages',
  name: pageFolder,
  bytes: parts.reduce((sum, { bytes }) => sum + bytes, 0),
  deletable: false,
  reason: '页面正在使用，不能删除。',
  file_count: filesOf(parts),
  breakdown_basis: '按网页组件的文件夹划分。',
  parts: [...parts],
});

/** Chromium's own addition to what browsers tell. */
type DetailedEstimate = StorageEstimate & { usageDetails?: Partial<Record<'indexedDB' | 'caches', number>> };

async function measurePages(): Promise<StoragePart[]> {
  // Browsers that give no details leave both sizes at zero, and the filter below drops those
  // parts.
  const { usageDetails = {} }: DetailedEstimate = await navigator.storage.estimate();
  const settings = Object.entries(localStorage).filter(([key]) => !key.startsWith('stand-in:'));
  const settingsLength = settings.reduce((sum, [key, text]) => sum + lengthOf(key) + lengthOf(text), 0);
  const part = (kind: string, name: string, bytes: number, folder: string): StoragePart => {
    const path = `${pageFolder}/${folder}`;
    return { kind, name, file_count: 1, bytes, reason: '页面正在使用。', largest_files: [{ path, bytes }] };
  };
  return [
    part('database', '离线资料', usageDetails.indexedDB ?? 0, 'IndexedDB'),
    part('program', '离线程序', usageDetails.caches ?? 0, 'Service Worker/CacheStorage'),
    part('settings', '网页设置', settingsLength, 'Local Storage'),
  ].filter(({ bytes }) => bytes > 0);
}
