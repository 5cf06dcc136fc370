/*
 * Follows the next-page links from a start address, one page at a time, and yields the priced
 * offers not met before. Two sets steer it: the addresses visited, which stop circles, and the
 * keys of the offers met, which stop a last page that repeats itself. How the reading ended is the
 * generator's return value.
 */
import type { RunOutcome, SupplierOffer } from '../runs/runs';
import { fetchPage } from './fetch-page';
import type { PageRule } from './page-rule';
import { readProductCards } from './product-cards';
import { UnreadablePage } from './unreadable-page';

const mostPages = 500;
const mostOffers = 50_000;
const longestMs = 30 * 60_000;

/** Goes from page to page and gives what is new on each. */
export async function* readPages(
  start: string,
  rule: PageRule,
  localOrigin: string,
): AsyncGenerator<SupplierOffer[], RunOutcome> {
  const seen = new Set<string>();
  // Holds products without a price as well. The end relies on that: an empty set means no products
  // at all, and a size equal to withoutPrice means that none had a price.
  const known = new Set<string>();
  const latest = performance.now() + longestMs;
  let withoutPrice = 0;
  let next: URL | undefined = new URL(start);
  while (next && !seen.has(next.href)) {
    // Checked between pages only, so the last page may carry the offers beyond the limit.
    if (seen.size === mostPages || known.size >= mostOffers || performance.now() > latest)
      return { status: 'partial', error: `网页太多或太慢，只读取了前 ${seen.size} 页。` };
    // Added before the page is fetched, so that seen.size is the number of this page in the error
    // below.
    seen.add(next.href);
    try {
      const page = readProductCards(await fetchPage(next, localOrigin), rule);
      const offers = page.offers.filter((offer) => isNew(offer, known));
      // "Consultar" is no bargain.
      const priced = offers.filter(({ price }) => price > 0);
      withoutPrice += offers.length - priced.length;
      if (priced.length > 0) yield priced;
      // Some sites show their last page again under ever new numbers.
      next = offers.length > 0 ? page.next : undefined;
    } catch (error) {
      if (!(error instanceof UnreadablePage)) throw error;
      if (known.size === 0) return { status: 'failed', error: `${error.message}。` };
      return { status: 'partial', error: `第 ${seen.size} 页没有读到：${error.message}。` };
    }
  }
  if (known.size === 0)
    return {
      status: 'needs_attention',
      error: '网页上没有找到商品，请检查采集规则。要登录或由脚本显示的商品不能采集。',
    };
  if (withoutPrice === known.size)
    return { status: 'needs_attention', error: '找到了商品，但没有读到价格，请检查采集规则。' };
  if (withoutPrice > 0) return { status: 'completed', error: `有 ${withoutPrice} 件商品没有比索价格，没有列出。` };
  return { status: 'completed' };
}

function isNew({ ean, code, name, url, price }: SupplierOffer, known: Set<string>): boolean {
  // The price is part of the key: the same article at another price counts as new.
  const key = JSON.stringify([ean, code, name, url, price]);
  if (known.has(key)) return false;
  known.add(key);
  return true;
}
