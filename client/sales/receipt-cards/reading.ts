/*
 * Reads a receipt page by page through the given `read` and joins the pages into one reply. Each
 * reply must carry the same totals as the first, and no record may occur twice; otherwise the
 * whole reading fails rather than giving a partial receipt.
 */
import type { SalesDetails } from '../../../contract/sales';
import type { ReadDetails, ReceiptReadOptions } from '../published';
import { readAllPages, rowsAtOnce } from '../sorting/all-pages';

const messages = {
  changed: '读取期间这张单据有变化，请重新打开',
  incomplete: '这张单据没有读完整，请重新打开',
};

/**
 * A string, because two arrays with equal contents would still compare as different.
 */
const totalsOf = ({ totals }: SalesDetails): string =>
  JSON.stringify([totals.amount, totals.quantity, totals.product_count, totals.receipt_amount]);

/**
 * Lines without a `record_id` are left out, so several of them don't count as duplicates.
 */
function areAllDifferent({ items }: SalesDetails): boolean {
  const ids = items.flatMap(({ record_id }) => (record_id ? [String(record_id)] : []));
  return new Set(ids).size === ids.length;
}

/** All lines of the receipt that the query names, as one page. Without a receipt it reads the page that is asked for. */
export async function readWholeReceipt(
  read: ReadDetails,
  query: URLSearchParams,
  { isCurrent = () => true, orderItems = (items) => items, ...options }: ReceiptReadOptions = {},
): Promise<SalesDetails> {
  if (!query.get('receipt_no')) return read(query, options);
  // Runs before each page and once after the last, so a reply that arrives too late is dropped as
  // well.
  const assertCurrent = (): void => {
    if (options.signal?.aborted || !isCurrent()) throw new DOMException('查询已取消', 'AbortError');
  };
  const pages: SalesDetails[] = [];
  const items = await readAllPages<SalesDetails>(async (page) => {
    assertCurrent();
    // The later keys win, so the query's own `page` and `page_size` are replaced while its other
    // filters stay.
    const sent = { ...Object.fromEntries(query), page: String(page), page_size: String(rowsAtOnce) };
    const reply = await read(new URLSearchParams(sent), options);
    pages.push(reply);
    if (pages[0] && totalsOf(reply) !== totalsOf(pages[0])) throw new Error(messages.changed);
    return reply;
  });
  assertCurrent();
  const [first] = pages;
  if (!first || !areAllDifferent({ ...first, items })) throw new Error(messages.incomplete);
  // An empty receipt still gets a page size of 1. The spread copies the items, as the default
  // `orderItems` hands back the very array it was given.
  return { ...first, page: 1, page_size: Math.max(1, first.total), items: [...orderItems(items)] };
}
