/*
 * Keeps the server busy with costly requests while the parent measures something else. The order
 * names a side, whose function in `sides` prepares a list of senders; the parent is told that it
 * has begun, and many endless loops then go through that list. Answers are neither judged nor
 * counted. The loops have no end of their own, so the parent has to kill the process.
 */
import { backupPaths } from '../../contract/backup.ts';
import { catalogPaths } from '../../contract/catalog.ts';
import { checkoutPaths } from '../../contract/checkout.ts';
import { corePaths } from '../../contract/core.ts';
import { type InquiryRow, inquiryPaths, longestProductList, longestProductPage } from '../../contract/inquiry.ts';
import { salesPaths } from '../../contract/sales.ts';
import { staffPaths } from '../../contract/staff-page.ts';
import { sendRaw } from '../../server/request-under-test.ts';
import { Visitor } from '../../server/shop-under-test.ts';
import { addDays, storeDay } from '../../server/store/store-time.ts';

/** A process that is after the whole server for itself, until it is ended; started by `load.ts`. */

export interface SideOrder {
  side: keyof typeof sides;
  url: string;
  password: string;
}

type Send = () => Promise<unknown>;

/**
 * How many loops run side by side, each with one request under way at a time.
 */
const atOnce = { user: 200, stranger: 1500 };
/** Nothing of the same size takes longer to read. */
const emptyRecords = (bytes: number): string => `{"a":[${'{},'.repeat(bytes / 3 - 4)}{}]}`;

process.once('message', async (order: SideOrder) => {
  const sends = await sides[order.side](order);
  // Sent only after signing in and preparing are done, because the parent starts measuring at this
  // message.
  process.send?.('begun');
  // Each loop starts one sender further on, so that different requests are under way together.
  // With the user's eleven senders, loops 0 and 11 start alike. The promises never fulfil, so
  // nobody awaits them.
  for (let first = 0; first < atOnce[order.side]; first += 1) void repeat(sends, first);
});

async function repeat(sends: readonly Send[], first: number): Promise<void> {
  // A refusal closes the line of whoever still sends.
  for (let count = first; ; count += 1) await sends[count % sends.length]?.().catch(() => {});
}

/**
 * Each side returns functions and not promises: nothing in the lists is sent before a loop calls
 * it.
 */
const sides = {
  /** May do everything in the shop but own it, and asks for the most that each answer gives. */
  async user({ url, password }: SideOrder): Promise<Send[]> {
    const user = new Visitor(url);
    await user.signIn('LINMEI', 'bench-greedy', password);
    const { body: products } = await user.get<InquiryRow[]>(`${inquiryPaths.recent}?limit=50`);
    const barcodes = products.map(({ barcode }) => barcode);
    const today = storeDay(Date.now());
    const year = `start_date=${addDays(today, -365)}&end_date=${today}&page_size=500`;
    const inOrder = 'sort=name&direction=asc&language=es';
    const reads = [
      `${inquiryPaths.list}?limit=${longestProductList}`,
      `${inquiryPaths.matches}?q=a&limit=${longestProductPage}`,
      `${inquiryPaths.search}?q=a&limit=${longestProductPage}&${inOrder}`,
      `${inquiryPaths.recent}?limit=${longestProductPage}&offset=40000`,
      `${backupPaths.feed}?cursor=0&limit=5000`,
      checkoutPaths.catalog,
      `${salesPaths.details}?${year}&product_name=a`,
      `${salesPaths.documents}?${year}`,
    ];
    // The bodies of the reads are taken in to the end, so a loop asks again only when the whole
    // answer has arrived.
    return [
      ...reads.map((path) => () => user.request('GET', path).then((reply) => reply.arrayBuffer())),
      () => user.post(inquiryPaths.batchRead, { barcodes, include_detail_fields: true }),
      () => sendRaw(url, inquiryPaths.batchRead, { method: 'POST', body: emptyRecords(2 ** 20), as: user }),
      () => sendRaw(url, catalogPaths.batchPreview, { method: 'POST', body: emptyRecords(2 ** 23), as: user }),
    ];
  },

  async stranger({ url }: SideOrder): Promise<Send[]> {
    const paths = [corePaths.login, staffPaths.activate, staffPaths.teamList, '/payment-notices/a/b', '/nowhere'];
    // Only whole records are repeated, so the sizes stay just below the number given: 2 ** 14
    // makes 5457 repeats and 16381 characters. The two strings are built once and shared by all
    // requests.
    const bodies = [2 ** 14, 2 ** 20].map(emptyRecords);
    // Five paths with two bodies each make ten senders. None passes `as`, so they go without a
    // signed-in visitor.
    return paths.flatMap((path) => bodies.map((body) => () => sendRaw(url, path, { method: 'POST', body })));
  },
};
