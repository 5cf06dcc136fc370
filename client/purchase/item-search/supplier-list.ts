/*
 * Reads suppliers page by page and hands the picked one to the `choose` callback. Typing, Enter,
 * paging, retrying and scrolling end in `read`, which checks a page as a whole before `shown` and
 * the list take it over. A page replaces the one before it, except when the phone's list grows at
 * its end. `itemSearch.resource` ties the pages to one database: a search from the start empties
 * it, a good page sets it, and further pages and clicks on rows are compared with it.
 */
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { beginRequest, forgetRequests, itemDialog, itemSearch, switchedDatabase } from './asking';

/** The suppliers to choose from: in pages on the computer, growing as the user scrolls on the phone. */

const pageSize = 50;
/**
 * So near to the end of the list, in pixels, the phone asks for the next page.
 */
const nearEndPx = 80;
const typingPauseMs = 250;

const incomplete = '供应商列表未完整返回，请重试';
const changed = '供应商列表已变化，请重新搜索';

const list = (): HTMLElement | null => $('#supplierItemSupplierList');
const typed = (): string => $<HTMLInputElement>('#supplierItemSupplierQuery')?.value.trim() ?? '';

/** Of all that match, those from `start` to `end` are on screen. */
const shown = { start: 0, end: 0, total: 0, keys: new Set<string>(), isReading: false };

/**
 * As JSON the parts can't run together: "a" with "bc" differs from "ab" with "c".
 */
const keyOf = ({ source, id, code }: SupplierRecord): string => JSON.stringify([source, id, code]);

function tell(text: string, canRetry = false): void {
  $('#supplierItemSupplierStatus')?.replaceChildren(text);
  const retry = $('#supplierItemSupplierRetry');
  if (retry) retry.hidden = !canRetry;
}

/**
 * Ends no running request by itself. Callers begin a new one or forget the old ones first, which
 * is why `isReading` may go back to false here.
 */
export function emptySupplierList(text = ''): void {
  Object.assign(shown, { start: 0, end: 0, total: 0, isReading: false });
  shown.keys.clear();
  list()?.replaceChildren();
  showPages(false);
  tell(text);
}

/**
 * Before a page is read the count is blank and both buttons are off. With 100 of 120 read, the
 * phone says 100 / 120; the computer, showing 51 to 100, gives the total and allows both
 * directions.
 */
function showPages(isRead: boolean): void {
  const { start, end, total } = shown;
  const isGrowing = isAndroidFullCatalogMode() && end < total;
  const count = $('#supplierItemSupplierCount');
  if (count) count.textContent = isRead ? (isGrowing ? `已显示 ${end} / ${total} 家` : `共 ${total} 家`) : '';
  const [previous, next] = [
    $<HTMLButtonElement>('#supplierItemSupplierPrev'),
    $<HTMLButtonElement>('#supplierItemSupplierNext'),
  ];
  if (previous) previous.disabled = !isRead || start === 0;
  if (next) next.disabled = !isRead || end >= total;
}

type Choose = (supplier: SupplierRecord) => void;

async function read(offset: number, isAppending: boolean, choose: Choose): Promise<void> {
  // Whoever searches anew may find himself in another database; a further page of it would mix two shops.
  if (offset === 0 && !isAppending) itemSearch.resource = '';
  // Kept for comparison: an answer counts only while the box still holds this text and the dialog
  // is open.
  const query = typed();
  const isNewest = beginRequest('suppliers');
  const isCurrent = (): boolean => isNewest() && itemDialog()?.open === true && typed() === query;
  if (!isAppending) {
    emptySupplierList();
    list()?.scrollTo(0, 0);
  }
  shown.isReading = true;
  tell(isAppending ? '读取中…' : '正在读取供应商…');
  const asked = { q: query, include_stopped: 'true', offset: String(offset), limit: String(pageSize) };
  try {
    const page = await services.api<SupplierListReply>(`${purchasePaths.suppliers}?${new URLSearchParams(asked)}`);
    if (!isCurrent()) return;
    // Checked before anything is taken over, so a bad further page leaves the rows and figures on
    // screen as they were.
    requireWhole(page, offset, isAppending);
    // Appending 20 suppliers at offset 50 keeps the start at 0 and moves the end to 70; turning to
    // that page makes it 50 to 70.
    Object.assign(shown, { start: isAppending ? shown.start : offset, end: offset + page.items.length });
    shown.total = page.total;
    itemSearch.resource = page.resource;
    for (const supplier of page.items) shown.keys.add(keyOf(supplier));
    const suppliers = page.items.map((supplier) => ({ ...supplier, resource: page.resource }));
    // The last supplier is put on top only in the unfiltered first page on the computer, never
    // among search results.
    const isStart = offset === 0 && query === '' && !isAndroidFullCatalogMode();
    list()?.append(...(isStart ? lastOneFirst(suppliers) : suppliers).map((supplier) => row(supplier, choose)));
    showPages(true);
    tell(page.total === 0 ? '没有符合条件的供应商' : '');
  } catch (error) {
    if (isCurrent()) tell(errorMessage(error) || '供应商读取失败', true);
  } finally {
    // Asks less than `isCurrent`: even if the dialog was closed meanwhile, the flag must fall, or
    // scrolling would load nothing more. A newer read keeps the flag for itself.
    if (isNewest()) shown.isReading = false;
  }
}

/** Half a list, or one that changed between two pages, would hide a supplier. */
function requireWhole(page: SupplierListReply, offset: number, isAppending: boolean): void {
  // An empty reply thus ends in the message below instead of a type error.
  const { items, resource, total } = page ?? {};
  if (!Array.isArray(items) || !Number.isInteger(total) || total < 0 || !resource) throw new Error(incomplete);
  if (itemSearch.resource && itemSearch.resource !== resource) throw new Error(switchedDatabase);
  if (isAppending && total !== shown.total) throw new Error(changed);
  // Of 120 suppliers, offset 100 with 20 items is whole. With 30 it runs past the total, with none
  // it could never reach it; both are refused. A short page in between passes as long as it brings
  // something.
  const end = offset + items.length;
  if (end > total || (end < total && items.length === 0)) throw new Error(incomplete);
  // Catches a supplier that comes twice within the page or is already on screen. For a page that
  // replaces the list, `shown.keys` has been emptied before.
  const keys = new Set(items.map(keyOf));
  const isOdd = items.some((item) => !item.code || (item.resource && item.resource !== resource));
  if (isOdd || keys.size !== items.length || items.some((item) => shown.keys.has(keyOf(item)))) {
    throw new Error('供应商列表前后不一致，请重新搜索');
  }
}

/** Every opening begins without a supplier: Enter alone goes on with the last one. */
function lastOneFirst(suppliers: readonly SupplierRecord[]): readonly SupplierRecord[] {
  const { lastSupplier, resource } = itemSearch;
  // A supplier remembered from another database is not offered, nor is there one before the first
  // choice.
  if (lastSupplier?.resource !== resource) return suppliers;
  const isLast = ({ source, id }: SupplierRecord): boolean => source === lastSupplier.source && id === lastSupplier.id;
  // Relies on `read` having set `shown` already. If the last one is 80th of 120, it is put above
  // the first 50, which makes 51 rows. If there are no later pages, it is no longer among the
  // suppliers and is left out.
  const isOnLaterPage = !suppliers.some(isLast) && shown.end < shown.total;
  const first = isOnLaterPage ? [lastSupplier] : suppliers.filter(isLast);
  return [...first, ...suppliers.filter((supplier) => !isLast(supplier))];
}

function row(supplier: SupplierRecord, choose: Choose): HTMLElement {
  const { code, name, stopped, resource } = supplier;
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'choice';
  button.textContent = `${code} ${name}${stopped ? '（已停用）' : ''}`;
  button.addEventListener('click', () => {
    // A row left over from a closed dialog or another database chooses nothing.
    if (!itemDialog()?.open || resource !== itemSearch.resource) return;
    for (const other of list()?.querySelectorAll('button') ?? []) other.ariaPressed = String(other === button);
    choose(supplier);
  });
  const item = document.createElement('li');
  item.className = 'supplier-row';
  item.dataset.key = keyOf(supplier);
  item.append(button);
  return item;
}

/** What was typed last is looked for; until then nothing of the earlier search can be chosen. */
export function startSupplierList({ choose, typing }: { choose: Choose; typing: () => void }): () => Promise<void> {
  let pause: ReturnType<typeof setTimeout> | undefined;
  const readFirst = (): Promise<void> => {
    // Enter or a retry within the pause reads at once; without this the timer would start a second
    // read.
    clearTimeout(pause);
    return read(0, false, choose);
  };
  const box = $<HTMLInputElement>('#supplierItemSupplierQuery');
  box?.addEventListener('input', () => {
    // The choice is withdrawn with the first keystroke, not after the pause, so no code can be
    // searched under a supplier that is being replaced.
    typing();
    forgetRequests('suppliers', 'items');
    emptySupplierList('正在读取供应商…');
    clearTimeout(pause);
    pause = setTimeout(readFirst, typingPauseMs);
  });
  box?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    // The keyboard gives way to what was found
    if (isAndroidFullCatalogMode()) box.blur();
    else void chooseFirst();
  });
  const firstRow = (): HTMLButtonElement | null | undefined => list()?.querySelector('button');
  /** Whoever types faster than the shop answers means the first of what he typed. */
  const chooseFirst = async (): Promise<void> => {
    // If there are no rows yet, the read is awaited. `read` reports its own failures, so
    // afterwards there may still be no row, and then nothing is chosen; the same goes if the text
    // has changed.
    const query = typed();
    if (!firstRow()) await readFirst();
    if (itemDialog()?.open && typed() === query) firstRow()?.click();
  };
  // The offset comes as a function so that `shown` is looked at when the task starts.
  const turn = (offset: () => number): void => {
    const task = (): Promise<void> => read(offset(), false, choose);
    void (window.VarnoPageFeedback?.run($('#supplierItemSupplierCount'), task) ?? task());
  };
  $('#supplierItemSupplierPrev')?.addEventListener('click', () => turn(() => Math.max(0, shown.start - pageSize)));
  $('#supplierItemSupplierNext')?.addEventListener('click', () => turn(() => shown.start + pageSize));
  $('#supplierItemSupplierRetry')?.addEventListener('click', () => void readFirst());
  list()?.addEventListener('scroll', growAtEnd, { passive: true });
  function growAtEnd(): void {
    const element = list();
    // Scrolling fires many times near the end; `isReading` keeps the same page from being asked
    // for twice.
    if (!element || !isAndroidFullCatalogMode() || shown.isReading || shown.end >= shown.total) return;
    // A list 1000 high, scrolled by 540 with 400 visible, has 60 left, which is under 80 and loads
    // more.
    const below = element.scrollHeight - element.scrollTop - element.clientHeight;
    if (below < nearEndPx) void read(shown.end, true, choose);
  }
  return readFirst;
}
