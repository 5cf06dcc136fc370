/*
 * Starts a shop filled with 450,000 receipts, then times an owner's reports over two years while a
 * till sells to the same server. The selling loop runs beside the questions and watches a shared
 * flag; once the reports are done the flag falls, and the loop hands over how many sales it made
 * and how long the slowest took. The questions are built from what the shop itself answers first:
 * its barcodes, its total and its first receipt.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry.ts';
import { detailSortKeys, documentSortKeys, type SalesDocuments, salesPaths } from '../../contract/sales.ts';
import { launchShop, password } from '../../journeys/shop-process.ts';
import { receiptOf, soldLine, TestTill } from '../../server/checkout/till-under-test.ts';
import { Visitor } from '../../server/shop-under-test.ts';
import { addDays, storeDay } from '../../server/store/store-time.ts';
import type { Figure } from './figures.ts';
import { timeQuestions } from './questions.ts';

const receipts = 450_000;

/** How long an owner waits for the figures of two years, while his till goes on selling. */
export async function measureSales(): Promise<Figure[]> {
  const began = performance.now();
  const shop = await launchShop({
    dataDir: mkdtempSync(join(tmpdir(), 'bench-shop-')),
    env: { DEMO_SALES: String(receipts) },
  });
  const filled = (performance.now() - began) / 1000;
  try {
    const owner = new Visitor(shop.url);
    await owner.signIn('demo', 'bench-owner', password);
    const { body: products } = await owner.get<InquiryRow[]>(`${inquiryPaths.recent}?limit=20`);
    const barcodes = products.map(({ barcode }) => barcode);
    const till = await openTill(shop.url);
    let isOpen = true;
    // Not awaited yet: the loop gives way at each of its awaits, so sales and reports reach the
    // server at the same time. Awaiting it here would never end, because isOpen turns false only
    // after the reports.
    const selling = sell(till, barcodes, () => isOpen);
    const figures = await measureReports(owner, barcodes);
    // The loop looks at this only between two sales, so a sale under way is still finished and
    // counted before selling resolves.
    isOpen = false;
    const { sold, slowest } = await selling;
    return [
      { name: `a shop with ${receipts} receipts is made in`, value: filled, unit: 's' },
      ...figures,
      { name: 'sales entered meanwhile', value: sold, unit: '' },
      { name: 'the slowest sale', value: slowest, unit: 'ms' },
    ];
  } finally {
    await shop.stop();
  }
}

async function measureReports(owner: Visitor, barcodes: readonly string[]): Promise<Figure[]> {
  const today = storeDay(Date.now());
  // Counting both ends, 729 days back and today make 730 days, two years.
  const first = addDays(today, -729);
  const days = `start_date=${first}&end_date=${today}`;
  const minutes = `${days}&start_at=${first}T10:30&end_at=${today}T17:45`;
  const some = `register=${encodeURIComponent('["1","2"]')}&payment_method=${encodeURIComponent('["pesos","debit"]')}`;
  const { body } = await owner.get<SalesDocuments>(`${salesPaths.documents}?${days}`);
  const { receipt_no = '', sale_amount = 0 } = body.items[0] ?? {};
  const questions = {
    'totals and the newest receipts': `${salesPaths.documents}?${days}`,
    'the same from 10:30 to 17:45': `${salesPaths.documents}?${minutes}`,
    'the same of two registers and ways of paying': `${salesPaths.documents}?${days}&${some}`,
    'the last page of all receipts': `${salesPaths.documents}?${days}&page=${Math.floor(body.total / 20)}`,
    'a receipt by its number': `${salesPaths.documents}?${days}&receipt_query=${receipt_no}`,
    'receipts by their amount': `${salesPaths.documents}?${days}&amount_query=${sale_amount}`,
    curve: `${salesPaths.dailyTrend}?${minutes}`,
    'twelve weeks compared': `${salesPaths.periodComparison}?start_date=${addDays(today, -6)}&end_date=${today}&period_count=12`,
    categories: `${salesPaths.categories}?${days}`,
    'the lines of a product': `${salesPaths.details}?${days}&barcode=${barcodes[0]}`,
    'the lines of a word': `${salesPaths.details}?${days}&product_name=leche`,
    'the lines of a word that a third of the products have': `${salesPaths.details}?${days}&product_name=de`,
  };
  // The narrowed questions come second in the spread, so one of the same name would replace the
  // one above. The slowest answer is taken from this batch alone.
  const { figures, slowest } = await timeQuestions(owner, { ...questions, ...narrowed(days) }, 'at most 100');
  const parts = Object.fromEntries(
    ['1', '12', '1234', '0001-'].map((part) => [
      `receipts with ${part} in their number`,
      `${salesPaths.documents}?${days}&receipt_query=${part}`,
    ]),
  );
  // Timed apart because a part of a number has a looser aim, 250 ms instead of 100; the slowest
  // answer of this batch isn't reported.
  const numbered = await timeQuestions(owner, parts, 'at most 250');
  return [...figures, { name: 'the slowest answer of all', value: slowest, unit: 'ms' }, ...numbered.figures];
}

/** By a register or a cashier, and in every order that the pages offer. */
function narrowed(days: string): Record<string, string> {
  const words = { leche: 'a word', de: 'what a third of the products have', a: 'what nearly all have' };
  const people = { 'register=1': 'one register', 'operator=2': 'one cashier' };
  // The names become keys, so they must differ: of two equal ones Object.fromEntries keeps the
  // later, and a question would silently go unasked. For each of the three words there is one
  // question per sort key and two more, for the register and the cashier.
  const lists = [
    ...documentSortKeys.map((key) => [`receipts by ${key}`, `${salesPaths.documents}?${days}&sort_key=${key}`]),
    ...Object.entries(words).flatMap(([word, what]) => [
      ...detailSortKeys.map((key) => [
        `lines of ${what} by ${key}`,
        `${salesPaths.details}?${days}&product_name=${word}&sort_key=${key}`,
      ]),
      ...Object.entries(people).map(([filter, who]) => [
        `lines of ${what}, ${who}`,
        `${salesPaths.details}?${days}&product_name=${word}&${filter}`,
      ]),
    ]),
    ['receipts of one register by operator', `${salesPaths.documents}?${days}&register=2&sort_key=operator`],
    [
      'lines of a word, one register, by name',
      `${salesPaths.details}?${days}&product_name=leche&register=1&sort_key=name`,
    ],
  ];
  return Object.fromEntries(lists);
}

async function openTill(url: string): Promise<TestTill> {
  const cashier = new Visitor(url);
  await cashier.signIn('demo', 'bench-till', password);
  const till = new TestTill(cashier);
  await till.enter({ password });
  return till;
}

async function sell(
  till: TestTill,
  barcodes: readonly string[],
  isOpen: () => boolean,
): Promise<{ sold: number; slowest: number }> {
  let [sold, slowest] = [0, 0];
  for (; isOpen(); sold += 1) {
    const started = performance.now();
    // Five neighbouring barcodes, moving on by one with each sale: sale 0 takes places 0 to 4,
    // sale 9 takes 9 to 13, and sale 10 begins anew. So of 20 products the first 14 are sold.
    const receipt = receiptOf(barcodes.slice(sold % 10, (sold % 10) + 5).map((barcode) => soldLine(barcode, 150_000)));
    await till.upload(receipt);
    const { status, body } = await till.post(receipt.client_receipt_id);
    if (status !== 200) throw new Error(`A sale was answered with ${status}: ${JSON.stringify(body)}`);
    // Covers the upload and the posting together; the pause of 50 ms below comes after and isn't
    // counted.
    slowest = Math.max(slowest, performance.now() - started);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  return { sold, slowest };
}
