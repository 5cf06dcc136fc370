/*
 * Answers a query for one page of a list in the order that the user has chosen. The server is
 * asked for the sorted page first; its total decides whether that reply stands or the whole list
 * is read, kept and sorted here. Later pages then cost one request each, as long as filters, scope
 * and total stay the same. A new ordered query aborts the one before it, and setting the order or
 * calling invalidate() drops the kept rows.
 */
import { salesPaths } from '../../../contract/sales';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import type { ApiOptions } from '../../core/requests/options';
import type { ReadReport, SortedReadOptions, SortedReport, SortedReportReply } from '../published';
import { readAllPages, rowsAtOnce } from './all-pages';
import { inOrder, type ReportOrder } from './order';

/** Longer lists are put in order by the server, a page at a time: two years would be too much for a phone. */
const mostRows = 2000;

const otherPayment = '服务器没有按付款方式筛选，请重新查询';
const cancelled = (): Error => new DOMException('查询已取消', 'AbortError');

/** One of the two long lists, and the column by which the user has put it in order. */
export class SortedList {
  readonly #kind: SortedReport;
  #order: ReportOrder | null = null;
  /** All rows of the last query. */
  #known: { readonly query: string; readonly items: readonly object[] } | null = null;
  #running: AbortController | null = null;

  constructor(kind: SortedReport) {
    this.#kind = kind;
  }

  get order(): ReportOrder | null {
    return this.#order;
  }

  set order(order: ReportOrder | null) {
    this.#order = order;
    this.#known = null;
  }

  invalidate(): void {
    this.#running?.abort();
    this.#running = null;
    this.#known = null;
  }

  /** The page that the query asks for, of the whole list in its order. */
  async query<Reply extends SortedReportReply>(
    query: URLSearchParams,
    { sortInPlace, ...options }: SortedReadOptions,
    read: ReadReport<Reply>,
    scope: () => string,
  ): Promise<Reply> {
    const order = this.#order;
    if (!order) return this.#read(query, options, read);
    this.#running?.abort();
    const running = new AbortController();
    this.#running = running;
    const ask = this.#whileCurrent(running, options, read, scope);
    try {
      const wanted = await ask(changed(query, { sort_key: order.key, sort_direction: order.direction }));
      // With 2001 rows this reply is the answer; with 1990 the list is read in four pages of 500
      // on top of it.
      if (wanted.total > mostRows) return wanted;
      // Leaves out page and page_size, so turning a page finds the same rows. The order isn't part
      // of the key, since its setter drops the rows.
      const key = `${scope()}|${withoutPage(query)}`;
      // A different total means that rows came or went since these were kept.
      if (this.#known?.query !== key || this.#known.items.length !== wanted.total) {
        this.#showReading(!sortInPlace);
        // These pages are asked for without the sort key, so equals keep the order in which the
        // server lists them without it.
        const items = await readAllPages((page) =>
          ask(changed(query, { page: String(page), page_size: String(rowsAtOnce) })),
        );
        this.#known = { query: key, items };
      }
      return pageOf(wanted, inOrder(this.#kind, this.#known.items, order), query);
    } catch (error) {
      // Other pages may still be on their way.
      running.abort();
      throw error;
    } finally {
      // A newer query may have taken over; its controller and its status line must stay.
      if (this.#running === running) this.#running = null;
      if (!this.#running) this.#showReading(false);
    }
  }

  /** Asks only as long as this read is the newest, and the page shows the same shop. */
  #whileCurrent<Reply extends SortedReportReply>(
    running: AbortController,
    options: ApiOptions,
    read: ReadReport<Reply>,
    scope: () => string,
  ): (query: URLSearchParams) => Promise<Reply> {
    const signal = options.signal ? AbortSignal.any([running.signal, options.signal]) : running.signal;
    const isCurrent = holdCurrent(scope, () => this.#running);
    // Runs before and after each request, so a reply that comes too late is dropped and not used.
    const assertCurrent = (): void => {
      signal.throwIfAborted();
      if (!isCurrent()) throw cancelled();
    };
    return async (query) => {
      assertCurrent();
      const reply = await this.#read(query, { ...options, signal }, read);
      assertCurrent();
      return reply;
    };
  }

  async #read<Reply extends SortedReportReply>(
    query: URLSearchParams,
    options: ApiOptions,
    read: ReadReport<Reply>,
  ): Promise<Reply> {
    const reply = await read(`${salesPaths[this.#kind]}?${query}`, options);
    const asked = this.#kind === 'documents' && query.get('payment_method');
    // A reply that doesn't name the payment asked for would pass for a filtered list.
    if (asked && reply.payment_method !== asked) throw new Error(otherPayment);
    return reply;
  }

  #showReading(isReading: boolean): void {
    const status = $(this.#kind === 'documents' ? '#salesDocumentsSortStatus' : '#salesDetailsSortStatus');
    if (!status) return;
    status.hidden = !isReading;
    status.textContent = isReading ? '正在读取全部页面并排序…' : '';
  }
}

function changed(query: URLSearchParams, changes: Record<string, string>): URLSearchParams {
  return new URLSearchParams({ ...Object.fromEntries(query), ...changes });
}

function withoutPage(query: URLSearchParams): URLSearchParams {
  const rest = new URLSearchParams(query);
  rest.delete('page');
  rest.delete('page_size');
  rest.sort();
  return rest;
}

function pageOf<Reply extends SortedReportReply>(
  reply: Reply,
  sorted: readonly object[],
  query: URLSearchParams,
): Reply {
  const size = Number(query.get('page_size')) || reply.page_size;
  const last = Math.max(1, Math.ceil(sorted.length / size));
  // For 1990 rows at 20 a page the last page is 100: page 500 becomes 100 and gets the rows from
  // index 1980 on, ten of them. An empty list gives page 1 with no items.
  const page = Math.min(Math.max(1, Number(query.get('page')) || 1), last);
  return {
    ...reply,
    total: sorted.length,
    page,
    page_size: size,
    items: sorted.slice((page - 1) * size, page * size),
  };
}
