import type { LabelProductPage, LabelProductQuery, LabelProductRow } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { readAgainOnceConnected } from '../../ui/look/unread';
import { count } from '../../ui/numbers/amounts';
import { waitingWord } from '../picker-table/columns';
import { shownPage, showProduct } from '../picker-table/list';
import { openSearchResults } from '../picker-table/search-results';
import { holdPage } from '../workbench-state/context';
import { hasWholeList } from '../workbench-state/layout';
import { emptyProductList, page } from '../workbench-state/page';
import { isSelected, selectedCount } from '../workbench-state/selection';
import { setStatus } from '../workbench-state/status';
import { chooseWaiting } from './filters';
import { joinProducts, renewProducts, takeProducts } from './list-rows';
import { type LabelProductPages, type LabelSearch, listQuery, readProducts, rowsOf } from './reading';

/** Raised by everything that makes another list: answers to what was asked before are dropped. */
let lists = 0;
/** A list that the user waits for isn't replaced behind his back. */
let isAwaited = false;

function holdList(): () => boolean {
  const [mine, isSamePage] = [lists, holdPage()];
  return () => mine === lists && isSamePage();
}

/** After a change of what the list is made of. It is read when the user asks for it. */
export function discardProducts(): void {
  lists += 1;
  page.products = { ...emptyProductList(), reading: 'dropped' };
  setStatus('');
  services.clearLabelPreview();
  services.renderLabelProducts();
}

function showReading(reading: 'running' | 'failed'): void {
  page.products.reading = reading;
  services.renderLabelProducts();
}

/** Where there are no products yet, the list says that they are on their way, or that they didn't come. */
async function readForList(
  query: LabelProductQuery,
  isCurrent: () => boolean,
  readAgain: () => Promise<void>,
  tell?: (read: number, total: number) => void,
): Promise<LabelProductPages> {
  const isEmpty = page.products.result === null;
  if (isEmpty) showReading('running');
  try {
    return await readProducts(query, tell);
  } catch (error) {
    if (isEmpty && isCurrent()) {
      showReading('failed');
      readAgainOnceConnected($('#lpRows'), error, readAgain);
    }
    throw error;
  }
}

const tellProgress = (isCurrent: () => boolean) => (read: number, total: number) => {
  if (isCurrent()) setStatus(`正在加载待打印商品：${count(read)} / ${count(total)}`);
};

function tellLoaded({ pending_only, query }: LabelProductQuery): void {
  const what = query ? '匹配' : pending_only ? waitingWord : '更新';
  const total = page.products.result?.total ?? 0;
  setStatus(`已加载 ${count(total)} 件${what}商品；直接勾选需要打印的商品。`);
}

async function replaceList(search?: LabelSearch): Promise<void> {
  const query = listQuery(search);
  lists += 1;
  const isCurrent = holdList();
  isAwaited = true;
  try {
    const pages = await readForList(query, isCurrent, () => replaceList(search), tellProgress(isCurrent));
    if (!isCurrent()) return;
    takeProducts(query, pages);
    services.renderLabelProducts();
    tellLoaded(query);
  } finally {
    isAwaited = false;
  }
}

/** What was found is in the list: the box is free for the next search, unless that is being typed already. */
function forgetSearch({ text }: LabelSearch): void {
  const box = $<HTMLInputElement>('#lpDesktopSearch');
  if (box?.value.trim() === text) box.value = '';
}

/** A barcode's only product joins the list at once, all others once the user has chosen among them. */
async function findForList(search: LabelSearch): Promise<void> {
  const isCurrent = holdList();
  const pages = await readProducts(listQuery(search), tellProgress(isCurrent));
  // Over a page that was left meanwhile, nobody could see the dialog, nor press anything else.
  if (!isCurrent() || !$('#lpRows')?.checkVisibility()) return;
  const [first] = pages;
  const join = (found: readonly LabelProductRow[]) => {
    addLabelSearchResults(found, first);
    forgetSearch(search);
  };
  if (search.mode === 'barcode' && first.total === 1) join(first.items);
  else openSearchResults(rowsOf(pages), join);
}

/** Reads the list anew. Where the whole list has room, what a search finds joins it instead. */
export function loadLabelProducts(search?: LabelSearch): Promise<void> {
  return search && hasWholeList() ? findForList(search) : replaceList(search);
}

/** Joins chosen results of a search to the list. */
function addLabelSearchResults(found: readonly LabelProductRow[], reply: Pick<LabelProductPage, 'query_id'>): void {
  joinProducts(found, reply);
  services.renderLabelProducts();
  const [first, another] = found;
  if (first) showProduct(first.barcode);
  const what = first && !another ? `“${first.name || first.barcode}”` : ` ${found.length} 件商品`;
  setStatus(`已加入${what}，列表共 ${count(page.products.rows.length)} 件，已选 ${count(selectedCount())} 件`);
}

/** The list as it is; at first what waits for a label. */
function presentQuery(): LabelProductQuery {
  const { query, result } = page.products;
  if (!result) chooseWaiting();
  const present = listQuery();
  return query?.query ? { ...query, limit: present.limit } : present;
}

/** Drawn anew for nothing, the list would lose the press of a finger that is down on it. */
function shownChoice(): string {
  const { rows, index, pages } = shownPage();
  const ticks = rows.map(({ barcode }) => isSelected(barcode));
  return JSON.stringify([page.products.result?.total, selectedCount(), index, pages, rows, ticks]);
}

let waitingReads = 0;
let shownWaitingRead = 0;

/**
 * Whoever comes to the page finds what waits for a label, and what has been printed leaves the list. What is chosen
 * stays chosen.
 */
export async function showWaitingProducts(): Promise<void> {
  if (isAwaited || page.products.reading === 'dropped') return;
  // A narrow window knows only some of the chosen products.
  if (!hasWholeList() && selectedCount() > 0) return;
  const isCurrent = holdList();
  waitingReads += 1;
  const read = waitingReads;
  try {
    const query = presentQuery();
    const pages = await readForList(query, isCurrent, showWaitingProducts);
    // A later one that has ended knows more of what was printed.
    if (!isCurrent() || read < shownWaitingRead) return;
    shownWaitingRead = read;
    const before = shownChoice();
    renewProducts(query, pages);
    if (shownChoice() !== before) services.renderLabelProducts();
  } catch {
    // A list that is there already stays: whoever prints from it is told what has changed.
  }
}
