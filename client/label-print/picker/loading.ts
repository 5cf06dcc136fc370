import type { LabelProductPage, LabelProductQuery, LabelProductRow } from '../../../contract/label-print';
import { count } from '../../ui/numbers/amounts';
import { waitingWord } from '../picker-table/columns';
import { holdPage } from '../workbench-state/context';
import { isWideLayout } from '../workbench-state/layout';
import { emptyProductList, page } from '../workbench-state/page';
import { selectedCount } from '../workbench-state/selection';
import { setStatus } from '../workbench-state/status';
import { upperRooms } from '../workbench-state/upper-rooms';
import { chooseWaiting } from './filters';
import { showProduct } from './list';
import { joinProducts, renewProducts, takeProducts } from './list-rows';
import { type LabelSearch, listQuery, readProducts, rowsOf } from './reading';
import { openSearchResults } from './search-results';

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
  page.products = emptyProductList();
  upperRooms.clearPreview();
  upperRooms.renderLabelProducts();
}

function tellLoaded({ pending_only, query }: LabelProductQuery): void {
  const what = query ? '匹配' : pending_only ? waitingWord : '更新';
  const total = page.products.result?.total ?? 0;
  setStatus(`已加载 ${count(total)} 件${what}商品；直接勾选需要打印的商品。`);
}

/**
 * Reads the list anew. With room for the whole list, what a search finds joins it instead: a barcode's only product at
 * once, all others after the user has chosen among them.
 */
export async function loadLabelProducts(search?: LabelSearch): Promise<void> {
  const query = listQuery(search);
  lists += 1;
  const isCurrent = holdList();
  isAwaited = true;
  try {
    const pages = await readProducts(query, (read, total) => {
      if (isCurrent()) setStatus(`正在加载待打印商品：${count(read)} / ${count(total)}`);
    });
    if (!isCurrent()) return;
    const [first] = pages;
    if (!search || !isWideLayout()) {
      takeProducts(query, pages);
      upperRooms.renderLabelProducts();
      tellLoaded(query);
    } else if (search.mode === 'barcode' && first.total === 1) addLabelSearchResults(first.items, first);
    else openSearchResults(rowsOf(pages), first, addLabelSearchResults);
  } finally {
    isAwaited = false;
  }
}

/** Joins chosen results of a search to the list. */
export function addLabelSearchResults(
  found: readonly LabelProductRow[],
  reply: Pick<LabelProductPage, 'query_id'>,
): void {
  lists += 1;
  joinProducts(found, reply);
  upperRooms.renderLabelProducts();
  const [first, another] = found;
  if (first) showProduct(first.barcode);
  const what = first && !another ? `“${first.name || first.barcode}”` : ` ${found.length} 件商品`;
  setStatus(`已加入${what}，列表共 ${count(page.products.rows.length)} 件，已选 ${count(selectedCount())} 件`);
}

/** What to read when nobody asks: the list in which something is chosen, else what waits for a label. */
function presentQuery(): LabelProductQuery {
  const { query } = page.products;
  if (query && selectedCount() > 0) return { ...query, limit: listQuery().limit };
  chooseWaiting();
  return listQuery();
}

/**
 * Whoever comes to the page finds what waits for a label, and what has been printed leaves the list. What is chosen
 * stays chosen.
 */
export async function showWaitingProducts(): Promise<void> {
  const isFirst = page.products.result === null;
  // A narrow window knows only some of the chosen products.
  if (isAwaited || (!isWideLayout() && selectedCount() > 0)) return;
  const isCurrent = holdList();
  if (isFirst) showReading('running');
  try {
    const query = presentQuery();
    const pages = await readProducts(query);
    if (!isCurrent()) return;
    renewProducts(query, pages);
    upperRooms.renderLabelProducts();
  } catch {
    // A list that is there already stays: whoever prints from it is told what has changed.
    if (isCurrent() && isFirst) showReading('failed');
  }
}

function showReading(reading: 'running' | 'failed'): void {
  page.products.reading = reading;
  upperRooms.renderLabelProducts();
}
