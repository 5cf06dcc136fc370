/*
 * Shows earlier prices of the opened product and delays the request until the panel is expanded.
 * Opening a product stores a read in pendingRead; the toggle runs it, or folds and unfolds the
 * list once it has succeeded. A generation number, raised by each opening and each form reset,
 * keeps late replies from writing into the panel of another product.
 */
import { editorPaths, type PriceHistory, productParts } from '../../../contract/editor';
import type { CurrencyTest } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { isPhoneDraft } from '../shown-product';

/** Earlier prices of the product in the editor. They are read once somebody wants to see them. */

const mostEntries = 10;
/** There the style sheet gives them a column of their own. */
const wideScreen = '(min-width: 1720px)';
const loadingText = '正在读取以往售价…';

let generation = 0;
/**
 * Set from opening a product until its history has arrived. A failure leaves it in place, which is
 * what makes a retry possible.
 */
let pendingRead: (() => Promise<void>) | null = null;
let isLoading = false;

const toggle = (): HTMLElement | null => $('#togglePosPriceHistory');
const isExpanded = (): boolean => toggle()?.ariaExpanded === 'true';

/**
 * Called without lines it also empties the list, so a folded panel keeps nothing of the product
 * before.
 */
function show(isShown: boolean, ...lines: (string | Markup)[]): void {
  const list = $('#posPriceHistoryList');
  if (!list) return;
  list.hidden = !isShown;
  setHtml(list, html`${lines.map((line) => html`<p>${line}</p>`)}`);
}

function expand(isWanted: boolean): void {
  toggle()?.setAttribute('aria-expanded', String(isWanted));
}

function showWaiting(): void {
  const text = isPhoneDraft() ? '连上商品数据库后才能读取改价记录' : '正在准备商品资料，随后读取改价记录…';
  show(isExpanded(), ...(isExpanded() ? [text] : []));
}

/** The phone shows its copy of the next product before the database is asked for this. */
function forget(): void {
  // A read still under way now finds a different number and drops its reply.
  generation += 1;
  isLoading = false;
  pendingRead = null;
  showWaiting();
}

function open(barcode: string, isCurrent: CurrencyTest): void {
  generation += 1;
  // The earlier read won't clear this flag itself, since its generation has passed; left true, it
  // would block the new product's read.
  isLoading = false;
  show(isExpanded(), ...(isExpanded() ? [loadingText] : []));
  const own = generation;
  const isWanted = (): boolean => own === generation && isCurrent();
  pendingRead = async () => {
    // Pressing the heading during a read ends here, so one product has no two reads running at
    // once.
    if (isLoading || !isWanted()) return;
    isLoading = true;
    show(true, loadingText);
    try {
      const lines = linesOf(await readHistory(barcode));
      // Checked again after the wait, as another product may have been opened meanwhile.
      if (!isWanted()) return;
      // From here on the heading folds the list and no longer reads.
      pendingRead = null;
      show(true, ...lines);
      foldEntries();
    } catch {
      if (isWanted()) show(true, '改价记录读取失败，点击标题重试');
    } finally {
      // An older read that ends late must not clear the flag of the newer one.
      if (own === generation) isLoading = false;
    }
  };
  // A folded panel sends nothing yet; answerToggle starts the read later.
  if (isExpanded()) void pendingRead();
}

async function readHistory(barcode: string): Promise<PriceHistory> {
  const bridge = window.LumatraAppBridge;
  if (!bridge) throw new Error('The page has no connection.');
  const path = editorPaths.product + encodeURIComponent(barcode) + productParts.priceHistory;
  // Bypasses the browser's HTTP cache, so a price changed a moment ago isn't missing from the
  // list.
  return bridge.api<PriceHistory>(path, { cache: 'no-store' });
}

function linesOf({ history, history_supported }: PriceHistory): (string | Markup)[] {
  const entries = history ?? [];
  if (entries.length === 0) {
    // Only an explicit false says that the database keeps no history; a missing flag gives the
    // more careful text.
    return [history_supported === false ? '这个数据库不保存改价记录' : '当前数据库未返回可核实的改价记录'];
  }
  return entries
    .slice(0, mostEntries)
    .map(
      ({ retail_price: price, changed_at }) =>
        html`售价 <b>${shownPrice(price)}</b><span class="note"> · 改价时间：${displayInquiryUpdateDate(changed_at)}</span>`,
    );
}

/** With all its decimals. */
function shownPrice(price: number | null | undefined): string {
  // Zero is a price and is shown as one; only a missing value becomes a dash.
  return price === null || price === undefined ? '—' : `$ ${storedDecimal(price)}`;
}

/** Closed, the panel keeps the last change in sight. */
function foldEntries(): void {
  // The first line is skipped and stays visible: of ten entries, nine are hidden when the panel is
  // folded.
  const [, ...older] = $('#posPriceHistoryList')?.children ?? [];
  for (const entry of older) entry.toggleAttribute('hidden', !isExpanded());
}

function answerToggle(): void {
  // A pending read comes first, so pressing during loading or after a failure keeps the panel
  // open.
  if (pendingRead) {
    expand(true);
    void pendingRead();
  } else if ($('#posPriceHistoryList')?.hidden) {
    expand(true);
    showWaiting();
  } else {
    expand(!isExpanded());
    foldEntries();
  }
}

export function startPriceHistory(): void {
  window.VarnoProductPriceHistory = { open };
  // Expanded before any product is opened, so on a wide screen open reads at once. The width is
  // not watched afterwards.
  if (matchMedia(wideScreen).matches) expand(true);
  toggle()?.addEventListener('click', answerToggle);
  const form = editorForm();
  form?.addEventListener('reset', forget);
  // The reset already showed a waiting text, but perhaps before the form was marked as a phone
  // draft; this puts the right one in its place.
  form?.addEventListener('posproductloaded', () => isPhoneDraft() && showWaiting());
}
