/*
 * Reads the suppliers and shows them, either from the database or, on a phone in full catalog
 * mode, from its kept copy first and then from a fresh reading. `directory.reading` numbers the
 * readings: whatever raises it makes the answers still on their way outdated, and these are then
 * dropped without being shown. Fresh results pass through `showFresh`, which also lifts the block
 * left by a write of unknown outcome. The kept copy goes straight to `show` and leaves that block
 * in place.
 */
import type { SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import type { CatalogReferenceCache } from '../../backup/services';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { isRecord } from '../../core/json-record';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { withoutAccents } from '../../core/values/folded-name';
import { supplierKey } from '../supplier-groups/groups';
import { directory, isDirectoryValid, presentDirectoryPlace } from './directory';
import { closeSupplierForm } from './edit-form';
import { inOrder, readOrder } from './order';
import { readMatchingSuppliers } from './read-list';
import { drawNothing, drawSuppliers, drawWaiting, pageOf, refreshControls, supplierQuery, tellSuppliers } from './view';

/** Reads the list anew. What is typed into an open form stays, and so does the list below it. */
export async function loadSuppliers(): Promise<void> {
  if (!isDirectoryValid()) {
    leaveSuppliers();
    return;
  }
  // Returns before the count is raised, so a refused call doesn't outdate a reading already under
  // way.
  if (directory.isWriting || directory.edited) return;
  directory.reading += 1;
  directory.isReading = true;
  const isNewest = holdCurrent(() => directory.reading);
  // Two separate tests: an answer is shown only if both hold, but the `finally` below asks
  // `isNewest` alone. Otherwise `isReading` would stay true when the shop changed during the
  // reading and no newer one began.
  const isCurrent = (): boolean => isNewest() && isDirectoryValid();
  const reference = isAndroidFullCatalogMode() ? window.VarnoCatalogReference : undefined;
  try {
    await (reference ? loadOnPhone(reference, isCurrent) : loadFromDatabase(isCurrent));
  } finally {
    if (isNewest()) {
      directory.isReading = false;
      refreshControls();
    }
  }
}

/** For whoever finds in the form that the supplier is no longer what he was. */
export const readAnew = {
  text: '重新读取',
  press: (): Promise<void> => {
    // Closing comes first, because `loadSuppliers` does nothing while a supplier is being edited.
    closeSupplierForm();
    return loadSuppliers();
  },
};

/** The account or the shop's database is another one: nothing of the last one stays. */
export function leaveSuppliers(): void {
  directory.reading += 1;
  // `isWriting` has to fall here: closing the form ends the hold that a running save has on it, so
  // that save no longer resets the flag itself. The unknown outcome keeps forms shut until a fresh
  // list is shown.
  Object.assign(directory, { list: null, offset: 0, isReading: false, isWriting: false, isOutcomeUnknown: true });
  closeSupplierForm();
  drawNothing();
  tellSuppliers('商品数据库或账号已经切换，请点“重新查询”。', true);
}

async function loadFromDatabase(isCurrent: CurrencyTest): Promise<void> {
  Object.assign(directory, { list: null, isCopy: false });
  drawWaiting();
  tellSuppliers('正在读取供应商…');
  try {
    const list = await readMatchingSuppliers(supplierQuery(), isCurrent);
    if (isCurrent()) showFresh(list, list.items);
  } catch (error) {
    if (!isCurrent()) return;
    drawNothing();
    tellSuppliers(errorMessage(error), true);
  }
}

function showFresh(list: SupplierListReply, items: readonly SupplierRecord[]): void {
  // Set before drawing, so the list is drawn with the flags of a finished reading and not those of
  // a running one.
  Object.assign(directory, { isCopy: false, isOutcomeUnknown: false, isReading: false });
  show(list, items);
  if (items.length === 0) tellSuppliers('没有符合条件的供应商');
  else tellSuppliers(services.hasSupplierRight() ? '' : '您只能查看供应商。需要修改，请联系店主开通权限。');
}

function show(list: SupplierListReply, found: readonly SupplierRecord[]): void {
  const items = inOrder(found, readOrder(presentDirectoryPlace(), list.resource), supplierKey);
  // The total becomes the number of those found; a phone that filters its whole list would
  // otherwise count suppliers it doesn't show.
  directory.list = { ...list, items, total: items.length };
  // A shorter list may end before the page last shown. With 60 found, `pageOf` is asked about
  // index 59, and the offset can't go beyond its answer.
  directory.offset = Math.min(directory.offset, pageOf(items.length - 1));
  drawSuppliers();
}

/** The phone has the whole list: it shows what it has, and looks through it by itself. */
async function loadOnPhone(reference: CatalogReferenceCache, isCurrent: CurrencyTest): Promise<void> {
  const copy = wholeList(reference.cached('suppliers'));
  directory.isCopy = true;
  if (copy) show(copy, matching(copy.items, supplierQuery()));
  else {
    directory.list = null;
    drawWaiting();
  }
  // Offline the copy is all there is, so no request is made and `isCopy` stays true.
  if (reference.context().offline) {
    if (!copy) drawNothing();
    tellSuppliers(copy ? '当前显示备份供应商，连接电脑后可修改' : '没有连接电脑，这台手机上也没有供应商备份。');
    return;
  }
  tellSuppliers(copy ? '显示备份供应商，正在后台核对最新资料…' : '正在读取供应商…');
  try {
    const list = await reference.suppliers();
    // Access can be refused while the request runs. `dropDeniedSuppliers` doesn't raise the
    // reading count, so the refusal is asked for here as well.
    if (isCurrent() && !reference.context().denied) showFresh(list, matching(list.items, supplierQuery()));
  } catch (error) {
    if (isCurrent()) showPhoneFailure(error, copy !== null);
  }
}

function showPhoneFailure(error: unknown, hasCopy: boolean): void {
  // A refusal with 401 or 403 takes even the copy off the screen. After other failures the copy
  // stays, with a message that says it is one.
  const isRefused = [401, 403].includes(errorStatus(error));
  if (isRefused) directory.list = null;
  if (isRefused || !hasCopy) drawNothing();
  const lead = hasCopy ? '当前显示备份供应商。最新资料没有读到：' : '供应商没有读到：';
  tellSuppliers(`${isRefused ? '' : lead}${errorMessage(error)}`, true);
}

function wholeList(kept: unknown): SupplierListReply | null {
  // Checks the envelope but not the single items; anything else counts as having no copy.
  if (!isRecord(kept) || kept.protocol !== 1 || !kept.resource || !Array.isArray(kept.items)) return null;
  return kept as unknown as SupplierListReply;
}

/**
 * Applied to both sides of the comparison, so 'anahi' finds 'Anahí'.
 */
const plain = (text: string): string => withoutAccents(text).toLowerCase();

function matching(suppliers: readonly SupplierRecord[], query: string): SupplierRecord[] {
  // An empty query finds all, since every text includes the empty string.
  const wanted = plain(query);
  return suppliers.filter(({ code, name, contact, phone, mobile }) =>
    [code, name, contact, phone, mobile].some((text) => plain(String(text ?? '')).includes(wanted)),
  );
}

/** The database refuses this phone its lists: it shows none of them any longer. */
export function dropDeniedSuppliers(): void {
  if (!isDirectoryValid() || !isAndroidFullCatalogMode()) return;
  // `isWriting` is reset for the same reason as in `leaveSuppliers`: once the form is closed, a
  // save still running won't do it.
  Object.assign(directory, { list: null, isCopy: true, isWriting: false });
  closeSupplierForm();
  drawNothing();
}
