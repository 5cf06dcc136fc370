/*
 * Reads categories, units and suppliers from the server and keeps each list that arrives whole.
 * The requests go through `readReference`, which ties them to the present account and database,
 * and the results are stored with `rememberReference`. `applyReferenceMutation` stores a list
 * changed on this device and counts the change, so that an older answer still on its way is
 * dropped. `refreshReferences` reads all three lists when the read budget reports a quiet moment,
 * and starts over if editing interrupts it.
 */
import { type CategoryRecord, catalogPaths, type UnitList } from '../../../contract/catalog';
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierListReply } from '../../../contract/suppliers';
import { isAbortError } from '../../core/connection-errors';
import { errorStatus } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';
import { SharedRequest } from '../../core/sessions/shared-request';
import type { CatalogReferenceKind, CatalogReferenceListOptions } from '../services';
import { readReference } from './reference-read';
import { isContextCurrent, referenceContext, rememberReference } from './reference-scope';

const supplierPageSize = 1000;
const quiet: ApiOptions = { preserveDatabaseSessionOnForbidden: true, quietCatalogRead: true };

interface CategoryList {
  items: CategoryRecord[];
}

// --- What is changed here counts more than an answer that was asked for before

const changes = new Map<string, number>();

/**
 * With the epoch in the name, the count starts again at 0 after a new connection.
 */
function placeOf(kind: CatalogReferenceKind): string {
  const { key, epoch } = referenceContext();
  return `${kind}:${key}:${epoch}`;
}

const changesOf = (kind: CatalogReferenceKind): number => changes.get(placeOf(kind)) ?? 0;

export function applyReferenceMutation(kind: 'categories' | 'units', list: readonly unknown[]): boolean {
  if (!Array.isArray(list) || !isContextCurrent(referenceContext())) return false;
  // Counted before storing, and counted even if storing fails, so an answer already on its way is
  // dropped in either case.
  changes.set(placeOf(kind), changesOf(kind) + 1);
  return rememberReference(kind, list);
}

/** Reads a list whose last change here must not be overwritten, and keeps it. */
async function readChangeable<Reply>(
  kind: 'categories' | 'units',
  read: (signal: AbortSignal) => Promise<Reply>,
  listOf: (reply: Reply) => unknown,
  signal?: AbortSignal,
): Promise<Reply> {
  // Taken before the request leaves: if it is 0 here and 1 when the answer arrives, that answer
  // may show the list as it was before the change.
  const before = changesOf(kind);
  const context = referenceContext();
  const reply = await readReference(read, { signal });
  const list = listOf(reply);
  if (!Array.isArray(list)) throw new Error(kind === 'categories' ? '分类资料不完整' : '单位资料不完整');
  if (changesOf(kind) !== before) throw new Error('这份资料刚刚改过，请以本机的为准');
  rememberReference(kind, list, context);
  return reply;
}

// --- The three lists

const categoryReads = new SharedRequest<CategoryList>();
const supplierReads = new SharedRequest<SupplierListReply>();

export function readCategories(options: CatalogReferenceListOptions = {}): Promise<CategoryList> {
  const { backgroundRead = false, signal } = options;
  const { resource } = referenceContext();
  const read = async (own: AbortSignal): Promise<CategoryList> => {
    const request = { ...quiet, backgroundRead, transientRetry: false, signal: own };
    const query = `?resource_id=${encodeURIComponent(resource)}`;
    try {
      return await services.api<CategoryList>(catalogPaths.categories + query, request);
    } catch (error) {
      // Older databases have them in another place.
      if (errorStatus(error) !== 404) throw error;
      return services.api<CategoryList>(catalogPaths.posCategories + query, request);
    }
  };
  // The number of changes is part of the scope, so that a caller after a change doesn't join a
  // read begun before it, which is bound to fail. A caller who joins a running read doesn't add
  // its own signal to it.
  const scope = [placeOf('categories'), changesOf('categories'), backgroundRead];
  return (
    categoryReads.running(scope) ??
    categoryReads.start(scope, () => readChangeable('categories', read, (reply) => reply?.items, signal))
  );
}

function readUnits({ signal }: CatalogReferenceListOptions): Promise<UnitList> {
  const read = (own: AbortSignal): Promise<UnitList> =>
    services.api<UnitList>(catalogPaths.unitsManage, {
      ...quiet,
      backgroundRead: true,
      transientRetry: false,
      signal: own,
    });
  return readChangeable('units', read, (reply) => reply?.units, signal);
}

/**
 * `total` decides how long the paging goes on, so it must be a whole number from 0 up; the text
 * "3" doesn't pass.
 */
function isSupplierPage({ protocol, resource, items, total }: Partial<SupplierListReply>): boolean {
  return protocol === 1 && Boolean(resource) && Array.isArray(items) && Number.isInteger(total) && Number(total) >= 0;
}

/** The whole list, or a failure: half a list would hide suppliers. */
async function readSupplierPages(backgroundRead: boolean, signal: AbortSignal): Promise<SupplierListReply> {
  const context = referenceContext();
  const readPage = (offset: number): Promise<SupplierListReply> => {
    const query = { q: '', include_stopped: 'true', offset: String(offset), limit: String(supplierPageSize) };
    const path = `${purchasePaths.suppliers}?${new URLSearchParams(query)}`;
    return services.api<SupplierListReply>(path, { ...quiet, backgroundRead, signal });
  };
  const first = await readPage(0);
  if (!isSupplierPage(first ?? {})) throw new Error('供应商资料不完整');
  const items = [...first.items];
  // The next offset is the number of items so far, so a short page leaves no gap: after 2 of 3
  // items the next page starts at 2. An empty page has to fail, or the same offset would be asked
  // for again and again.
  while (items.length < first.total) {
    if (signal.aborted || !isContextCurrent(context)) throw new Error('账号或商品数据库已切换');
    const page = await readPage(items.length);
    const isNext = isSupplierPage(page ?? {}) && page.resource === first.resource && page.total === first.total;
    if (!isNext || page.items.length === 0) throw new Error(changedSuppliers);
    items.push(...page.items);
  }
  // The count alone doesn't show that the list moved between pages: 1, 2 and 2 again make up a
  // total of 3 but are only two suppliers. Equal ids from different sources count as different.
  const different = new Set(items.map(({ source, id }) => `${source}|${id}`));
  if (items.length !== first.total || different.size !== items.length) throw new Error(changedSuppliers);
  return { ...first, items };
}

const changedSuppliers = '供应商列表发生变化，请重新查询';

export function readSuppliers(options: CatalogReferenceListOptions = {}): Promise<SupplierListReply> {
  const { backgroundRead = false, signal } = options;
  const scope = [placeOf('suppliers'), backgroundRead];
  const read = async (): Promise<SupplierListReply> => {
    const context = referenceContext();
    // All pages together are one read: they share its time limit, and a second try begins again at
    // offset 0.
    const list = await readReference((own) => readSupplierPages(backgroundRead, own), { signal });
    rememberReference('suppliers', list, context);
    return list;
  };
  return supplierReads.running(scope) ?? supplierReads.start(scope, read);
}

// --- All of them, while the phone has nothing else to do

const refreshes = new SharedRequest<void>();

export function refreshReferences(): Promise<void> {
  return refreshes.running([]) ?? refreshes.start([], refresh);
}

async function refresh(): Promise<void> {
  const context = referenceContext();
  const isCurrent = (): boolean => isContextCurrent(context);
  if (!context.key || context.offline) return;
  while (isCurrent()) {
    try {
      await window.VarnoAndroidReadBudget?.idle({ isCurrent });
    } catch (error) {
      // The budget refuses with an AbortError when `isCurrent` turns false, which is an ordinary
      // end here. Other failures, such as a full queue, go to the caller.
      if (isAbortError(error)) return;
      throw error;
    }
    if (!isCurrent() || (await readAll())) return;
  }
}

/** False when the user began to edit: his own reads go first. */
async function readAll(): Promise<boolean> {
  const pass = new AbortController();
  const { signal } = pass;
  const giveWay = (): void => {
    if (window.VarnoAndroidReadBudget?.isEditing()) pass.abort();
  };
  const editing = new MutationObserver(giveWay);
  editing.observe(document, { subtree: true, attributeFilter: ['open'] });
  // The observer reports only later changes of `open`, and editing may have begun before it was
  // watching.
  giveWay();
  // One after the other: each has its own time limit, and the phone reads one of them at a time.
  for (const read of [readCategories, readUnits, readSuppliers]) {
    // What can't be read now stays as it was.
    if (!signal.aborted) await read({ backgroundRead: true, signal }).catch(() => {});
  }
  editing.disconnect();
  return !signal.aborted;
}
