/*
 * Reads the supplier directory page by page into `batch`, offers it in the supplier_selection
 * list, and turns an entry back into the supplier's identity. An option's value is an index into
 * batch.supplierDirectory, so options and array must be replaced together, as offerSuppliers does.
 * A focusin on the list starts the load, unless one is running or this context's suppliers are
 * already there.
 */
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierListReply, SupplierRecord, SupplierSelection } from '../../../contract/suppliers';
import { connectionErrorText } from '../../core/connection-errors';
import { services } from '../../core/services';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { batchScopeCurrent } from '../batch-changes-state/scope';
import { showBatchEditStatus } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import { fillBatchSelect } from './choices';
import { batchChoice } from './dialog-fields';

/** The suppliers to choose from are read when the user first comes to them. */

const pageSize = 500;
const changedMeanwhile = '供应商目录刚有改动，请重新点开供应商';

type Page = Pick<SupplierListReply, 'protocol' | 'resource' | 'items' | 'total'>;

/**
 * A null reply is treated as an empty object and fails the check; a total of 0 passes.
 */
function isPage(reply: Partial<Page> | null): reply is Page {
  const { protocol, items, total, resource } = reply ?? {};
  return protocol === 1 && Array.isArray(items) && Number.isInteger(total) && Number(total) >= 0 && Boolean(resource);
}

async function readPage(offset: number): Promise<Page> {
  const query = new URLSearchParams({ include_stopped: 'false', limit: String(pageSize), offset: String(offset) });
  const reply = await services.api<Partial<Page> | null>(`${purchasePaths.suppliers}?${query}`);
  if (!isPage(reply)) throw new Error('供应商目录无效，请重试');
  return reply;
}

/** Null when nobody waits for it any more. */
async function readDirectory(isCurrent: () => boolean): Promise<Page | null> {
  const first = await readPage(0);
  const items = [...first.items];
  while (isCurrent() && items.length < first.total) {
    // The offset is the number of items read so far: with 1200 suppliers in full pages it goes 0,
    // 500, 1000. A different total or resource means that the pages can't be joined into one list.
    const page = await readPage(items.length);
    if (page.total !== first.total || page.resource !== first.resource) throw new Error(changedMeanwhile);
    // Without this, an empty page before the total is reached would be asked for again and again
    // at the same offset.
    if (page.items.length === 0) throw new Error('供应商目录未完整读取');
    items.push(...page.items);
  }
  return isCurrent() ? { ...first, items } : null;
}

/** By their place in the directory: two suppliers may have the same code. */
function offerSuppliers(suppliers: readonly SupplierRecord[], resource: string | null, emptyLabel?: string): void {
  // Stopped suppliers go before the indexes are given out, so that index 0 is the first one
  // offered.
  batch.supplierDirectory = suppliers.filter(({ stopped }) => !stopped);
  batch.supplierResource = resource;
  const entries = batch.supplierDirectory.map(({ name, code }, index) => ({
    code: String(index),
    name: code ? `${name}\u00a0·\u00a0${code}` : name,
  }));
  fillBatchSelect('supplier_selection', entries, emptyLabel);
}

async function loadSuppliers(generation: number): Promise<void> {
  const isCurrent = (): boolean => batchScopeCurrent(generation) && batchProductEditDialog()?.open === true;
  // The former entries go first, so none of them can be chosen during the load.
  offerSuppliers([], null, '正在读取供应商…');
  try {
    const directory = await readDirectory(isCurrent);
    offerSuppliers(directory?.items ?? [], directory?.resource ?? null);
  } catch (error) {
    offerSuppliers([], null);
    if (isCurrent()) showBatchEditStatus(`供应商没有读取成功：${connectionErrorText(error)}`, true);
  }
}

/** Whose suppliers are offered. */
let offeredTo = '';

function loadBatchSupplierDirectory(): void {
  // An empty directory doesn't count as offered, so after a failed load the next focusin tries
  // again.
  const isOffered = offeredTo === batch.contextKey && batch.supplierDirectory.length > 0;
  if (isOffered || batch.supplierLoad) return;
  offeredTo = batch.contextKey;
  batch.supplierLoad = loadSuppliers(batch.generation).finally(() => {
    batch.supplierLoad = null;
  });
}

export function chosenSupplier(): SupplierSelection {
  const supplier = batch.supplierDirectory[Number(batchChoice('supplier_selection')?.value)];
  if (!supplier || !batch.supplierResource) throw new Error('请选择供应商');
  return { resource: batch.supplierResource, source: supplier.source, id: supplier.id, code: supplier.code };
}

/**
 * The picker sends this event by hand when it opens, as the cursor goes to its trigger and not to
 * the select.
 */
export function startSuppliers(): void {
  batchChoice('supplier_selection')?.addEventListener('focusin', loadBatchSupplierDirectory);
}
